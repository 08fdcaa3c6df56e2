import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { pageHeadAt, pages } from '#contract/pages.ts'
import { featureRegistry } from '#shell/links/feature-registry.ts'
import { pageTitle } from '#shell/links/page-title.ts'
import { expectUsable, overflow } from './expect-usable.ts'
import { findBarriers } from './find-barriers.ts'
import { stage } from './stage.ts'
import { blank, byKeyboard, goTo, likeOldestSafari, phone, travel, wide } from './travel.ts'

const sizes = [wide, phone, { width: phone.height, height: phone.width }]
/** As many letters to a line as a phone has with text at 20 and at 24 px instead of 16. */
const largeTexts = [20, 24].map((size) => ({ width: phone.width * (16 / size), height: phone.height }))

/** Every screen and page there is. Those of single records come last: by then, others have shown links to some. */
const addresses = [
  ...Object.keys(featureRegistry).map((id) => `/features/${id}`),
  '/party?action=split',
  ...Object.keys(pages)
    .filter((path) => path !== '/features/$feature')
    .toSorted((one, other) => Number(one.includes('$')) - Number(other.includes('$'))),
]

const client = new URL('../dist/client/', import.meta.url)

/** The sheets of all screens. What the page itself brings always stands before them. */
const screenSheets = (() => {
  interface Chunk {
    isEntry?: boolean
    css?: string[]
  }
  const manifest = JSON.parse(readFileSync(new URL('.vite/manifest.json', client), 'utf8')) as Record<string, Chunk>
  const files = new Set(Object.values(manifest).flatMap(({ isEntry, css = [] }) => (isEntry ? [] : css)))
  return Array.from(files, (file) => readFileSync(new URL(file, client), 'utf8')).join('\n')
})()

test('every address has its own page, under its title, and everybody can use its screen at every size', async () => {
  await listProfile()
  const { page, openWindow } = await travel('/', { asDm: true, before: likeOldestSafari })
  const windows = [page, await openWindow(blank), await openWindow(blank), await openWindow(blank)]
  const links = new Set<string>()
  const faults: unknown[] = []
  // Each window takes the next address that is left.
  const left = addresses.values()
  await Promise.all(
    windows.map(async (window) => {
      for (const address of left) {
        const [start = '', record] = address.split('$')
        const known = links.values().find((link) => link.startsWith(start))
        const path = record === undefined ? address : (known ?? `${start}a1`)
        await open(window, path)
        for (const fault of await faultsAtEverySize(window)) faults.push([path, ...fault])
        for (const link of await window.locator('a').evaluateAll((all) => all.map((a) => a.getAttribute('href'))))
          if (link) links.add(link)
      }
    }),
  )
  expect(faults).toEqual([])
})

test('a window of 1280 px has room for two columns, though a scrollbar stands in it', async () => {
  const { page } = await travel('/', { asDm: true })
  const room = () => page.locator('.screen').evaluate((screen) => screen.clientWidth)
  const widths: number[] = []
  for (const scrollbar of [0, 17]) {
    await page.setViewportSize({ width: 1280 - scrollbar, height: 720 })
    widths.push(await room())
  }
  expect(widths).toEqual([1040, 1040])
})

/** The directory needs somebody whose page can be opened. */
async function listProfile() {
  const address = `${stage().site}/api/account/community`
  const headers = { authorization: `Bearer ${stage().dm.token}`, 'content-type': 'application/json' }
  const own = (await (await fetch(address, { headers })).json()) as object
  const body = JSON.stringify({ ...own, handle: 'dana', visibility: 'public' })
  const { status } = await fetch(address, { method: 'POST', headers, body })
  expect(status).toBe(200)
}

async function open(page: Page, path: string) {
  const { title = '', robots } = pageHeadAt(new URL(path, 'http://site').pathname) ?? {}
  // All features begin as the first one does: to the others, a link leads.
  const isNext = path.startsWith('/features/') && new URL(page.url()).pathname.startsWith('/features/')
  const served = isNext ? await page.request.get(path) : await page.goto(path)
  if (isNext) await goTo(page, path)
  expect({ path, status: served?.status() }).toEqual({ path, status: 200 })
  await expect.poll(() => served?.text()).toContain(`<title>${title.replaceAll('&', '&#38;')}</title>`)
  // An open dialog hides the screen's title from everybody but the eye.
  await page.getByRole('heading', { level: 1, includeHidden: true }).waitFor()
  if (path.includes('action=')) await page.getByRole('dialog').waitFor()
  // The application names its windows after the screens, so that several can be told apart.
  expect([title, `${pageTitle(path, true)} · Coinreckoner`]).toContain(await page.title())
  await expect.poll(() => page.getByText('Page not found').count()).toBe(0)
  await expect.poll(() => page.locator('meta[name=robots]').count()).toBe(robots ? 1 : 0)
}

