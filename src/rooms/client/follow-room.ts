import { waitingBeside } from '#storage/device/room/last-seats.ts'
import { readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { getRoomState } from '../room-state-store.ts'
import { standingConflict } from './held-revision.ts'
import { startPollLoop } from './poll-loop.ts'
import { refreshRoomState } from './refresh-room.ts'
import { sendForAnyTurn, sendWaiting } from './send-pending.ts'
import { shareEncounters } from './room-encounters.ts'
import { shareSessions } from './share-sessions.ts'
import { withNewBatch } from './submit.ts'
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
      await takeOverLeft()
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

/** Ids of what other tabs of a player's seat had waiting when the room answered last. */
let seenWaiting: readonly string[] = []

/** Whatever still waits at the next answer is of a tab that was closed before the line was back: this one sends it. */
async function takeOverLeft(): Promise<void> {
  const seat = readRoomSeat()
  const { live, mine, viewOnly } = getRoomState()
  if (!seat || viewOnly || !(live || mine)) return
  const waiting = waitingBeside(seat)
  const left = waiting.filter(({ id }) => seenWaiting.includes(id))
  seenWaiting = waiting.map(({ id }) => id)
  if (left.length === 0) return
  // The device's copy has to be written anew with these actions on top.
  saveRoomSeat({ ...withNewBatch(seat, [...left, ...seat.pending]), revision: -1 })
  await refreshRoomState()
}
