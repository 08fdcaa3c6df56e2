import type { Page } from 'playwright-core'
import { openDevice } from './device-page.ts'
import { middleOf, ms, report } from './measure.ts'

/** Twenty exchanges of sixty goods, twenty seasons and a thousand trades later. */
const device = await openDevice('trade-seasons.ts', 'trading')
/** The same campaign, as if no season had come. */
const other = await openDevice('trade-seasons.ts', 'trading')
const [page, without] = [await device.openWindow(), await other.openWindow()]
for (const opened of [page, without]) await opened.evaluate(() => window.trading.fill())
await without.evaluate(() => window.trading.forgetSeasons())

/** What the page has to do for it, each time in a window that knows nothing of the campaign yet. */
async function opening(openWindow: () => Promise<Page>): Promise<number> {
  const fresh = await openWindow()
  const devtools = await fresh.context().newCDPSession(fresh)
  // The time of the page's own thread: a tenth more is less than what other programs make of the clock.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }
  const before = await worked()
  await fresh.evaluate(() => window.trading.open())
  const time = (await worked()) - before
  await fresh.close()
  return time
}

// In turns, so that both have the same moments of the machine, and before trades leave one database with more to read.
const [openings, shorter]: [number[], number[]] = [[], []]
for (let round = 0; round < 15; round += 1) {
  openings.push(await opening(device.openWindow))
  shorter.push(await opening(other.openWindow))
}
const [whole, plain] = [middleOf(openings), middleOf(shorter)]
report('opening the campaign without its seasons', ms(plain))
report('opening it with them', ms(whole), whole < plain * 1.1)

const trades: number[] = []
for (let round = 0; round < 41; round += 1) {
  trades.push(await page.evaluate((n) => window.trading.trade(n), round))
  await page.waitForTimeout(20)
}
const trade = middleOf(trades)
report('a trade, until it is written', ms(trade), trade < 25)
report('reading what goods cost in all seasons', ms(await page.evaluate(() => window.trading.readPrices())))
report('reading all seasons whole', ms(await page.evaluate(() => window.trading.readSeasons())))
await Promise.all([device.close(), other.close()])
