import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { useTakesLong } from '#platform/use-takes-long.ts'

/** After this long, nobody waits for a room's first answer without seeing a way out. */
const patience = 5000

/** Whether the room has answered, is still waited for, or can't be reached. */
export function useRoomArrival(): 'there' | 'coming' | 'away' {
  const { joined, lastSync, error } = useRoomState()
  const isOnline = useIsOnline()
  const isComing = joined && lastSync === 0
  const isLate = useTakesLong(isComing, patience)
  if (!isComing) return 'there'
  return isLate || error || !isOnline ? 'away' : 'coming'
}
