import { resolve } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { middleOf, ms, report } from './measure.ts'

/** How long a command on years of play takes until the browser's database has it. */
const built = await build({
  configFile: false,
  logLevel: 'error',
  define: { 'process.env.NODE_ENV': '"production"' },
  build: {
    write: false,
    lib: { entry: resolve(import.meta.dirname, 'pages/device-campaign.ts'), formats: ['es'] },
    rolldownOptions: { external: ['fake-indexeddb'] },
  },
})
const [output] = [built].flat()
if (!output || !('output' in output)) throw new Error('The page was not built.')

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
const device = await browser.newContext()
await device.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
const { code } = output.output[0]

async function openWindow(): Promise<Page> {
  const opened = await device.newPage()
  await opened.goto('http://localhost/')
  await opened.addScriptTag({ type: 'module', content: code })
  await opened.waitForFunction(() => 'measured' in window)
  return opened
}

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
await browser.close()
