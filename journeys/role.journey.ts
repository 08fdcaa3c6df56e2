import { test } from 'vitest'
import { travel } from './travel.ts'

const password = 'Speak, friend, and enter'

test('a device that the DM hands to a player stays the player’s until the password is said', async () => {
  const { page } = await travel('/settings', { asDm: true })
  const dialog = page.getByRole('dialog')
  const dm = page.getByRole('button', { name: 'DM, dungeon master. Change role.' })
  const player = page.getByRole('button', { name: 'Player. Change role.' })

  await dm.click()
  await dialog.getByText('Set a password in Settings before changing roles.').waitFor()
  await dialog.getByRole('link', { name: 'Set a password' }).click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Confirm password').fill(password)
  await page.getByRole('button', { name: 'Save password' }).click()
  await page.getByText('Password saved with this campaign.').waitFor()

  await dm.click()
  await dialog.getByRole('checkbox', { name: 'Hemi' }).check()
  await dialog.getByRole('button', { name: 'Switch to player' }).click()
  await player.waitFor()
  await page.reload()
  await player.click()
  await dialog.getByLabel('Password').fill('friend')
  await dialog.getByRole('button', { name: 'Switch to dungeon master' }).click()
  await dialog.getByText('That password does not match this save.').waitFor()
  await dialog.getByLabel('Password').fill(password)
  await dialog.getByRole('button', { name: 'Switch to dungeon master' }).click()
  await dm.waitFor()
})
