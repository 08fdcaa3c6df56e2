/*
 * Follows a member profile from the player who fills it in to the DM who searches for it, opens it
 * and reports it. What is typed in the first half is what the filters look for in the second, so
 * name, game and time zone must agree between them. In between, the test ends the player's session
 * from outside, and the later search also shows that the entries outlasted it.
 */
import { expect, test } from 'vitest'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { stage } from './stage.ts'
import { phone, travel } from './travel.ts'

/** As many bytes as the photo of a phone. */
const photo = Buffer.alloc(4_000_000)
// Only the start of the buffer is overwritten and the rest stays zero, so the file has a picture
// in front and the weight of a photo behind it.
photo.write(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

test('a player lists a profile, and a DM finds it by game and time zone', async () => {
  const account = await createDmAccount(stage().site, 'noor@example.org')
  // The 401 is expected because the test signs this account out while the page is still open.
  const { page: player } = await travel('/account#account-community', {
    account,
    viewport: phone,
    hasTouch: true,
    expectedFault: /401/,
  })
  await player.getByLabel('Display name').fill('Noor')
  await player
    .locator('#account-profile input[type=file]')
    .setInputFiles({ name: 'noor.png', mimeType: 'image/png', buffer: photo })
  await player.getByAltText('Your profile').waitFor()
  await player.getByRole('button', { name: 'Save member profile' }).click()

  const profile = player.locator('#account-community')
  await profile.getByLabel('Everyone, including search engines').check()
  await profile.getByLabel(/^Handle/).fill('noor')
  await profile.getByLabel('I play as').selectOption('Player')
  await profile.getByRole('combobox', { name: 'Looking for', exact: true }).selectOption('A group to join')
  await profile.getByLabel('Looking-for-group note').fill('Evenings, once a fortnight.')
  await profile.getByLabel(/^Games/).fill('Shadowdark, OSR')
  await profile.getByLabel('Time zone').selectOption('Asia/Tokyo')

  // Elsewhere, the session ends meanwhile: whoever signs in again finds all that was typed.
  await fetch(`${stage().site}/api/account/auth/sign-out`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${account.token}` },
    body: '{}',
  })
  const save = profile.getByRole('button', { name: 'Save community profile' })
  const ended = player.getByText(/^You have been signed out\./)
  // The page may learn it first by asking for something itself.
  await save.or(ended).filter({ visible: true }).click()
  await ended.waitFor()
  await expectUsable(player)
  await player.getByLabel('Password').fill('correct horse battery')
  await player.locator('form').getByRole('button', { name: 'Sign in' }).click()
  // Nothing is filled in again before this press, so the profile that gets saved holds what was
  // typed before the session ended.
  await save.click()
  await profile.getByText('Community profile saved.').waitFor()
  // The chosen tab is in sight, however one came to it.
  await player.getByRole('tab', { name: 'Campaigns' }).click()
  await player.getByRole('link', { name: 'Cloud backup versions' }).click()
  // Gives undefined while the tab isn't selected or has no box, which fails the comparison and
  // makes the poll try again. The tab must begin at least 100 pixels before the right edge.
  const chosenAt = async () => (await player.getByRole('tab', { name: 'Backups', selected: true }).boundingBox())?.x
  await expect.poll(chosenAt).toBeLessThan(phone.width - 100)

  const { page: dm } = await travel('/community', { asDm: true })
  const filters = dm.getByRole('form', { name: 'Filter profiles' })
  const found = dm.getByRole('link', { name: /Noor/ })
  await filters.getByRole('combobox', { name: 'Game' }).fill('shadow')
  // The game fits already, as “shadow” is part of “Shadowdark”, so an empty result here can only
  // come from the time zone.
  await filters.getByLabel('Time zone').selectOption('Europe/Lisbon')
  await filters.getByRole('button', { name: 'Search' }).click()
  await dm.getByText('No profiles match yet.').waitFor()
  await filters.getByLabel('Time zone').selectOption('Asia/Tokyo')
  await filters.getByRole('button', { name: 'Search' }).click()
  await found.waitFor()
  // This is 0 until the picture has loaded, and stays 0 if it can't be decoded.
  const width = () => found.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)
  await expect.poll(width).toBeGreaterThan(0)
  await expectUsable(dm)

  await found.click()
  await dm.getByRole('heading', { name: 'Noor', level: 1 }).waitFor()
  await expectUsable(dm)
  await dm.getByRole('link', { name: 'Back to the directory' }).click()
  await expect.poll(() => filters.getByRole('combobox', { name: 'Game' }).inputValue()).toBe('shadow')
  await found.click()
  await dm.getByRole('button', { name: 'Report this profile' }).click()
  // No field is chosen first, so the text arrives only if the report form takes the focus as it
  // opens.
  await dm.keyboard.type('This is only a test.')
  await dm.getByRole('button', { name: 'Send report' }).click()
  await dm.getByText('Thanks. Site staff will review this profile.').waitFor()
})
