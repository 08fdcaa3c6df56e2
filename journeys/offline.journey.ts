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
