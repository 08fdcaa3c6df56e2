import { anybodysKey, keepValue, readValue } from './device-values.ts'

/** Kept for a page that opens without a connection. */
const key = anybodysKey('coinreckon.server-clock.v1')

/** How far the server's clock is ahead of this device's, which may be wrong by days. */
let ahead = Number(readValue(key)) || 0

/** When the server was heard on a page before this one. After an empty battery, a device's clock may begin again in 2000. */
const heardKey = anybodysKey('coinreckon.server-heard.v1')
let heardBefore = Number(readValue(heardKey)) || 0
let keptAt = 0

/** Its answers tell full seconds, and take a moment. */
const inaccuracy = 10_000

/** The time by the server's clock, as far as this device has ever heard it. */
export const serverNow = (): number => Math.max(Date.now() + ahead, heardBefore + performance.now())

/** Sets the clock by the date of an answer that has just come, unless it took long: this device may have slept meanwhile. */
export function heedServerDate(date: string | null, askedAt: number): void {
  const now = Date.now()
  const difference = Date.parse(date ?? '') - now
  const isLate = now - askedAt > inaccuracy
  if (isLate || Number.isNaN(difference)) return
  heardBefore = 0
  if (now - keptAt > 3_600_000 && keepValue(heardKey, String(now + difference))) keptAt = now
  if (Math.abs(difference - ahead) < inaccuracy) return
  ahead = Math.abs(difference) < inaccuracy ? 0 : difference
  keepValue(key, ahead === 0 ? null : String(ahead))
}
