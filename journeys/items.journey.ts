/*
 * Takes one item, the pack mule, through its life in the DM's inventory: it is given to Kaito,
 * gets limited uses, is hidden behind another name and is finally identified. Each step works on
 * what the previous one left, and the preview as Kaito depends on the gift at the start.
 */
import { expect, test } from 'vitest'
import { travel } from './travel.ts'

test('an item gets charges and a secret, and players learn its truth when the DM says so', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true })
  const dialog = page.getByRole('dialog')
  // The name must match exactly, because a short one such as 'Use' would otherwise also fit any
  // longer entry that contains it.
  const choose = async (item: string, action: string) => {
    await page.getByRole('button', { name: `Actions for ${item}` }).click()
    await page.getByRole('menuitem', { name: action, exact: true }).click()
  }

  await choose('Pack mule', 'Give')
  await dialog.getByLabel('Give to').selectOption('Kaito')
  await dialog.getByRole('button', { name: 'Give', exact: true }).click()
  await page.getByText('Transfer recorded').waitFor()
  // The dialog stays open after the transfer and would cover the item's menu in the next step.
  await dialog.getByRole('button', { name: 'Close' }).click()

  await choose('Pack mule', 'Edit')
  await dialog.getByRole('switch', { name: 'Track uses' }).click()
  await dialog.getByLabel('Maximum uses').fill('5')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await choose('Pack mule', 'Use')
  // A maximum of 5 starts out full, so one use leaves 4/5, and recharging returns it to 5/5.
  await page.getByText('4/5 uses').waitFor()
  await choose('Pack mule', 'Recharge')
  await dialog.getByRole('button', { name: 'Recharge' }).click()
  await page.getByText('5/5 uses').waitFor()

  await choose('Pack mule', 'Mark unidentified')
  await dialog.getByLabel('Name players see').fill('A tired donkey')
  await dialog.getByRole('button', { name: 'Mark unidentified' }).click()
  await page.getByText('players see “A tired donkey”').waitFor()
  // A message may lie over what stands beside the title.
  await page.getByRole('button', { name: 'Preview as player' }).press('Enter')
  await dialog.getByRole('button', { name: 'Kaito' }).click()
  await page.getByRole('heading', { name: 'Inventory & purse' }).waitFor()
  await page.getByText('A tired donkey').waitFor()
  // The false name has been found by now, so a count of zero means that the true name is hidden,
  // not that the list is still loading.
  await expect.poll(() => page.getByRole('main').getByText('Pack mule').count()).toBe(0)
  await page.getByRole('button', { name: 'Stop preview' }).click()

  await choose('Pack mule', 'What players see / Identify')
  await dialog.getByRole('button', { name: 'Identify' }).click()
  // An alertdialog has a role of its own that the dialog locator doesn't match, so the second
  // 'Identify' must be looked for separately.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Identify' }).click()
  await page.getByText('Everyone who can see it now sees the true item.').waitFor()
})
