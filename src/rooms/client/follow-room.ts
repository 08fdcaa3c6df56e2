import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { getRoomState } from '../room-state-store.ts'
import { standingConflict } from './held-revision.ts'
import { startPollLoop } from './poll-loop.ts'
import { refreshRoomState } from './refresh-room.ts'
import { sendForAnyTurn, sendWaiting } from './send-pending.ts'
import { shareEncounters } from './room-encounters.ts'
import { shareSessions } from './share-sessions.ts'
import { withRoomWriteLock } from './write-lock.ts'

/**
 * Follows the room until this device leaves it, and sends what waited for the line in Live mode. That goes for actions that
 * no longer fit, too: the room takes the others, and says why it refuses those. Left waiting, they would also keep this
 * device from showing what happens meanwhile. In turns, it sends what somebody else interrupted: the room gave it up then,
 * and a player's tab may be closed before the turn ends.
 */
export function startRoomPolling(): void {
  startPollLoop(() =>
    withRoomWriteLock(async () => {
      await refreshRoomState(true)
      void shareSessions()
      void shareEncounters()
      const seat = readRoomSeat()
      if (!seat) return false
      const { live, viewOnly, mine, pending, staged, status } = getRoomState()
      const isHeldUp = status !== 'pending' && standingConflict(seat) === undefined
      const isResumed = mine && staged < pending && !isHeldUp
      if (!isPreviewing() && (seat.role === 'dm' || !viewOnly))
        await (live || isResumed ? sendWaiting() : sendForAnyTurn())
      return standingConflict(seat) !== undefined
    }),
  )
}
