import { onTestFinished } from 'vitest'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { noteArrived } from '../command-outcome.ts'
import { publishNoRoom, publishRoomState } from '../room-state-store.ts'

/** The DM's seat in a live room that hasn't had the command `waits` yet. Gives what the room answers to it. */
export function roomBehind(): (isTaken?: boolean) => void {
  const ids = { code: 'ABCD', token: 't', seatId: 's', batchId: 'b' }
  const seat = { ...ids, role: 'dm', purseIds: [], revision: 1 } as const
  saveRoomSeat({ ...seat, pending: [{ id: 'waits', kind: 'message', to: 'party', purseId: '', text: 'Hello' }] })
  // Another test's room may have had one of that name.
  noteArrived([])
  // The seat may be taken up at any moment, and until the room answers nobody knows that it plays live.
  publishRoomState({ live: true })
  onTestFinished(() => {
    forgetRoomSeat()
    publishNoRoom()
  })
  return (isTaken = true) => {
    saveRoomSeat({ ...seat, pending: [] })
    noteArrived(isTaken ? ['waits'] : [])
    publishRoomState({ lastSync: 2 })
  }
}
