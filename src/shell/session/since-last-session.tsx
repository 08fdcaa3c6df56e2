/*
 * Tells what changed since play last ended, as a slip of labelled rows with a button for the
 * recap. The digest supplies the counts, sums and starting time; the ledger and reports are read
 * beside it for the coverage note and for finding the archived report of the last session. The
 * callbacks let a surrounding dialog close when a link is followed, or show the recap in its own
 * place.
 */
import { type ReactNode, useId } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { LedgerCoverage } from '../history/ledger-coverage.tsx'
import { ArrowLink } from '../links/arrow-link.tsx'
import { useReviewCount } from '../review/use-review-count.ts'
import { RecapButton } from './recap-button.tsx'
import { sessionDigest, type SessionDigest } from './session-digest.ts'

/** What happened since the party last played; nothing before a first session has ended. */
export function SinceLastSession({ onNavigate, onRecap }: { onNavigate?: () => void; onRecap?: () => void }) {
  const digest = useLedgerValue(sessionDigest)
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  const reports = useLedgerValue((table) => table.journal.reports) ?? []
  const titleId = useId()
  // Stays below the hooks, which have to run in the same order on each render, with or without a
  // digest.
  if (!digest) return null
  // The starting time can lie after the session's end, when a later report moved it. With an end
  // at 300 and since at 400 the line says that play ended; when both are 300 it names the session.
  const { last, since } = digest
  return (
    <section aria-labelledby={titleId} className="slip" data-tone="paper">
      <h3 id={titleId} className="subheading">
        Since last session
      </h3>
      <p className="small hint mb-1">
        Since {since > last.endedAt ? 'play' : last.name} ended · {formatMoment(since)}
      </p>
      <SessionDigestLines digest={digest} onNavigate={onNavigate} />
      <LedgerCoverage since={since} ledger={ledger} />
      {/* Many an evening begins with it. */}
      <div className="mt-3">
        <RecapButton session={last} archived={findById(reports, last.id)} isNamed onOpen={onRecap} />
      </div>
    </section>
  )
}

/**
 * Keeps the callback optional, since the section can also stand on a page with no dialog to close.
 */
interface SessionDigestLinesProps {
  digest: SessionDigest
  /** A link was followed: a dialog around the lines can close. */
  onNavigate?: (() => void) | undefined
}

/** The digest as a slip of paper tells it, row by row. */
function SessionDigestLines({ digest, onNavigate }: SessionDigestLinesProps) {
  // This number comes from its own hook and not from the digest, so the starting time plays no
  // part in it here.
  const waiting = useReviewCount()
  // moneyOut is a positive amount: 120 is passed on as -120 for the sign, while its label is
  // formatted from 120. Rows with nothing to report keep their place and say so in words, except
  // the one for players' pages, which is left out at zero.
  const { lootAwards, lootCopper, moneyIn, moneyOut, away, pages } = digest
  return (
    <dl className="lines">
      <Line label="Loot awarded">
        {lootAwards > 0 ? `${countOf(lootAwards, 'award')} · ${formatCopper(lootCopper)}` : 'None'}
      </Line>
      <Line label="Money in">
        {moneyIn > 0 ? <SignedAmount copper={moneyIn} label={formatCopper(moneyIn)} /> : 'None'}
      </Line>
      <Line label="Money out">
        {moneyOut > 0 ? <SignedAmount copper={-moneyOut} label={formatCopper(moneyOut)} /> : 'None'}
      </Line>
      <Line label="Waiting for review">
        {waiting > 0 ? <ReviewInboxLink waiting={waiting} onClick={onNavigate} /> : 'All caught up'}
      </Line>
      {pages > 0 && (
        <Line label="Written by players">
          <ArrowLink href="/features/journal" onClick={onNavigate}>
            {countOf(pages, 'page')} in the journal
          </ArrowLink>
        </Line>
      )}
      <Line label="Characters away">{away.length > 0 ? away.join(', ') : 'Everyone is with the party'}</Line>
    </dl>
  )
}

/**
 * A dl accepts a div around each dt and dd pair, which lets a row be styled as a unit without
 * losing the link between label and value.
 */
function Line({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="py-1">
      <dt className="shrink-0">{label}</dt>
      <dd className="text-right">{children}</dd>
    </div>
  )
}

/** Tells how much waits, and leads there. */
function ReviewInboxLink({ waiting, onClick }: { waiting: number; onClick?: (() => void) | undefined }) {
  return (
    <ArrowLink href="/features/review" onClick={onClick}>
      {waiting} in Review Inbox
    </ArrowLink>
  )
}
