import { expect, test } from 'vitest'
import { travel } from './travel.ts'

test('the first page opens under its title', async () => {
  const { page } = await travel('/')
  await page.getByRole('heading', { level: 1 }).waitFor()
  expect(await page.title()).toBe('Coinreckoner')
})

test('an unknown address says so, to people and to search engines', async () => {
  const { page } = await travel('/nowhere/at/all', { expectedFault: /404/ })
  await page.getByRole('heading', { name: 'Page not found' }).waitFor()
  expect(await page.title()).toBe('Page not found · Coinreckoner')
  expect(await page.locator('meta[name=robots]').getAttribute('content')).toBe('noindex')
})
