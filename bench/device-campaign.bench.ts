/*
 * Times commands and reads that a bundled page offers as `window.measured`, in two windows on the
 * same stored data. The order matters: the campaign is filled in before anything is timed, and the
 * encounters come only after the purchases.
 */
import { openDevice } from './device-page.ts'
import { middleTime, reportTime } from './measure.ts'

/** How long a command on years of play takes until the browser's database has it. */
const openWindow = await openDevice('device-campaign.ts', 'measured')

const page = await openWindow()
const other = await openWindow()

const timeOf = (what: 'purchase' | 'historyLine' | 'encounterRoll') =>
  middleTime(41, async (round) => {
    await page.waitForTimeout(20)
    return page.evaluate(([name, nth]) => window.measured[name](nth), [what, round] as const)
  })

await page.evaluate(() => window.measured.fill())
reportTime('a purchase, until it is written', await timeOf('purchase'), 25)
reportTime('a change that adds to the history, until it is written', await timeOf('historyLine'), 25)

await page.evaluate(() => window.measured.fillEncounters(200))
reportTime('a roll with 200 encounters, until it is written', await timeOf('encounterRoll'), 25)

const reading = await middleTime(1, async () => {
  // A new window each time, which has nothing of the campaign in memory yet.
  const fresh = await openWindow()
  const time = await fresh.evaluate(() => window.measured.read())
  await fresh.close()
  return time
})
reportTime('reading the whole campaign', reading, 1000)
// Read once untimed, so that the rounds below time only catching up.
await other.evaluate(() => window.measured.read())
const caughtUp = await middleTime(9, async (round) => {
  // Counting from 100 keeps clear of the 41 purchases above.
  await page.evaluate((nth) => window.measured.purchase(nth), 100 + round)
  return other.evaluate(() => window.measured.read())
})
reportTime('seeing what another window bought', caughtUp, 50)
