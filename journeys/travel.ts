import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { afterAll, inject, onTestFailed, onTestFinished } from 'vitest'

/** Widths that every screen is used at. */
export const wide = { width: 1440, height: 900 }
export const phone = { width: 360, height: 740 }

let browser: Promise<Browser> | undefined

afterAll(async () => {
  await (await browser)?.close()
  browser = undefined
})

export interface TravelOptions extends BrowserContextOptions {
  /** An error that belongs to the journey. */
  expectedFault?: RegExp
}

export interface Traveller {
  page: Page
  /** Another window of the same person. */
  openWindow: (path?: string) => Promise<Page>
}

/**
 * A new person with an empty device, standing on a page. Anything that a page throws or logs as an error fails the
 * journey; a failed journey leaves a picture of its last page.
 */
export async function travel(path = '/', { expectedFault, ...options }: TravelOptions = {}): Promise<Traveller> {
  browser ??= chromium.connect(inject('browser'))
  const context = await (
    await browser
  ).newContext({ baseURL: inject('site'), viewport: wide, reducedMotion: 'reduce', ...options })
  context.setDefaultTimeout(10_000)
  const faults: string[] = []
  context.on('page', (page) => {
    page.on('pageerror', (error) => faults.push(error.stack ?? error.message))
    page.on('console', (message) => message.type() === 'error' && faults.push(message.text()))
  })
  const openWindow = async (to = path) => {
    const page = await context.newPage()
    await page.goto(to)
    return page
  }
  const page = await openWindow()
  onTestFailed(async ({ task }) => {
    await page.screenshot({ path: `journeys/failures/${task.name.replace(/\W+/g, '-')}.png` }).catch(() => undefined)
  })
  onTestFinished(async () => {
    await context.close()
    const surprises = faults.filter((fault) => !expectedFault?.test(fault))
    if (surprises.length > 0) throw new Error(`The page reported errors:\n${surprises.join('\n')}`)
  })
  return { page, openWindow }
}
