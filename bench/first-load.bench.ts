/*
 * Measures a first visit over a slow connection: the time until the opening screen, the time from
 * the tap to the first campaign screen, and the script bytes of these and of further screens.
 * `arrive` sets up a fresh phone and hands back the live counter `loaded` with the functions to go
 * on. Three arrivals give each time. One more stays open and walks through the other screens, so
 * its counter grows from step to step.
 */
import { isPublicPage, pages } from '#contract/pages.ts'
import { createDmAccount, moveIn } from '../journeys/dm-account.ts'
import { phone } from '../journeys/travel.ts'
import { openSite } from './begun.ts'
import { defineClock } from './clock.ts'
import { middleTime, report, reportTime } from './measure.ts'
import { kB, onSlowPhone } from './slow-phone.ts'

/** What a mid-range phone on a slow connection waits for, and how much script it loads (compressed). */
const { site, browser } = await openSite()
const dm = await createDmAccount(site)

/** Opens the application on a new phone, up to the opening screen. */
async function arrive() {
  const context = await browser.newContext({
    baseURL: site,
    viewport: phone,
    serviceWorkers: 'block',
  })
  await context.addInitScript(defineClock)
  await context.addInitScript(moveIn, dm)
  const page = await context.newPage()
  // A blank page comes first, so that the slow connection is in place before the application asks
  // for its first file.
  await page.goto('about:blank')
  const { loaded, settled, clockWork } = await onSlowPhone(page)
  const time = await clockWork(async () => {
    await page.goto('/?view=home', { waitUntil: 'commit' })
    await page.locator('.velto-dawn').waitFor()
    // The page's clock starts with this navigation, so its reading is the whole wait.
    return page.evaluate(() => performance.now())
  })
  // Copied as a number here, because `loaded` goes on counting after the tap.
  const bytes = loaded.scripts

  const enter = async () => {
    await settled()
    return clockWork(() =>
      page.evaluate(async () => {
        const start = performance.now()
        document.querySelector<HTMLElement>('.velto-dawn')?.click()
        while (!document.querySelector('[aria-label="Waiting for you"] a')) await new Promise(requestAnimationFrame)
        // Read again for `campaignBytes`, which is why `enter` has to run before that.
        performance.mark('shown')
        return performance.now() - start
      }),
    )
  }
  return { page, loaded, settled, time, bytes, enter, leave: () => context.close() }
}

const opening = await middleTime(3, async () => {
  const { time, leave } = await arrive()
  await leave()
  return time
})
const entry = await middleTime(3, async () => {
  const { enter, leave } = await arrive()
  const time = await enter()
  await leave()
  return time
})

const { page, loaded, settled, bytes, enter, leave } = await arrive()
await enter()
// What is fetched ahead once it shows is none of it, however quickly that begins.
const campaignBytes = await page.evaluate(() => {
  const shownAt = performance.getEntriesByName('shown')[0]?.startTime ?? 0
  const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
  // The start decides, not the arrival: with the mark at 1000 ms, a script asked for at 900 ms
  // counts, and one at 1010 ms does not.
  const scripts = files.filter(({ name, startTime }) => name.endsWith('.js') && startTime < shownAt)
  return scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0)
})
await settled()
const screens: { path: string; bytes: number }[] = []
const paths = Object.keys(pages).filter((path) => !isPublicPage(path) && path !== '/')
for (const pattern of paths) {
  // A screen is charged with the growth alone: 300,000 before and 340,000 after make 40,000. A
  // script that two screens share counts for the one visited first.
  const before = loaded.scripts
  // `$feature` is filled in first, or the general pattern would turn it into `a1` as well.
  const path = pattern.replace('$feature', 'bank').replace(/\$\w+/, 'a1')
  await page.evaluate((to) => window.goTo(to), path)
  await page.getByRole('heading', { level: 1 }).waitFor()
  await settled()
  screens.push({ path, bytes: loaded.scripts - before })
}
await leave()

report('scripts until the opening screen can be used', kB(bytes), bytes < 150_000)
reportTime('the opening screen on a slow phone', opening, 2000)
report('scripts until the first campaign screen', kB(campaignBytes), campaignBytes < 230_000)
reportTime('the first campaign screen, from the tap', entry, 800)
const largest = screens.toSorted((a, b) => b.bytes - a.bytes)[0]
if (largest) report(`the largest further screen: ${largest.path}`, kB(largest.bytes), largest.bytes < 80_000)
