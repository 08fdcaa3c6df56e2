import { act } from '@testing-library/react'
import { onTestFinished } from 'vitest'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { type CommandOutcome, noteArrived } from '../command-outcome.ts'
import { publishNoRoom, publishRoomState } from '../room-state-store.ts'

/** What an action answers whose command waits in the seat below. */
export const waiting: CommandOutcome = { status: 'pending', commandId: 'waits' }

/** A DM's seat in a live room that one command hasn't reached yet. The function that comes back lets it arrive. */
export function takeWaitingSeat(): () => void {
  const ids = { code: 'ABCD', token: 't', seatId: 's', batchId: 'b' }
  const pending = [{ id: 'waits', kind: 'message', to: 'party', purseId: '', text: 'Hello' }] as const
  saveRoomSeat({ ...ids, role: 'dm', purseIds: [], revision: 1, pending })
  // The seat may be taken up at any moment, and until the room answers nobody knows that it plays live.
  publishRoomState({ live: true })
  onTestFinished(() => {
    forgetRoomSeat()
    publishNoRoom()
  })
  return () =>
    act(() => {
      noteArrived(['waits'])
      publishRoomState({ lastSync: 1 })
    })
}
