import { onTestFinished } from 'vitest'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { noteArrived } from '../command-outcome.ts'
import { publishNoRoom, publishRoomState } from '../room-state-store.ts'

/** The DM's seat in a live room that hasn't had the command `waits` yet. Gives what the room answers to it. */
export function roomBehind(): (isTaken?: boolean) => void {
  const ids = { code: 'ABCD', token: 't', seatId: 's', batchId: 'b' }
  // Live from the start: the seat may be taken up at any moment, and the room behind it never answers by itself.
  const seat = { ...ids, role: 'dm', purseIds: [], revision: 1, live: true } as const
  saveRoomSeat({ ...seat, pending: [{ id: 'waits', kind: 'message', to: 'party', purseId: '', text: 'Hello' }] })
  // Another test's room may have had one of that name.
  noteArrived([])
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
