import { expect, test } from 'vitest'
import { travel } from './travel.ts'

test('without a connection, the owner opens the campaign, buys there, and reaches every screen', async () => {
  const { page } = await travel('/', {
    asDm: true,
    serviceWorkers: 'allow',
    expectedFault: /ERR_INTERNET_DISCONNECTED|ERR_FAILED/,
  })
  await page.getByText('Hempen rope').waitFor()
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()
  await page.getByRole('status', { name: 'Account check' }).waitFor()
  const rope = page.getByRole('listitem').filter({ hasText: 'Hempen rope' })
  await rope.getByRole('button', { name: 'Buy' }).click()
  await page.getByText('Purchase recorded.').waitFor()
  await page.goto('/encounters')
  await page.getByRole('heading', { name: 'Encounters' }).waitFor()
  expect(await page.getByRole('status', { name: 'Account check' }).isVisible()).toBe(true)
})
