/*
 * Checks what a device notes about opened campaigns, with a map standing in for `localStorage`.
 * Tests write through `recordRecentCampaign` or straight under the key and read back through
 * `readRecents`; times are passed in, so no result hangs on the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  continuePrompt,
  forgetLastCampaign,
  openedAgoText,
  readRecents,
  recordRecentCampaign,
  sortByRecent,
} from './campaign-recents.ts'

const kept = new Map<string, string>()
const setItem = vi.fn((key: string, value: string) => void kept.set(key, value))

beforeEach(() => {
  kept.clear()
  setItem.mockClear()
  vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null, setItem })
  return () => vi.unstubAllGlobals()
})

const hour = 3_600_000

test('the opening screen offers the campaign that was opened last, with its session', () => {
  recordRecentCampaign('a', { name: ' Curse of the Crown ', session: 4 }, hour)
  expect(continuePrompt(readRecents())).toBe('Continue · Curse of the Crown · Session 4')
  forgetLastCampaign()
  expect(continuePrompt(readRecents())).toBeUndefined()
  // A blank name still records a time, which sorts `b` first, but trims to nothing, so there is no
  // prompt.
  recordRecentCampaign('b', { name: '  ' }, 2 * hour)
  expect(continuePrompt(readRecents())).toBeUndefined()
  expect(sortByRecent([{ id: 'new' }, { id: 'a' }, { id: 'newer' }, { id: 'b' }], readRecents())).toEqual([
    { id: 'b' },
    { id: 'a' },
    { id: 'new' },
    { id: 'newer' },
  ])
})

// The last column counts both calls. At `2 * hour - 1` the gap is 3,599,999, just short of an
// hour, so nothing is written; a time before the first one always writes.
test.each([
  ['again within the hour', { name: 'Crown' }, 2 * hour - 1, 1],
  ['an hour later', { name: 'Crown' }, 2 * hour, 2],
  ['under another name', { name: 'Crowns' }, hour + 1, 2],
  ['after the clock was set back', { name: 'Crown' }, 1, 2],
])('opened %s', (_, campaign, at, writes) => {
  recordRecentCampaign('a', { name: 'Crown', session: 2 }, hour)
  recordRecentCampaign('a', campaign, at)
  expect(setItem).toHaveBeenCalledTimes(writes)
  expect(readRecents().campaigns.a?.session).toBe(2)
})

test('what can’t be read is left out', () => {
  // The broken session is dropped alone, whereas an entry without `openedAt` goes entirely.
  const campaigns = { a: { name: 'A', openedAt: 1, session: 2.5 }, b: { name: 'B' }, c: null }
  kept.set('coinreckon.campaign-recents.v1', JSON.stringify({ last: 3, campaigns }))
  expect(readRecents()).toEqual({ campaigns: { a: { name: 'A', openedAt: 1 } } })
  kept.set('coinreckon.campaign-recents.v1', '[1')
  expect(readRecents()).toEqual({ campaigns: {} })
})

// Seen from 10 May, 00:01, two minutes back is already yesterday. 27 April is 13 days away; 26
// April makes 14, where the date takes over.
test.each([
  [new Date(2026, 4, 9, 23, 59), 'Opened yesterday'],
  [new Date(2026, 4, 10, 23, 59), 'Opened today'],
  [new Date(2026, 3, 27, 23, 59), 'Opened 13 days ago'],
  [
    new Date(2026, 3, 26),
    `Opened ${new Date(2026, 3, 26).toLocaleDateString(undefined, { day: 'numeric', month: 'short', year: 'numeric' })}`,
  ],
])('%s reads "%s"', (opened, text) => {
  expect(openedAgoText(opened.getTime(), new Date(2026, 4, 10, 0, 1).getTime())).toBe(text)
})
