import { test } from 'vitest'
import { goToShop, travel } from './travel.ts'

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
