/*
 * Runs the hook under fake timers and counts how often it asks the room, while the test switches
 * the tab between seen and hidden. The mocked client only raises a shared counter, which each
 * measurement sets back to zero before it moves the clock. The steps build on each other, so their
 * order matters.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { setRoomLink } from '#storage/state/room-link.ts'
import { useUnseenNews } from './use-unseen-news.ts'

let asked = 0
vi.mock('#rooms/resume-room.ts', async (original) => ({
  ...(await original<object>()),
  loadRoomClient: async () => ({ pollRoom: async () => void (asked += 1) }),
}))

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  setRoomLink()
})

test('while the DM reads in another tab, the room is asked for as long as somebody plays there', async () => {
  vi.useFakeTimers()
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false)
  const isNeeded = vi.fn(() => true)
  setRoomLink({ joined: true, code: 'ABCD', pending: 0, mine: true, live: true, who: '' })
  renderHook(() => useUnseenNews(isNeeded))
  const askedWithin = async (time: number) => {
    asked = 0
    await act(() => vi.advanceTimersByTimeAsync(time))
    return asked
  }
  expect(await askedWithin(10_000)).toBe(0)
  hidden.mockReturnValue(true)
  expect(await askedWithin(10_000)).toBe(5)
  isNeeded.mockReturnValue(false)
  expect(await askedWithin(10_000)).toBe(0)
  isNeeded.mockReturnValue(true)
  // No revision changes here, so this hour uses up the whole lull and the next minute stays
  // silent.
  await askedWithin(3_600_000)
  expect(await askedWithin(60_000)).toBe(0)
  // Once somebody looked at it again, it isn't forgotten.
  hidden.mockReturnValue(false)
  await askedWithin(10_000)
  hidden.mockReturnValue(true)
  expect(await askedWithin(10_000)).toBe(5)
})
