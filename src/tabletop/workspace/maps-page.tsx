import { useLedgerState, useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { captureSeatContext } from '#storage/device/room/seat-context.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { viewScopeOf } from '../camera/view-memory.ts'
import type { MapsAddress } from './maps-address.ts'
import { MapsWorkspace } from './maps-workspace.tsx'

/** The campaign's maps, and play on them. */
export function MapsPage({ address }: { address: MapsAddress }) {
  return (
    <AppShell>
      <MapsGate address={address} />
    </AppShell>
  )
}

function MapsGate({ address }: { address: MapsAddress }) {
  const { fault } = useLedgerState()
  const table = useLedgerValue((whole) => whole)
  const seat = useSeat()
  if (fault) return <ErrorLine>{fault}</ErrorLine>
  if (!table) return <p role="status">Opening Maps…</p>
  const scope = viewScopeOf(captureSeatContext(), seat)
  // Whoever else sits here begins anew, with views of their own.
  return <MapsWorkspace key={scope.key} table={table} seat={seat} scope={scope} address={address} />
}
