import { expect, test } from 'vitest'
import { phone, travel } from './travel.ts'

test('a purchase survives a reload, and other windows see it', async () => {
  const { page, openWindow } = await travel('/', { asDm: true })
  const rope = (on: typeof page) => on.getByRole('listitem').filter({ hasText: 'Hempen rope' })
  await rope(page).getByText('6 left').waitFor()
  const second = await openWindow()
  await rope(second).getByText('6 left').waitFor()

  await rope(page).getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').waitFor()
  await rope(second).getByText('5 left').waitFor()
  await page.reload()
  await rope(page).getByText('5 left').waitFor()
  expect(await page.getByLabel('Who pays').locator('option:checked').textContent()).toBe('Party fund: 46 gp, 9 sp')
})

test('a purchase is taken back with one press', async () => {
  const { page } = await travel('/', { asDm: true })
  const rope = page.getByRole('listitem').filter({ hasText: 'Hempen rope' })
  await rope.getByRole('button', { name: 'Buy' }).click()
  await page.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('The coins and the shop stock are back.').waitFor()
  await rope.getByText('6 left').waitFor()
  expect(await page.getByLabel('Who pays').locator('option:checked').textContent()).toBe('Party fund: 47 gp, 1 sp')
})

test('two windows that buy at once both get theirs, and a double press buys once', async () => {
  const { page, openWindow } = await travel('/', { asDm: true, viewport: phone })
  const second = await openWindow()
  const buy = (on: typeof page) =>
    on.getByRole('listitem').filter({ hasText: 'Iron pot' }).getByRole('button', { name: 'Buy' })
  const pressTwice = (button: HTMLElement | SVGElement) => {
    for (let press = 0; press < 2; press += 1) button.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  }
  await Promise.all([buy(page).evaluate(pressTwice), buy(second).click()])
  for (const window of [page, second])
    await window.getByRole('listitem').filter({ hasText: 'Iron pot' }).getByText('1 left').waitFor()
})
