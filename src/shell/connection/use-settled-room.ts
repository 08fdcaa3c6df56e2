import { useState } from 'react'
import { useRoomState } from '#ledger/use-room-state.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { useTakesLong } from '#platform/use-takes-long.ts'
import { isPaused } from '#rooms/status/room-status.ts'
import { getDefaultRoomState, type RoomState } from '#storage/state/room-state.ts'

/** How long something may be on its way before it needs a word. */
const patience = 2000

/**
 * The room without what is just on its way there. Every purchase is, for a moment: telling it would move the screen under
 * the finger that makes the next one.
 */
export function useSettledRoom(): RoomState {
  const room = useRoomState()
  const isOnline = useIsOnline()
  const { joined, lastSync, status, pending, staged, error } = room
  const isSending = joined && isOnline && !error && !isPaused(room)
  const isUnderWay = isSending && (lastSync === 0 || status === 'saving' || pending > staged)
  const isLate = useTakesLong(isUnderWay, patience)
  const [settled, setSettled] = useState(getDefaultRoomState)
  // What went wrong before is no longer so: it is on its way again.
  if (isUnderWay && !isLate && !settled.error) return settled
  if (settled !== room) setSettled(room)
  return room
}
