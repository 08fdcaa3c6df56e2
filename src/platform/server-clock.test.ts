import { expect, test } from 'vitest'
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
  heed(day - 4000)
  heed(0, 60_000)
  heedServerDate(null, Date.now())
  expect(ahead()).toBe(learned)
  heed(0)
  expect(ahead()).toBe(0)
})
