import { test } from 'vitest'
import { goToShop, travel } from './travel.ts'

test('a part of a page that the connection lost comes with it, and other screens go on meanwhile', async () => {
  const { page } = await travel('/', { asDm: true, expectedFault: /ERR_INTERNET_DISCONNECTED|dynamically|preload/ })
  await goToShop(page)
  const part = page.getByRole('button', { name: /^Add a service provider/ })
  await part.waitFor()
  await page.context().setOffline(true)
  await part.click()
  const lost = page.getByText('It comes by itself as soon as the server can be reached.')
  await lost.waitFor()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await page.getByRole('heading', { name: 'Market', exact: true }).waitFor()
  await page.goForward()
  await part.click()
  await lost.waitFor()
  await page.context().setOffline(false)
  await part.click()
  await page.getByText('Give this shop a location first').waitFor()
})
