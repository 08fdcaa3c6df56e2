import { expect, test } from 'vitest'
import { onPhone, travel, wide } from './travel.ts'

test('the campaigns of a device are made, opened and deleted, each with its own records', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true, ...onPhone })
  const dialog = page.getByRole('dialog', { name: 'Campaigns' })
  const hemi = page.getByRole('link', { name: 'Hemi' })
  const current = (name: string) => page.getByRole('button', { name: `Select campaign: ${name}` })
  await hemi.waitFor()

  await current('Party overview').click()
  await dialog.getByLabel('Campaign name').fill('Frostbite')
  await dialog.getByRole('button', { name: 'New campaign' }).click()
  await dialog.getByText('Current campaign · Frostbite').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await hemi.waitFor({ state: 'detached' })
  await page.reload()
  await current('Frostbite').click()

  await page.setViewportSize(wide)
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Export current campaign' }).click()
  expect((await download).suggestedFilename()).toMatch(/^coinreckon-\d{4}-\d\d-\d\d\.json$/)
  await dialog.getByRole('button', { name: 'Danger zone' }).click()
  await dialog.getByRole('button', { name: 'Delete current campaign' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete campaign' }).click()
  await page.getByText('“Frostbite” was deleted. “Party overview” is open now.').waitFor()
  await dialog.waitFor({ state: 'detached' })
  await hemi.waitFor()
  const databases = await page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name))
  expect(databases.filter((name) => name?.startsWith('velto'))).toEqual(['velto'])
})
