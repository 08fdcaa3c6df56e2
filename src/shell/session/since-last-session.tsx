import { useId } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { sessionDigest } from './session-digest.ts'
import { SessionDigestLines } from './session-digest-lines.tsx'

const endTime: Intl.DateTimeFormatOptions = { dateStyle: 'medium', timeStyle: 'short' }

/** What happened since the party last played; nothing before a first session has ended. */
export function SinceLastSession({ onNavigate }: { onNavigate?: () => void }) {
  const digest = useLedgerValue(sessionDigest)
  const titleId = useId()
  if (!digest) return null
  const { name, endedAt } = digest.last
  return (
    <section aria-labelledby={titleId} className="slip" data-tone="paper">
      <h3 id={titleId} className="subheading">
        Since last session
      </h3>
      <p className="small hint">
        Since {name} ended · {new Date(endedAt).toLocaleString(undefined, endTime)}
      </p>
      <SessionDigestLines digest={digest} onNavigate={onNavigate} />
    </section>
  )
}
