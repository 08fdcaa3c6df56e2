import { useLedgerState, useSeat, useTable } from '#ledger/use-ledger.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { captureSeatContext } from '#storage/device/room/seat-context.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { viewScopeOf } from '../camera/view-memory.ts'
import type { MapSlots } from '../map-slots.ts'
import type { MapsAddress } from './maps-address.ts'
import { MapsWorkspace } from './maps-workspace.tsx'

interface MapsPageProps {
  address: MapsAddress
  slots?: MapSlots
}

/** The campaign's maps, and play on them. */
export function MapsPage(props: MapsPageProps) {
  return (
    <AppShell>
      <MapsGate {...props} />
    </AppShell>
  )
}

function MapsGate({ address, slots = {} }: MapsPageProps) {
  const { fault } = useLedgerState()
  const table = useTable()
  const seat = useSeat()
  if (fault) return <ErrorLine>{fault}</ErrorLine>
  if (!table) return <p role="status">Opening Maps…</p>
  const scope = viewScopeOf(captureSeatContext(), seat)
  // Whoever else sits here begins anew, with views of their own. A DM goes on where the campaign comes into a room, or home:
  // another window may have brought it there while a map was being imported here.
  return (
    <MapsWorkspace
      key={scope.anywhere?.join() ?? scope.key}
      table={table}
      seat={seat}
      scope={scope}
      address={address}
      slots={slots}
    />
  )
}
