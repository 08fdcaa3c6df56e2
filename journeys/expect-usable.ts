import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { wide } from './travel.ts'

/** How far the page slides sideways. A window that imitates a phone grows along with it, so `innerWidth` doesn't tell. */
export const overflow = (page: Page) =>
  page.evaluate(() => document.documentElement.scrollWidth - document.documentElement.clientWidth)

/** Nobody has to slide the page sideways, and nothing on it keeps anybody from using it. */
export async function expectUsable(page: Page) {
  await expect.poll(() => findBarriers(page)).toEqual([])
  await expect.poll(() => overflow(page)).toBeLessThanOrEqual(0)
  if (page.viewportSize()?.width !== wide.width) return
  // Small laptops get all that wide windows have beside each other, with the least room for it.
  await page.setViewportSize({ width: 1280, height: 720 })
  await expect.poll(() => overflow(page)).toBeLessThanOrEqual(0)
  await expect.poll(() => page.evaluate(findShreds)).toEqual([])
  await page.setViewportSize(wide)
}

/** Runs in the page: words that have so little room that they go on letter by letter. */
function findShreds(): string[] {
  const isHeardOnly = (element: Element | null): boolean =>
    element !== null && (getComputedStyle(element).clipPath !== 'none' || isHeardOnly(element.parentElement))
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const shreds: string[] = []
  const range = document.createRange()
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    for (const { 0: word, index } of text.data.matchAll(/\S{3,}/g)) {
      range.setStart(text, index)
      range.setEnd(text, index + word.length)
      const lines = new Set(Array.from(range.getClientRects(), ({ top }) => Math.round(top)))
      if (lines.size > 2 && word.length < 4 * lines.size && !isHeardOnly(text.parentElement)) shreds.push(word)
    }
  }
  return shreds
}