/** What is wrong with the screen, and with each of its tabs. */
async function faultsAtEverySize(page: Page): Promise<unknown[][]> {
  const faults: unknown[][] = []
  const loaded = async () => {
    const arriving = page.locator('[role=status]').filter({ hasText: /…$/ }).or(page.locator('[aria-busy=true]'))
    await arriving.first().waitFor({ state: 'detached' })
  }
  await loaded()
  const others = await page.getByRole('main').getByRole('tab', { selected: false }).allTextContents()
  // Tabs inside of another one leave with it.
  for (const tab of [undefined, ...others.toReversed()]) {
    // By what it shows: what is read aloud may say more.
    if (tab !== undefined)
      await page
        .getByRole('tab')
        .and(page.getByText(tab, { exact: true }))
        .click()
    await loaded()
    for (const size of sizes) {
      await page.setViewportSize(size)
      await page.evaluate(drawn)
      const where = [tab, `${size.width} px`]
      for (const barrier of await findBarriers(page)) faults.push([...where, ...barrier])
      const tooWide = await overflow(page)
      if (tooWide > 0) faults.push([...where, `is ${tooWide} px too wide`])
      // Most of what sheets say holds at every width, and a phone's comes on top.
      const moved = size === phone && (await page.evaluate(movedBySheets, screenSheets))
      if (moved) faults.push([...where, 'looks different after other screens', moved])
      // On its side, the phone shows all that was folded.
      if (size !== phone) continue
      await page.evaluate(unfold)
      await loaded()
    }
    for (const size of largeTexts) {
      await page.setViewportSize(size)
      await page.evaluate(drawn)
      for (const fault of await page.evaluate(unreadable)) faults.push([tab, `large text, ${size.width} px`, fault])
    }
    await page.setViewportSize(wide)
  }
  return faults
}

/** What has too little room: it leaves the screen, stands there letter by letter, or ends in “…”. */
function unreadable(): string[] {
  const overflow = document.documentElement.scrollWidth - document.documentElement.clientWidth
  const faults = overflow > 0 ? [`is ${overflow} px too wide`] : []
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  while (texts.nextNode()) {
    const { parentElement: parent, textContent } = texts.currentNode
    const text = textContent?.trim() ?? ''
    // What is only read aloud is a pixel wide.
    if (!parent?.checkVisibility({ visibilityProperty: true }) || parent.clientWidth === 1) continue
    range.selectNodeContents(texts.currentNode)
    const lines = new Set(Array.from(range.getClientRects(), ({ top }) => Math.round(top))).size
    if (lines > text.split(/[\s/–—-]+/).length + 1) faults.push(`breaks its words: ${text.slice(0, 60)}`)
    const isCut = range.getBoundingClientRect().right > parent.getBoundingClientRect().right + 1
    if (isCut && getComputedStyle(parent).textOverflow === 'ellipsis') faults.push(`is cut off: ${text.slice(0, 60)}`)
  }
  return faults
}

function unfold(): void {
  const folded = 'main .disclosure:not([open]) > summary, main .disclosure-summary[aria-expanded=false]'
  for (const summary of document.querySelectorAll<HTMLElement>(folded)) summary.click()
}

/**
 * Sheets stay when their screen is left. With those of all screens, each one must look as it does when it is opened first:
 * tells the last thing that stands elsewhere then.
 */
function movedBySheets(sheets: string): string | undefined {
  const elements = [...document.body.querySelectorAll('*')]
  const boxes = () => elements.map((element) => JSON.stringify(element.getBoundingClientRect()))
  const fresh = boxes()
  const style = document.createElement('style')
  style.textContent = sheets
  document.head.append(style)
  const later = boxes()
  style.remove()
  const moved = later.findLastIndex((box, index) => box !== fresh[index])
  return elements[moved] && `${elements[moved].outerHTML.slice(0, 200)}: ${fresh[moved]}, then ${later[moved]}`
}

/**
 * Drawn once at this size, and nothing is moving: what the browser hasn't laid out yet seems to stand on what comes after
 * it, though nobody sees either.
 */
async function drawn(): Promise<void> {
  await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))
  const moving = document.getAnimations().filter(({ playState, effect }) => {
    return playState === 'running' && effect?.getComputedTiming().endTime !== Infinity
  })
  await Promise.allSettled(moving.map(({ finished }) => finished))
}

test('an unknown address says so, to people and to search engines, and leads on', async () => {
  const { page } = await travel('/nowhere/at/all', { viewport: phone, expectedFault: /404/ })
  await page.getByRole('heading', { name: 'This page wandered off' }).waitFor()
  await expect.poll(() => page.title()).toBe('Page not found · Coinreckoner')
  await expect.poll(() => page.locator('meta[name=robots]').getAttribute('content')).toBe('noindex')
  await expectUsable(page)

  await page.getByRole('link', { name: 'Coinreckoner, The Party Ledger: home', exact: true }).waitFor()
  const menu = page.getByRole('button', { name: 'Menu' })
  await byKeyboard(menu)
  await expectUsable(page)
  await page.keyboard.press('Escape')
  await expect.poll(() => menu.getAttribute('aria-expanded')).toBe('false')
  await menu.press('Enter')
  await page.getByRole('navigation', { name: 'Website', exact: true }).getByRole('link', { name: 'My account' }).click()
  await page.getByRole('heading', { name: 'Your Coinreckoner account' }).waitFor()
  await expect.poll(() => menu.getAttribute('aria-expanded')).toBe('false')
})
