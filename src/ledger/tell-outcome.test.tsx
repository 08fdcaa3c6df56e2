import { toast } from 'sonner'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { noteArrived } from '#rooms/command-outcome.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { pendingText, tellOutcome, tellSaved } from './run.ts'

beforeEach(emptyDevice)

const waiting = { status: 'pending', commandId: 'waits' } as const

test.each([
  ['a command that the room has by now', () => tellOutcome(waiting, 'Done.'), true, ['success', 'Done.']],
  ['a change by hand that the room has by now', () => tellSaved('Done.'), true, ['success', 'Done.']],
  ['a command that was taken back', () => tellOutcome(waiting, 'Done.'), false, []],
])('the message of what waited follows it: %s', (_, tell, arrives, told) => {
  toast.dismiss()
  noteArrived([])
  const ids = { code: 'ABCD', token: 't', seatId: 's', batchId: 'b' }
  const pending = [{ id: 'waits', kind: 'message', to: 'party', purseId: '', text: 'Hello' }] as const
  const seat = { ...ids, role: 'dm', purseIds: [], revision: 1 } as const
  saveRoomSeat({ ...seat, pending })
  onTestFinished(() => {
    forgetRoomSeat()
    publishNoRoom()
  })
  const shown = () => toast.getToasts().flatMap((message) => ('title' in message ? [message.type, message.title] : []))
  tell()
  publishRoomState({ lastSync: 1 })
  expect(shown()).toEqual(['info', pendingText])
  saveRoomSeat({ ...seat, pending: [] })
  noteArrived(arrives ? ['waits'] : [])
  publishRoomState({ lastSync: 2 })
  expect(shown()).toEqual(told)
})
