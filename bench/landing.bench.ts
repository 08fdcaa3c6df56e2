import type { Page } from 'playwright-core'
import { phone } from '../journeys/travel.ts'
import { openSite } from './begun.ts'
import { defineClock, type Timing } from './clock.ts'
import { middleTime, report, reportTime } from './measure.ts'
import { kB, onSlowPhone } from './slow-phone.ts'

/** What a first visitor waits for on a slow phone, from the plain address, and what the website's first page loads. */
const { site, browser } = await openSite()

declare global {
  interface Window {
    wordsPaintedAt?: number
  }
}

/** Runs in the page before the application, and notes when it first shows words of its own. */
function watchWords() {
  new PerformanceObserver((list) => {
    for (const { element, startTime } of list.getEntries() as (PerformanceEntry & { element?: Element })[])
      if (element?.closest('main')) window.wordsPaintedAt ??= startTime
  }).observe({ type: 'largest-contentful-paint', buffered: true })
}

const bytes: number[] = []
const videos: string[] = []

/** Opens the page on a new phone, and tells when what is waited for was there. */
async function visit(see: (page: Page) => Promise<unknown>): Promise<Timing> {
  const context = await browser.newContext({ baseURL: site, viewport: phone })
  const page = await context.newPage()
  page.on('request', (request) => /\.(?:webm|mp4)$/.test(request.url()) && videos.push(request.url()))
  await page.addInitScript(defineClock)
  await page.addInitScript(watchWords)
  await page.goto('about:blank')
  const { loaded, settled, clockWork } = await onSlowPhone(page)
  const timing = await clockWork(async () => {
    await page.goto('/', { waitUntil: 'commit' })
    return Number(await see(page))
  })
  await settled()
  await context.close()
  bytes.push(loaded.all)
  return timing
}

const readWords = async (page: Page) => (await page.waitForFunction(() => window.wordsPaintedAt)).jsonValue()
const openMenu = async (page: Page) => {
  await readWords(page)
  // Pressed as soon as it can be seen.
  await page.evaluate(() => document.querySelector<HTMLElement>('.site-menu-button')?.click())
  const menu = await page.waitForFunction(() => document.querySelector('nav[data-open=true]') && performance.now())
  return menu.jsonValue()
}
reportTime('the landing page can be read on a slow phone', await middleTime(3, () => visit(readWords)), 1500)
reportTime('its menu opens', await middleTime(3, () => visit(openMenu)), 3000)
const most = Math.max(...bytes)
report('loaded before anybody scrolls', kB(most), most < 400_000)
report('videos among it', String(videos.length), videos.length === 0)
