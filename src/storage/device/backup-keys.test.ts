/*
 * Checks which key the backups of a campaign are counted under, and what the device remembers of
 * downloads and growth under such a key. Each test starts with an empty localStorage in memory.
 * The room link and the active campaign are set back after each test, because the key depends on
 * both.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { setActiveCampaignId } from '../state/active-campaign.ts'
import { setRoomLink } from '../state/room-link.ts'
import {
  backupCampaignKey,
  backupToReplace,
  lacksDownload,
  lastDownloadedAt,
  markCampaignDownloaded,
  noteGrowth,
} from './backup-keys.ts'

beforeEach(() => vi.stubGlobal('localStorage', new MemoryStorage()))
afterEach(() => {
  setRoomLink(undefined)
  setActiveCampaignId('main')
  vi.unstubAllGlobals()
})

const joined = { joined: true, mine: true, live: true, who: '' }

test('each campaign has one key, and every device’s first one its own', () => {
  const key = backupCampaignKey()
  expect(key).toMatch(/^device:[\da-f-]{36}$/)
  expect(backupCampaignKey()).toBe(key)
  // An empty storage plays another device. `main` is shorter than the eight characters of a
  // lasting id, so a random one stands in for it, and here it is drawn anew.
  vi.stubGlobal('localStorage', new MemoryStorage())
  expect(backupCampaignKey()).not.toBe(key)
  setActiveCampaignId('account-u1-ABCD')
  expect(backupCampaignKey()).toBe('device:account-u1-ABCD')
  setRoomLink({ ...joined, code: 'ABCD' })
  expect(backupCampaignKey()).toBe('room:ABCD')
  setRoomLink({ ...joined, code: 'AB CD' })
  expect(backupCampaignKey()).toBeNull()
})

test('a device that keeps nothing has no key', () => {
  vi.stubGlobal('localStorage', undefined)
  expect(backupCampaignKey()).toBeNull()
})

test('a download is remembered with its campaign', () => {
  markCampaignDownloaded('room:ABCD')
  expect([lastDownloadedAt('room:ABCD'), lastDownloadedAt('room:EFGH')]).toEqual([expect.any(Number), null])
  localStorage.setItem('coinreckon.campaign-downloaded.room:ABCD', '-5')
  expect(lastDownloadedAt('room:ABCD')).toBeNull()
})

test('a large campaign asks for a copy until there is one, and again when it has doubled', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const key = 'room:ABCD'
  markCampaignDownloaded(key)
  // Each step takes a second, so a copy and a growth never share a time. 60 is the first size
  // noted, and 61 is less than its double. After the copy, 119 is still below 120 = 2 × 60, but
  // 120 counts as news and becomes the new measure, which 239 doesn't double.
  const seen = [60, 61, 'copy', 119, 120, 121, 'copy', 239].map((step) => {
    vi.advanceTimersByTime(1000)
    const isNews = typeof step === 'number' && noteGrowth(key, step)
    if (step === 'copy') markCampaignDownloaded(key)
    return [isNews, lacksDownload(key)]
  })
  const [grew, stays, rests] = [
    [true, true],
    [false, true],
    [false, false],
  ]
  expect(seen).toEqual([grew, stays, rests, rests, grew, stays, rests, rests])
})

test('only a full campaign gives up a backup, its oldest', () => {
  const backup = (id: string, created_at: number, campaign_key = 'room:A') => ({ id, created_at, campaign_key })
  // `a` and `b` are equally old, so the id decides between them; `other` is older but belongs to
  // another room.
  const backups = [backup('c', 2), backup('b', 1), backup('other', 0, 'room:B'), backup('a', 1)]
  expect(backupToReplace(backups, 'room:A')?.id).toBe('a')
  expect(backupToReplace(backups, 'room:A', 4)).toBeNull()
  expect(backupToReplace(backups, null, 0)).toBeNull()
})
