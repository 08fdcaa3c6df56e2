/*
 * Checks which server dates move the clock, and what a reload keeps of them. In the first test
 * each step builds on the difference learned before it; the second loads the module twice over one
 * storage.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { MemoryStorage } from './testing/memory-storage.ts'
import { heedServerDate, serverNow } from './server-clock.ts'

const day = 24 * 3_600_000
const ahead = () => Math.round((serverNow() - Date.now()) / 1000)

test('a clock that is wrong by a day follows the server’s, and not the moments that answers take', () => {
  const heed = (difference: number, took = 0) =>
    heedServerDate(new Date(Date.now() + difference).toUTCString(), Date.now() - took)
  heed(-3000)
  expect(ahead()).toBe(0)
  heed(day)
  const learned = ahead()
  expect(Math.abs(learned - day / 1000)).toBeLessThan(2)
  // Four seconds off the learned difference is within the ten that are tolerated; the next two are
  // dropped as late and as no date.
  heed(day - 4000)
  heed(0, 60_000)
  heedServerDate(null, Date.now())
  expect(ahead()).toBe(learned)
  heed(0)
  expect(ahead()).toBe(0)
})

test('a clock that begins again in 2000 isn’t believed until the server is heard', async () => {
  const heardAt = Date.now()
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.resetModules()
  const before = await import('./server-clock.ts')
  before.heedServerDate(new Date(heardAt).toUTCString(), heardAt)
  vi.resetModules()
  // `performance.now()` isn't faked, so it still adds to the time that was kept.
  vi.useFakeTimers({ now: new Date('2000-01-01'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const after = await import('./server-clock.ts')
  expect(after.serverNow() - heardAt).toBeGreaterThan(-1000)
  after.heedServerDate(new Date().toUTCString(), Date.now())
  expect(after.serverNow()).toBe(Date.now())
})
