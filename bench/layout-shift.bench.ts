/*
 * Visits screens one after another on three devices and reports, for each device, the screen where
 * most has moved. `openDevice` prepares a page with a delayed connection, `measure` walks it along
 * a list of paths, and `readShifts` runs inside the page to add up what the browser recorded. The
 * host's page is measured first and then starts the room that the player joins.
 */
import type { Page } from 'playwright-core'
import { pages } from '#contract/pages.ts'
import { featureRegistry } from '#shell/links/feature-registry.ts'
import { createDmAccount, type DmAccount, moveIn, skipOpening } from '../journeys/dm-account.ts'
import { readLink, sitDown, startRoom } from '../journeys/host-campaign.ts'
import { declineGuide, phone, wide } from '../journeys/travel.ts'
import { openSite } from './begun.ts'
import { report } from './measure.ts'

/** How much jumps while a screen loads, as browsers count it: how much of the window moves, times how far. */
const { site, browser } = await openSite()
const dm = await createDmAccount(site)

async function openDevice(viewport: typeof phone, account?: DmAccount) {
  const context = await browser.newContext({ baseURL: site, viewport, serviceWorkers: 'block' })
  if (account) await context.addInitScript(moveIn, account)
  for (const prepare of [skipOpening, declineGuide]) await context.addInitScript(prepare)
  const page = await context.newPage()
  const device = await context.newCDPSession(page)
  await device.send('Network.enable')
  // What the server tells comes after what the device knows, as it does outside of this machine.
  const line = { offline: false, latency: 100, downloadThroughput: -1, uploadThroughput: -1 }
  // 100 ms are added to the answers, while -1 leaves the speed in both directions unlimited.
  await device.send('Network.emulateNetworkConditions', line)
  return page
}

/** The sum of all that moved since the page began to load, and the things that moved furthest. */
function readShifts() {
  interface LayoutShift extends PerformanceEntry {
    value: number
    sources: { node?: Element }[]
  }
  // Playwright sends this function to the page as text, so it can use nothing from outside its own
  // body. The first `tell` settles the promise, and the timer's call after it changes nothing.
  return new Promise<{ sum: number; moved: string }>((tell) => {
    new PerformanceObserver((list) => {
      const shifts = (list.getEntries() as LayoutShift[]).toSorted((a, b) => b.value - a.value)
      const moved = shifts[0]?.sources.map(({ node }) => node?.textContent.slice(0, 30)).join(' | ') ?? ''
      // Small shifts add up: 0.08 and 0.04 make 0.12, which is enough to be listed by `measure`.
      tell({ sum: shifts.reduce((sum, { value }) => sum + value, 0), moved })
    }).observe({ type: 'layout-shift', buffered: true })
    // Where nothing moved, nobody is told.
    setTimeout(() => tell({ sum: 0, moved: '' }), 200)
  })
}

async function measure(who: string, page: Page, paths: readonly string[]) {
  const jumping: string[] = []
  let most = { path: '', sum: 0 }
  for (const path of paths) {
    await page.goto(path)
    await page.getByRole('heading', { level: 1 }).first().waitFor()
    // Whatever comes late still has time to push things about. `buffered` hands over those earlier
    // shifts afterwards.
    await page.waitForTimeout(1500)
    const { sum, moved } = await page.evaluate(readShifts)
    // With `>=` a path is named even where nothing moves: if all sums are 0, it is the last one.
    if (sum >= most.sum) most = { path, sum }
    if (sum >= 0.1) jumping.push(`${path} ${sum.toFixed(2)}: ${moved}`)
  }
  report(`what jumps most for ${who}: ${most.path}`, most.sum.toFixed(2), jumping.length === 0)
  for (const line of jumping) console.log(`    ${line}`)
}

const features = Object.keys(featureRegistry).map((id) => `/features/${id}`)
/**
 * Paths with a `$` need an id in its place, so they are left out.
 */
const paths = Object.keys(pages).filter((path) => !path.includes('$'))
await measure('a DM on a phone', await openDevice(phone, dm), [...features, ...paths])

const host = await openDevice(wide, dm)
await measure('a DM on a wide screen', host, [...features, ...paths])

// The order matters: the link is read after the room has started, and the player, who has no
// account, sits down through it.
await host.goto('/share')
await startRoom(host)
const player = await openDevice(phone)
await player.goto(await readLink(host))
await sitDown(player, 'Kaito')
const playersPages = ['/?view=home', '/?view=overview', '/?view=sheet', '/party', '/market', '/share', '/library']
await measure('a player in a room', player, [...playersPages, ...features])
