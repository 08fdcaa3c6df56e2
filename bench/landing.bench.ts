import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { startServer } from '../journeys/start-server.ts'
import { phone } from '../journeys/travel.ts'
import { middleOf, ms, report } from './measure.ts'
import { kB, onSlowPhone } from './slow-phone.ts'

/** What a first visitor waits for on a slow phone, from the plain address, and what the website's first page loads. */
const data = await mkdtemp(join(tmpdir(), 'coinreckoner-bench-'))
const server = await startServer(data)
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })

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

async function visit() {
  const context = await browser.newContext({ baseURL: server.site, viewport: phone })
  const page = await context.newPage()
  const videos: string[] = []
  page.on('request', (request) => /\.(?:webm|mp4)$/.test(request.url()) && videos.push(request.url()))
  await page.addInitScript(watchWords)
  const { loaded, settled } = await onSlowPhone(page)
  await page.goto('/', { waitUntil: 'commit' })
  const time = Number(await (await page.waitForFunction(() => window.wordsPaintedAt)).jsonValue())
  // Pressed as soon as it can be seen.
  await page.evaluate(() => document.querySelector<HTMLElement>('.site-menu-button')?.click())
  const menu = await page.waitForFunction(() => document.querySelector('nav[data-open=true]') && performance.now())
  const answer = Number(await menu.jsonValue())
  await settled()
  await context.close()
  return { time, answer, bytes: loaded.all, videos: videos.length }
}

const visits = [await visit(), await visit(), await visit()]
const time = middleOf(visits.map((each) => each.time))
const answer = middleOf(visits.map((each) => each.answer))
const bytes = Math.max(...visits.map((each) => each.bytes))
const videos = Math.max(...visits.map((each) => each.videos))
report('the landing page can be read on a slow phone', ms(time), time < 1500)
report('its menu opens', ms(answer), answer < 3000)
report('loaded before anybody scrolls', kB(bytes), bytes < 400_000)
report('videos among it', String(videos), videos === 0)

await browser.close()
await server.stop()
await rm(data, { recursive: true })
