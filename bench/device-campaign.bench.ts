import { openDevice } from './device-page.ts'
import { middleOf, ms, report } from './measure.ts'

/** How long a command on years of play takes until the browser's database has it. */
const { openWindow, close } = await openDevice('device-campaign.ts', 'measured')

const page = await openWindow()
const other = await openWindow()

const middleTime = async (what: 'purchase' | 'historyLine' | 'encounterRoll') => {
  const times = await page.evaluate(async (name) => {
    const all: number[] = []
    for (let round = 0; round < 41; round += 1) {
      all.push(await window.measured[name](round))
      await new Promise((done) => setTimeout(done, 20))
    }
    return all
  }, what)
  return middleOf(times)
}

await page.evaluate(() => window.measured.fill())
const purchase = await middleTime('purchase')
report('a purchase, until it is written', ms(purchase), purchase < 25)
const line = await middleTime('historyLine')
report('a change that adds to the history, until it is written', ms(line), line < 25)

await page.evaluate(() => window.measured.fillEncounters(200))
const roll = await middleTime('encounterRoll')
report('a roll with 200 encounters, until it is written', ms(roll), roll < 25)

const readings: number[] = []
for (let round = 100; round < 110; round += 1) {
  readings.push(await other.evaluate(() => window.measured.read()))
  await page.evaluate((n) => window.measured.purchase(n), round)
}
const [first = Number.NaN, ...later] = readings
report('reading the whole campaign', ms(first), first < 1000)
const caughtUp = middleOf(later)
report('seeing what another window bought', ms(caughtUp), caughtUp < 50)
await close()
