/*
 * Checks what the user is told about changes that can't be confirmed yet: the toast for one that
 * waits for the room, and the browser's question before a page with an unfinished edit closes.
 */
import { waitFor } from '@testing-library/react'
import { refuse } from '#model/base/refusal.ts'
import { toast } from '#platform/toasts.ts'
import { beforeEach, expect, test } from 'vitest'
import { noteArrived } from '#rooms/command-outcome.ts'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { roomBehind } from '#rooms/testing/room-behind.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { runEdit, tellOutcome, tellSaved } from './run.ts'

beforeEach(emptyDevice)

const waiting = { status: 'pending', commandId: 'waits' } as const

test.each([
  ['a command that the room has by now', () => tellOutcome(waiting, 'Done.'), true, ['success', 'Done.']],
  ['a change by hand that the room has by now', () => tellSaved('Done.'), true, ['success', 'Done.']],
  ['a command that was taken back', () => tellOutcome(waiting, 'Done.'), false, []],
])('the message of what waited follows it: %s', (_, tell, arrives, told) => {
  toast.dismiss()
  noteArrived([])
  const answer = roomBehind()
  // Gives type and title of each toast in one flat list, so an empty list means that none is left.
  const shown = () => toast.getToasts().flatMap((message) => ('title' in message ? [message.type, message.title] : []))
  tell()
  publishRoomState({ lastSync: 1 })
  expect(shown()).toEqual(['info', expect.stringMatching(/the room can be reached\.$/)])
  answer(arrives)
  // The waiting message must be gone too, whether a success took its place or nothing did.
  expect(shown()).toEqual(told)
})

test('whoever closes the page while a change waits for its turn is asked first', async () => {
  // dispatchEvent gives false when a listener prevented the default, which is how a page asks for
  // the question.
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  // The expectation is attached before anything is awaited, so the next line still sees the edit
  // under way.
  const refused = expect(runEdit(() => refuse('No.'))).rejects.toThrow('No.')
  expect(isAsked()).toBe(true)
  await refused
  await waitFor(() => expect(isAsked()).toBe(false))
})
