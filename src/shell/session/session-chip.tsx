import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { sessionInfo, sessionLabel } from './session-info.ts'
import { openSessionSheet } from './sheet-state.ts'

export function useSessionLabel(): string | undefined {
  return useLedgerValue((table) => sessionLabel(sessionInfo(table.journal)))
}

/** Tells the DM where the campaign stands, and opens what can be done about it. */
export function SessionChip() {
  const { role } = useSeat()
  const label = useSessionLabel()
  if (role !== 'dm') return null
  // On a phone it has a line of its own, which everything below would otherwise make room for.
  if (!label) return <span className="state session-chip" />
  return (
    <button
      type="button"
      className="state session-chip"
      aria-label={`${label}. Session controls`}
      aria-haspopup="dialog"
      onClick={openSessionSheet}
    >
      {label}
    </button>
  )
}
