import { useId } from 'react'
import { useLedgerValue, useRoomLink } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import { RecapButton } from './recap-button.tsx'
import { sessionDigest } from './session-digest.ts'
import { SessionDigestLines } from './session-digest-lines.tsx'

/** Only a room keeps earlier entries for itself. */
const LedgerCoverageNote = lazyPart(
  async () => (await import('../history/earlier-entries.tsx')).LedgerCoverageNote,
  Nothing,
)

/** What happened since the party last played; nothing before a first session has ended. */
export function SinceLastSession({ onNavigate, onRecap }: { onNavigate?: () => void; onRecap?: () => void }) {
  const digest = useLedgerValue(sessionDigest)
  const ledger = useLedgerValue((table) => table.ledger) ?? []
  const reports = useLedgerValue((table) => table.journal.reports) ?? []
  const { joined } = useRoomLink()
  const titleId = useId()
  if (!digest) return null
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
      {joined && <LedgerCoverageNote since={since} ledger={ledger} />}
      {/* Many an evening begins with it. */}
      <div className="mt-3">
        <RecapButton session={last} archived={findById(reports, last.id)} isNamed onOpen={onRecap} />
      </div>
    </section>
  )
}
