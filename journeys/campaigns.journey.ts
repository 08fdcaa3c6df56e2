/*
 * Checks that campaigns kept on one device stay apart. The first test makes one, gives it an
 * encounter, exports it and deletes it, then looks for the old party and for databases left
 * behind. The second uses several windows of one browser, where a campaign made or removed in one
 * has to be noticed in another.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { goTo, goToShop, onPhone, travel, wide } from './travel.ts'

test('the campaigns of a device are made, opened and deleted, each with its own records', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true, ...onPhone })
  const dialog = page.getByRole('dialog', { name: 'Campaigns' })
  // The new campaign doesn't have this character, so the link tells whose records are shown.
  const hemi = page.getByRole('link', { name: 'Hemi' })
  // The button carries the name of the open campaign, so finding it also proves which one is open.
  const current = (name: string) => page.getByRole('button', { name: `Select campaign: ${name}` })
  await hemi.waitFor()

  await current('Party overview').click()
  await dialog.getByLabel('Campaign name').fill('Frostbite')
  await dialog.getByRole('button', { name: 'New campaign' }).click()
  await dialog.getByText('Current campaign · Frostbite').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await hemi.waitFor({ state: 'detached' })
  await page.getByRole('link', { name: 'Encounters' }).click()
  await page.getByRole('button', { name: 'New encounter' }).click()
  await page.waitForURL('**/encounters?encounter=*')
  await page.reload()
  await current('Frostbite').click()

  await page.setViewportSize(wide)
  // The waiting starts before the click, as a download that began earlier would be missed.
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Export current campaign' }).click()
  expect((await download).suggestedFilename()).toMatch(/^coinreckon-\d{4}-\d\d-\d\d\.json$/)
  await dialog.getByRole('button', { name: 'Danger zone' }).click()
  await dialog.getByRole('button', { name: 'Delete current campaign' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete campaign' }).click()
  await page.getByText('“Frostbite” was deleted. “Party overview” is open now.').waitFor()
  await dialog.waitFor({ state: 'detached' })
  // The fight went with its campaign.
  await page.getByText('No encounters yet.').waitFor()
  // The pattern has to match the whole address, so the ?encounter= of the deleted fight must be
  // gone as well.
  await page.waitForURL('**/encounters')
  await goTo(page, '/party')
  await hemi.waitFor()
  const databases = await page.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name))
  // A single database may be left under this prefix; a second would mean that something besides
  // the main one stayed on the device after the deletion.
  expect(databases.filter((name) => name?.startsWith('velto'))).toEqual(['velto'])
})

test('two windows show two campaigns, and each knows what the other does to its own', async () => {
  const { page: one, openWindow } = await travel('/party', { asDm: true })
  const dialog = (page: Page) => page.getByRole('dialog', { name: 'Campaigns' })
  const current = (page: Page, name: string) => page.getByRole('button', { name: `Select campaign: ${name}` })
  const two = await openWindow()
  await current(two, 'Party overview').click()
  await dialog(two).getByLabel('Campaign name').fill('Frost')
  await dialog(two).getByRole('button', { name: 'New campaign' }).click()
  await current(one, 'Party overview').click()
  await dialog(one).getByRole('button', { name: 'Open Frost' }).waitFor()
  await dialog(one).getByRole('button', { name: 'Close' }).click()

  // The other window was opened last, but the link stands in this one.
  const opened = one.context().waitForEvent('page')
  await one
    .getByRole('link', { name: 'Market' })
    .first()
    .click({ modifiers: ['ControlOrMeta'] })
  const tab = await opened
  await goToShop(tab)
  // The new tab takes over the campaign of the window whose link was pressed, though Frost was
  // opened later in the other one.
  await current(tab, 'Party overview').click()
  await dialog(tab).getByRole('button', { name: 'Open Frost' }).click()
  await tab.waitForURL('**/market')
  await current(tab, 'Frost').click()
  // The first window still has this campaign open, and must then offer to open a saved one
  // instead.
  await dialog(tab).getByRole('button', { name: 'Remove Party overview' }).click()
  await tab.getByRole('alertdialog').getByRole('button', { name: 'Remove campaign' }).click()

  await one.getByRole('button', { name: 'Open a saved campaign' }).click()
  await dialog(one).getByRole('button', { name: 'Open Frost' }).click()
  await current(one, 'Frost').waitFor()
  await goTo(one, '/party')
  await one.getByText('Who is at your table?').waitFor()
})
