import { type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { moveIn, skipOpening } from './dm-account.ts'
import { stage } from './stage.ts'
import { quickBrowser } from './travel.ts'

/** The DM's own device, in a browser that leaves what it keeps in this folder. */
export async function openProfile(folder: string, path: string, options: BrowserContextOptions = {}): Promise<Page> {
  const context = await chromium.launchPersistentContext(folder, {
    ...quickBrowser,
    baseURL: stage().site,
    serviceWorkers: 'block',
    ...options,
  })
  onTestFinished(() => context.close())
  // Only what hangs fails for its time: a busy machine is no fault.
  context.setDefaultTimeout(120_000)
  await context.addInitScript(moveIn, stage().dm)
  await context.addInitScript(skipOpening)
  const [page = await context.newPage()] = context.pages()
  await page.goto(path)
  return page
}

/** The whole browser dies, with all its windows. */
export async function crashBrowser(page: Page): Promise<void> {
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const gone = page.context().waitForEvent('close')
  // Nothing answers any more.
  browser?.send('Browser.crash').catch(() => {})
  await gone
}
