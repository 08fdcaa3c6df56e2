/*
 * Follows read marks both ways between this device and a room: what the room knows as read is read
 * here too, and what is read here reaches the room. Storage and snapshot are the real ones behind
 * `useChatUnread`; just the sharing of marks is replaced, by a function that joins what it gets
 * into `known` and answers with the result.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { joinReadMarks, type ReadMarks } from '#contract/rooms/read-marks.ts'
import { followCampaign, getSnapshot, showNewest } from '#ledger/snapshot.ts'
import type { ChatNote } from '#model/records/notes/chat-note.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { useChatUnread } from './use-chat-unread.ts'

/**
 * Vitest hoists the mock above this line, which works because `known` is read only when marks are
 * shared.
 */
let known: ReadMarks = {}
vi.mock('#rooms/resume-room.ts', async (original) => ({
  ...(await original<object>()),
  loadMapNews: async () => ({ shareReadMarks: async (marks: ReadMarks) => (known = joinReadMarks(known, marks)) }),
}))

const note = (id: string, at: number, purseId: string): ChatNote => ({
  id,
  at,
  from: 'player',
  to: 'dm',
  purseId,
  text: id,
})

test('what one device of a seat has read is read on the other', async () => {
  await emptyDevice()
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  publishRoomState({ joined: true, code: 'K7MQ2P', seatId: 'dm' }, false)
  known = { ana: { at: 5, ids: ['on the phone'] } }
  const notes = [note('on the phone', 5, 'ana'), note('later', 6, 'ana'), note('here', 4, 'ben')]
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], notes }))
  await act(showNewest)
  const { result } = renderHook(useChatUnread)
  const unread = () => result.current.unread.map(({ id }) => id)
  // The room's mark for ana stands at 5 and names the first note, so that one drops out and
  // `later` at 6 stays. `here` is older than this mark, but ben's conversation has none.
  await waitFor(() => expect(unread()).toEqual(['later', 'here']))
  act(() => result.current.markRead('ben', notes.slice(2)))
  await waitFor(() => expect(known).toEqual({ ana: { at: 5, ids: ['on the phone'] }, ben: { at: 4, ids: ['here'] } }))
  expect(unread()).toEqual(['later'])
})
