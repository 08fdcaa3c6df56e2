import { expect, test } from 'vitest'
import { goToShop, ropeIn, travel } from './travel.ts'

test('without a connection, the owner opens the campaign, buys there, and reaches every screen', async () => {
  const { page } = await travel('/', {
    asDm: true,
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  await goToShop(page)
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()
  await page.getByRole('status', { name: 'Account check' }).waitFor()
  await ropeIn(page).getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').waitFor()
  await page.goto('/encounters')
  await page.getByRole('heading', { name: 'Encounters' }).waitFor()
  expect(await page.getByRole('status', { name: 'Account check' }).isVisible()).toBe(true)
})

test('a part of a page that the connection lost comes when it is tried again', async () => {
  const { page } = await travel('/', { asDm: true, expectedFault: /ERR_INTERNET_DISCONNECTED|dynamically|preload/ })
  await goToShop(page)
  const part = page.getByRole('button', { name: /^Add a service provider/ })
  await part.waitFor()
  await page.context().setOffline(true)
  await part.click()
  await page.getByText('A part of this page couldn’t be loaded.').waitFor()
  await page.context().setOffline(false)
  await page.getByRole('button', { name: 'Try again' }).click()
  await part.click()
  await page.getByText('Give this shop a location first').waitFor()
})
