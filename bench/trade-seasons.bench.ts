import { openDevice } from './device-page.ts'
import { middleOf, ms, report } from './measure.ts'

/** Twenty exchanges of sixty goods, twenty seasons and a thousand trades later. */
const { openWindow, close } = await openDevice('trade-seasons.ts', 'trading')

const page = await openWindow()
await page.evaluate(() => window.trading.fill())

const trades: number[] = []
for (let round = 0; round < 41; round += 1) {
  trades.push(await page.evaluate((n) => window.trading.trade(n), round))
  await page.waitForTimeout(20)
}
const trade = middleOf(trades)
report('a trade, until it is written', ms(trade), trade < 25)

/** A window that knows nothing of the campaign yet, each time. */
async function opening(): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 21; round += 1) {
    const fresh = await openWindow()
    times.push(await fresh.evaluate(() => window.trading.open()))
    await fresh.close()
  }
  return middleOf(times)
}

const reader = await openWindow()
report('reading all seasons for the first time', ms(await reader.evaluate(() => window.trading.readSeasons())))
await reader.close()
const withSeasons = await opening()
await page.evaluate(() => window.trading.forgetSeasons())
const without = await opening()
report('opening the campaign without its seasons', ms(without))
report('opening it with them', ms(withSeasons), withSeasons < without * 1.1)
await close()
