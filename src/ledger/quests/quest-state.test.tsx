import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { anybodysKey } from '#platform/device-values.ts'
import { isQuestUnseen, questStateKey, readQuestState, useQuestState, writeQuestState } from './quest-state.ts'

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
})

test('each seat of a campaign remembers its own quests, in whatever order it has its characters', () => {
  const key = questStateKey({ role: 'player', purseIds: ['b', 'a'] }, 'main')
  expect(key).toBe(questStateKey({ role: 'player', purseIds: ['a', 'b'] }, 'main'))
  writeQuestState(key, { follow: 'q', seen: { q: 5 } })
  expect(readQuestState(key)).toEqual({ follow: 'q', seen: { q: 5 } })
  expect(readQuestState(questStateKey({ role: 'dm', purseIds: [] }, 'main'))).toEqual({ seen: {} })
  const isUnseen = (id: string, updatedAt: number) => isQuestUnseen(readQuestState(key), { id, updatedAt })
  expect([isUnseen('q', 5), isUnseen('q', 6), isUnseen('other', 0)]).toEqual([false, true, true])
})

test('a window that shows an older state of a quest leaves what another one has shown', () => {
  const { result } = renderHook(useQuestState)
  for (const updatedAt of [6, 5]) act(() => result.current.markSeen({ id: 'q', updatedAt }))
  expect(result.current.state.seen).toEqual({ q: 6 })
})

test('what is stored by others counts only as far as it can be read', () => {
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
