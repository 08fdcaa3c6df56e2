import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { phone, travel, wide } from './travel.ts'

test.each([
  ['at a desk', { viewport: wide }],
  ['on a phone', { viewport: phone, hasTouch: true, isMobile: true }],
])('the DM describes a house, and a shop keeps its hours as the days pass, %s', async (_, device) => {
  const { page } = await travel('/features/properties', { asDm: true, ...device })
  const house = page.getByRole('article', { name: 'Rooms above the tannery' })
  await house.getByRole('button', { name: /^Edit location, images & features/ }).click()
  await house.getByLabel('Property features').fill('Lock, Shared pump, Lock')
  await house.getByRole('spinbutton', { name: 'Rooms' }).fill('2')
  await expectUsable(page)
  await house.getByRole('button', { name: 'Save property particulars' }).click()
  await house.getByText('Other property · 2 rooms').waitFor()
  const features = house.getByRole('list', { name: 'Property features' }).getByRole('listitem')
  expect(await features.allInnerTexts()).toEqual(['Lock', 'Shared pump'])

  await page.goto('/features/shops')
  await page.getByRole('button', { name: 'Hearth & Nail · Manual · Open' }).click()
  await page.getByLabel('Day 3', { exact: true }).uncheck()
  await expectUsable(page)
  await page.getByRole('button', { name: 'Save Hearth & Nail schedule' }).click()
  await page.getByRole('button', { name: 'Hearth & Nail · Scheduled · Open' }).waitFor()

  await page.goto('/features/downtime')
  await page.getByLabel('In-game days').fill('30')
  await page.getByRole('button', { name: 'Preview downtime' }).click()
  await page.getByRole('button', { name: 'Approve downtime now' }).click()
  await page.getByRole('button', { name: 'Preview downtime' }).waitFor()

  await page.goto('/features/shops')
  await page.getByRole('button', { name: 'Hearth & Nail · Scheduled · Closed' }).waitFor()
})
