import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { pageHeads, publicPageHeads } from '#contract/page-heads.ts'
import { createDmAccount, moveIn } from '../journeys/dm-account.ts'
import { startServer } from '../journeys/start-server.ts'
import { phone } from '../journeys/travel.ts'
import { middleOf, ms, report } from './measure.ts'
import { kB, onSlowPhone } from './slow-phone.ts'

/** What a mid-range phone on a slow connection waits for, and how much script it loads (compressed). */
const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
const server = await startServer(data)
const dm = await createDmAccount(server.site)
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })

interface Visit {
  opening: { time: number; bytes: number }
  campaign: { time: number; bytes: number }
  screens: { path: string; bytes: number }[]
}

async function visit(): Promise<Visit> {
  const context = await browser.newContext({
    baseURL: server.site,
    viewport: phone,
    serviceWorkers: 'block',
  })
  await context.addInitScript(moveIn, dm)
  const page = await context.newPage()
  const { loaded, settled } = await onSlowPhone(page)
  await page.goto('/?view=home', { waitUntil: 'commit' })
  await page.locator('.velto-dawn').waitFor()
  const opening = { time: await page.evaluate(() => performance.now()), bytes: loaded.scripts }

  await settled()
  const time = await page.evaluate(async () => {
    const start = performance.now()
    document.querySelector<HTMLElement>('.velto-dawn')?.click()
    while (!document.querySelector('[aria-label="Waiting for you"] a')) await new Promise(requestAnimationFrame)
    return performance.now() - start
  })
  const campaign = { time, bytes: loaded.scripts }

  await settled()
  const screens: Visit['screens'] = []
  const paths = Object.keys(pageHeads).filter((path) => !Object.hasOwn(publicPageHeads, path) && path !== '/')
  for (const pattern of paths) {
    const before = loaded.scripts
    const path = pattern.replace('$feature', 'bank').replace(/\$\w+/, 'a1')
    await page.evaluate((to) => {
      window.history.pushState({}, '', to)
      window.dispatchEvent(new PopStateEvent('popstate'))
    }, path)
    await page.getByRole('heading', { level: 1 }).waitFor()
    await settled()
    screens.push({ path, bytes: loaded.scripts - before })
  }
  await context.close()
  return { opening, campaign, screens }
}

const visits = [await visit(), await visit(), await visit()]
const middle = (time: (visit: Visit) => number) => middleOf(visits.map(time))
const [{ opening, campaign, screens }] = visits as [Visit]
const openingTime = middle((each) => each.opening.time)
const campaignTime = middle((each) => each.campaign.time)
report('scripts until the opening screen can be used', kB(opening.bytes), opening.bytes < 150_000)
report('the opening screen on a slow phone', ms(openingTime), openingTime < 2000)
report('scripts until the first campaign screen', kB(campaign.bytes), campaign.bytes < 250_000)
report('the first campaign screen, from the tap', ms(campaignTime), campaignTime < 900)
const largest = screens.toSorted((a, b) => b.bytes - a.bytes)[0]
if (largest) report(`the largest further screen: ${largest.path}`, kB(largest.bytes), largest.bytes < 80_000)

await browser.close()
await server.stop()
await rm(data, { recursive: true })
