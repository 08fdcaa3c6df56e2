/*
 * Runs one recorded session on a phone-sized screen: start, a purchase, end, and the summary. The
 * chip opens the same sheet both times, and the summary must match the single purchase made in
 * between.
 */
import { expect, test } from 'vitest'
import { goToShop, phone, ropeIn, travel } from './travel.ts'

test('the DM starts an evening of play from any screen, ends it, and reads what happened', async () => {
  const { page } = await travel('/party', { asDm: true, viewport: phone })
  // Matches part of the name, because the rest changes with the session and the day.
  const chip = page.getByRole('button', { name: /Session controls/ })
  const sheet = page.getByRole('dialog')
  await chip.click()
  await sheet.getByLabel('Name of the next session').fill('Session 7: the toll road')
  // A double press must start one session: the sheet later names session 8 as next, not 9.
  await sheet.getByRole('button', { name: 'Start session' }).dblclick()
  await page.getByRole('button', { name: 'Session 7 · day 0. Session controls' }).waitFor()

  await page.getByRole('link', { name: 'Desk' }).click()
  await goToShop(page)
  await ropeIn(page).getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').waitFor()

  await chip.click()
  await sheet.getByText('Running: Session 7: the toll road.').waitFor()
  await sheet.getByRole('button', { name: 'End recorded session' }).click()
  await sheet.getByText('The next one is session 8.').waitFor()
  await sheet.getByText('Hearth & Nail: bought 1 time for 2 sp.').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => chip.evaluate((button) => button === document.activeElement)).toBe(true)
})
