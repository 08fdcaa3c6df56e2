import type { Page } from 'playwright-core'
import { goTo } from './travel.ts'

/** Hands the device to a player who acts for everybody, or takes it back, and opens a screen with it. */
export async function handDevice(page: Page, role: 'player' | 'dm', path: string) {
  await goTo(page, '/party?section=funds')
  const purses = page.locator('[id^=purse-]')
  await purses.first().waitFor({ state: 'attached' })
  const purseIds = await purses.evaluateAll((list) => list.map(({ id }) => decodeURIComponent(id.slice(6))))
  const seat = { role, purseIds, shopIds: [], openedAt: 1, elevated: role === 'dm' }
  await page.evaluate((text) => localStorage.setItem('velto.seat.v1', text), JSON.stringify(seat))
  // The seat is read once.
  await page.goto(path)
}
