/*
 * Follows the DM through two errands in one page: describing a house on a phone, then giving a
 * shop opening days on a wide screen and letting time pass. Each save is confirmed by text that
 * the page derives from it, such as a button whose name carries the shop's mode and state.
 */
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { atEachWidth, goTo, onPhone, travel, wide } from './travel.ts'

test('the DM describes a house, and a shop keeps its hours as the days pass', async () => {
  const { page } = await travel('/features/properties', { asDm: true, ...onPhone })
  const house = page.getByRole('article', { name: 'Rooms above the tannery' })
  await house.getByRole('tab', { name: 'Deed' }).click()
  // `Lock` is entered twice on purpose: the list below must show it once, in the order of first
  // mention.
  await house.getByLabel('Property features').fill('Lock, Shared pump, Lock')
  await house.getByRole('textbox', { name: 'Rooms' }).fill('2')
  await atEachWidth(page, expectUsable)
  await house.getByRole('button', { name: 'Save property particulars' }).click()
  await house.getByText('Other property · 2 rooms').waitFor()
  const features = house.getByRole('list', { name: 'Property features' }).getByRole('listitem')
  await expect.poll(() => features.allInnerTexts()).toEqual(['Lock', 'Shared pump'])

  await page.setViewportSize(wide)
  await goTo(page, '/features/shops')
  await page.getByRole('button', { name: 'Hearth & Nail · Manual · Open' }).click()
  await page.getByLabel('Day 3', { exact: true }).uncheck()
  await atEachWidth(page, expectUsable)
  await page.getByRole('button', { name: 'Save Hearth & Nail schedule' }).click()
  // Leaving out one day turns the mode to scheduled, yet the shop is still open today. So the
  // `Closed` at the end can only come from the thirty days passed in between.
  await page.getByRole('button', { name: 'Hearth & Nail · Scheduled · Open' }).waitFor()

  await goTo(page, '/features/downtime')
  await page.getByLabel('In-game days').fill('30')
  await page.getByRole('button', { name: 'Preview downtime' }).click()
  await page.getByRole('button', { name: 'Approve downtime now' }).click()
  await page.getByRole('button', { name: 'Preview downtime' }).waitFor()

  await goTo(page, '/features/shops')
  await page.getByRole('button', { name: 'Hearth & Nail · Scheduled · Closed' }).waitFor()
})
