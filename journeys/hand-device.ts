/*
 * Changes who holds the device, by way of the role dialog. `handToPlayer` sets the password if
 * there is none yet, and `takeBack` enters the same one, so it relies on an earlier handover. Both
 * return once the button names the new role.
 */
import type { Page } from 'playwright-core'

const password = 'Speak, friend, and enter'

/** Hands the device to those who play these characters, or anybody who does, as the DM does from any screen. */
export async function handToPlayer(page: Page, ...characters: string[]) {
  const dialog = page.getByRole('dialog')
  const change = page.getByRole('button', { name: 'DM, dungeon master. Change role.' })
  await change.click()
  const choice = dialog.getByRole('checkbox')
  const setPassword = dialog.getByRole('link', { name: 'Set a password' })
  // `isVisible` below answers at once without waiting, so the dialog must first show either its
  // checkboxes or the link.
  await choice.or(setPassword).first().waitFor()
  if (await setPassword.isVisible()) {
    await setPassword.click()
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByLabel('Confirm password').fill(password)
    await page.getByRole('button', { name: 'Save password' }).click()
    await page.getByRole('button', { name: 'Change device role' }).click()
    await choice.first().waitFor()
  }
  for (const box of await choice.all()) {
    const name = await box.evaluate((element) => element.closest('label')?.textContent ?? '')
    // Boxes are also cleared, so an earlier choice doesn't linger. A name has to equal the label's
    // whole text; with no names, all are ticked.
    await box.setChecked(characters.length === 0 || characters.includes(name))
  }
  await dialog.getByRole('button', { name: 'Switch to player' }).click()
  await page.getByRole('button', { name: 'Player. Change role.' }).waitFor()
}

/** Takes the device back from players. */
export async function takeBack(page: Page) {
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'Player. Change role.' }).click()
  await dialog.getByLabel('Password').fill(password)
  await dialog.getByRole('button', { name: 'Switch to dungeon master' }).click()
  await page.getByRole('button', { name: 'DM, dungeon master. Change role.' }).waitFor()
}
