import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { wide } from './travel.ts'

/** How far the page slides sideways. A window that imitates a phone grows along with it, so `innerWidth` doesn't tell. */
export const overflow = (page: Page) =>
  page.evaluate(() => document.documentElement.scrollWidth - document.documentElement.clientWidth)

/** Nobody has to slide the page sideways, and nothing on it keeps anybody from using it. */
export async function expectUsable(page: Page) {
  expect(await findBarriers(page)).toEqual([])
  expect(await overflow(page)).toBeLessThanOrEqual(0)
  if (page.viewportSize()?.width !== wide.width) return
  // Small laptops get all that wide windows have beside each other, with the least room for it.
  await page.setViewportSize({ width: 1280, height: 720 })
  expect(await overflow(page)).toBeLessThanOrEqual(0)
  await page.setViewportSize(wide)
}
