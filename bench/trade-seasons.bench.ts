import type { Page } from 'playwright-core'
import type { Timing } from './clock.ts'
import { openDevice } from './device-page.ts'
import { clockOn, middleOf, middleTime, report, reportTime, type Time, timesOf } from './measure.ts'

/** Twenty exchanges of sixty goods, twenty seasons and a thousand trades later. */
const openWindow = await openDevice('trade-seasons.ts', 'trading')
/** The same campaign, as if no season had come. */
const openOther = await openDevice('trade-seasons.ts', 'trading')
const [page, without] = [await openWindow(), await openOther()]
for (const opened of [page, without]) await opened.evaluate(() => window.trading.fill())
await without.evaluate(() => window.trading.forgetSeasons())

/** What the page has to do for it, each time in a window that knows nothing of the campaign yet. */
async function opening(open: () => Promise<Page>): Promise<Timing> {
  const fresh = await open()
  const devtools = await fresh.context().newCDPSession(fresh)
  // The time of the page's own thread: a tenth more is less than what other programs make of the clock.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }
  let time = 0
  const { slowness } = await clockOn(fresh, async () => {
    const before = await worked()
    await fresh.evaluate(() => window.trading.read())
    time = (await worked()) - before
  })
  await fresh.close()
  return { time, wait: 0, slowness }
}

// In turns, so that both have the same moments of the machine, and before trades leave one database with more to read.
const [openings, shorter]: [Time[], Time[]] = [[], []]
for (let round = 0; round < 15; round += 1) {
  openings.push(...(await timesOf(1, () => opening(openWindow))))
  shorter.push(...(await timesOf(1, () => opening(openOther))))
}
const [whole, plain] = [middleOf(openings), middleOf(shorter)]
reportTime('opening the campaign without its seasons', plain)
reportTime('opening it with them', whole)
report('so many times as long', (whole / plain).toFixed(2), whole < plain * 1.1)

const trade = await middleTime(41, async (round) => {
  await page.waitForTimeout(20)
  return page.evaluate((nth) => window.trading.trade(nth), round)
})
reportTime('a trade, until it is written', trade, 25)
const first = (name: 'readPrices' | 'readSeasons') =>
  middleTime(1, async () => {
    const fresh = await openWindow()
    const time = await fresh.evaluate((what) => window.trading[what](), name)
    await fresh.close()
    return time
  })
reportTime('reading what goods cost in all seasons', await first('readPrices'))
reportTime('reading all seasons whole', await first('readSeasons'))
