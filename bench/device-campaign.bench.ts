import { resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import type { DeviceCampaign } from './pages/device-campaign.ts'
import { ms, report } from './measure.ts'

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
const page = await browser.newPage()
await page.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
await page.goto('http://localhost/')
await page.addScriptTag({ type: 'module', content: output.output[0].code })
await page.waitForFunction(() => 'measured' in globalThis)

const middleOf = async (what: 'purchase' | 'historyLine') => {
  const times = await page.evaluate(async (name) => {
    const { measured } = globalThis as unknown as { measured: DeviceCampaign }
    const all: number[] = []
    for (let round = 0; round < 41; round += 1) {
      all.push(await measured[name](round))
      await new Promise((done) => setTimeout(done, 20))
    }
    return all
  }, what)
  return times.toSorted((a, b) => a - b)[20] ?? Number.NaN
}

await page.evaluate(() => (globalThis as unknown as { measured: DeviceCampaign }).measured.fill())
const purchase = await middleOf('purchase')
report('a purchase, until it is written', ms(purchase), purchase < 25)
const line = await middleOf('historyLine')
report('a change that adds to the history, until it is written', ms(line), line < 25)
await browser.close()
