/*
 * Checks what a seat remembers of the quests it opened: its key, what damaged or full storage
 * leaves of it, and how newer and older news are merged. The hook is rendered where windows or
 * devices meet, with a mock in place of the room. The state lives in localStorage and in a map of
 * quest-state.ts, which the tests share.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { joinReadMarks, type ReadMarks } from '#contract/rooms/read-marks.ts'
import { campaign, purse, quest } from '#model/testing/campaign.ts'
import { anybodysKey } from '#platform/device-values.ts'
import { publishRoomState } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { followCampaign, getSnapshot, showNewest } from '../snapshot.ts'
import { isQuestUnseen, questStateKey, readQuestState, useQuestState, writeQuestState } from './quest-state.ts'

/**
 * The marks that the room holds. The mock joins what is sent with them and answers with the
 * result, so one call both tells and hears.
 */
let known: ReadMarks = {}
vi.mock('#rooms/resume-room.ts', async (original) => ({
  ...(await original<object>()),
  loadMapNews: async () => ({ shareReadMarks: async (marks: ReadMarks) => (known = joinReadMarks(known, marks)) }),
}))

afterEach(() => {
  vi.restoreAllMocks()
  // The map in quest-state.ts outlives this and answers for a key without stored text, so a key
  // written by one test is not empty for the next.
  localStorage.clear()
})

test('each seat of a campaign remembers its own quests, in whatever order it has its characters', () => {
  const key = questStateKey({ role: 'player', purseIds: ['b', 'a'] }, 'main')
  expect(key).toBe(questStateKey({ role: 'player', purseIds: ['a', 'b'] }, 'main'))
  writeQuestState(key, { follow: 'q', seen: { q: 5 } })
  expect(readQuestState(key)).toEqual({ follow: 'q', seen: { q: 5 } })
  expect(readQuestState(questStateKey({ role: 'dm', purseIds: [] }, 'main'))).toEqual({ seen: {} })
  // Seen at 5, an update at 5 is no news and one at 6 is. A quest never opened counts from minus
  // infinity, so even 0 is news.
  const isUnseen = (id: string, updatedAt: number) => isQuestUnseen(readQuestState(key), { id, updatedAt })
  expect([isUnseen('q', 5), isUnseen('q', 6), isUnseen('other', 0)]).toEqual([false, true, true])
})

test('a window that shows an older state of a quest leaves what another one has shown', () => {
  const { result } = renderHook(useQuestState)
  for (const updatedAt of [6, 5]) act(() => result.current.markSeen({ id: 'q', updatedAt }))
  expect(result.current.state.seen).toEqual({ q: 6 })
})

test('what somebody opened on one of their devices is no news on the other', async () => {
  await emptyDevice()
  onTestFinished(followCampaign())
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  onTestFinished(() => setSeat(defaultSeat))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  onTestFinished(() => publishRoomState({ joined: false, code: '', seatId: '' }, false))
  publishRoomState({ joined: true, code: 'K7MQ2P', seatId: 'ana' }, false)
  known = { party: { at: 9, ids: ['hello'] }, 'quest/mill': { at: 5, ids: ['seen'] } }
  // The index is added to 5: mill is updated at 5, which the room's mark covers, and wolf at 6,
  // which stays unseen until markSeen.
  const quests = ['mill', 'wolf'].map((id, at) => quest({ id, updatedAt: at + 5, audience: { kind: 'party' } }))
  await changeCampaign(() => campaign({ purses: [purse()], journal: { quests: { quests } } }))
  await act(showNewest)
  const { result } = renderHook(useQuestState)
  // The party mark lacks the quest/ prefix and is dropped, though its 9 is the latest.
  await waitFor(() => expect(result.current.state.seen).toEqual({ mill: 5 }))
  act(() => result.current.markSeen({ id: 'wolf', updatedAt: 6 }))
  await waitFor(() => expect(known['quest/wolf']?.at).toBe(6))
})

test('what is stored by others counts only as far as it can be read', () => {
  // Each part is judged alone: the numeric follow and the text time of r go, the 5 of q stays.
  localStorage.setItem('damaged', '{"follow":7,"seen":{"q":5,"r":"x"}}')
  expect(readQuestState(anybodysKey('damaged'))).toEqual({ seen: { q: 5 } })
})

test('a browser that keeps nothing still remembers for as long as the page is open', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  writeQuestState(anybodysKey('full'), { seen: { q: 1 } })
  expect(readQuestState(anybodysKey('full'))).toEqual({ seen: { q: 1 } })
})
