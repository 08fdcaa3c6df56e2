/*
 * Takes the connection away once the shop is drawn, so that parts not fetched yet fail: first a
 * whole screen, then a piece of one.
 */
import { expect, test } from 'vitest'
import { goToShop, travel } from './travel.ts'

test('what the connection lost comes with it, and all else goes on meanwhile', async () => {
  const { page } = await travel('/', { asDm: true, expectedFault: /ERR_INTERNET_DISCONNECTED|dynamically|preload/ })
  await goToShop(page)
  const part = page.getByRole('button', { name: /^Add a service provider/ })
  await part.waitFor()
  await page.context().setOffline(true)
  await page.getByRole('navigation', { name: 'Sections' }).getByRole('link', { name: 'Maps' }).click()
  await page.getByText('A part of this page couldn’t be loaded.').waitFor()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('button', { name: 'Back', exact: true }).click()

  // A part takes nothing else along, not even what is typed beside it.
  const search = page.getByRole('searchbox', { name: 'Search shop inventory' })
  await search.fill('rop')
  await part.click()
  await page.getByText('This part can’t be loaded now.').waitFor()
  // Nobody presses again: the part that failed loads by itself once the connection is back, and
  // the search beside it still says "rop".
  await page.context().setOffline(false)
  await page.getByText('Give this shop a location first').waitFor()
  await expect.poll(() => search.inputValue()).toBe('rop')
})
