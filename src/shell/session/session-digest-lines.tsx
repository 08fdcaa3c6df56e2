/*
 * Lays out a session digest as rows of labels and values. The figures come ready from the digest,
 * except the number waiting for review, which a hook supplies. Most rows stay at zero and say so
 * in words, while the one for written pages disappears. Both links report through onNavigate, so a
 * surrounding dialog can react.
 */
import type { ReactNode } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { SignedAmount } from '#ui/money/signed-amount.tsx'
import { ArrowLink } from '../links/arrow-link.tsx'
import { ReviewInboxLink } from '../review/review-inbox-link.tsx'
import { useReviewCount } from '../review/use-review-count.ts'
import type { SessionDigest } from './session-digest.ts'

interface SessionDigestLinesProps {
  digest: SessionDigest
  /** A link was followed: a dialog around the lines can close. */
  onNavigate?: (() => void) | undefined
}

/** The digest as a slip of paper tells it, row by row. */
export function SessionDigestLines({ digest, onNavigate }: SessionDigestLinesProps) {
  // Not part of the digest: this isn't limited to what happened since the last session.
  const waiting = useReviewCount()
  // Both money figures are amounts above or at zero. Money out gets its minus only when drawn, so
  // 1200 is shown as -1200, while its label is made from the plain 1200.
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

function Line({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="py-1">
      <dt className="shrink-0">{label}</dt>
      <dd className="text-right">{children}</dd>
    </div>
  )
}
