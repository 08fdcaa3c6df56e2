import { expect, test } from 'vitest'
import { createDmAccount } from './dm-account.ts'
import { stage } from './stage.ts'
import { phone, travel } from './travel.ts'

test('the DM goes everywhere by keyboard alone', async () => {
  const { page } = await travel('/', { asDm: true })
  const search = page.getByRole('combobox', { name: 'Search screens, records and actions' })
  const { keyboard } = page
  await page.getByRole('heading', { name: 'Desk' }).waitFor()

  // What is typed while the palette still loads isn't lost.
  await keyboard.press('/')
  await keyboard.type('mule')
  await page.getByRole('option', { name: 'Pack mule Item · Party fund', selected: true }).waitFor()
  await keyboard.press('Enter')
  await page.locator('.is-revealed:focus').getByText('Pack mule').waitFor()

  // In a field, letters are letters; the palette opens all the same, and gives the focus back.
  const field = page.getByRole('searchbox', { name: 'Find inventory item' })
  await field.focus()
  await keyboard.type('gd?/')
  await expect.poll(() => field.inputValue()).toBe('gd?/')
  await keyboard.press('Control+k')
  await search.waitFor()
  await keyboard.press('Control+k')
  await search.waitFor({ state: 'detached' })
  await expect.poll(() => field.evaluate((input) => input === document.activeElement)).toBe(true)

  // The same action twice. The way up from the first entry leads to the last one.
  for (let time = 0; time < 2; time += 1) {
    await keyboard.press('Control+k')
    await keyboard.type('coins')
    await keyboard.press('ArrowUp')
    await keyboard.press('Enter')
    await page.getByRole('dialog', { name: 'Record a payment' }).waitFor()
    await keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }

  // What lies over every screen opens where the DM is.
  await keyboard.press('Control+k')
  await keyboard.type('start session')
  await keyboard.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Start session' }).waitFor()
  await keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await page.getByRole('heading', { name: 'Inventory' }).click()
  await keyboard.press('?')
  await page.getByRole('listitem').filter({ hasText: 'Go to Desk' }).waitFor()
  await keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await keyboard.press('Control+k')
  await keyboard.type('longsword price')
  await page.getByRole('link', { name: 'Look up “longsword” in the open rules' }).press('Enter')
  await search.waitFor({ state: 'detached' })
  await expect.poll(() => page.getByRole('textbox', { name: 'Search by name' }).inputValue()).toBe('longsword')
  await page.getByRole('heading', { name: 'Open5e reference' }).click()
  await keyboard.type('gd')
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  // The Tab key goes on from the new screen, not from the top of the window.
  await page.locator('main:focus').waitFor()
})

test('the pins that the DM chooses on a phone stand on every device', async () => {
  // Pins show wherever the account is signed in, so they need one that no other journey uses.
  const account = await createDmAccount(stage().site, 'pins@example.org')
  const { page, openWindow } = await travel('/', { asDm: true, account, viewport: phone, hasTouch: true })
  await page.getByRole('button', { name: 'Search (Ctrl+K)' }).tap()
  await page.getByRole('option', { name: /^Customize shortcuts/ }).tap()
  await page.getByRole('combobox', { name: 'Button 1', exact: true }).selectOption('Party sheets')
  await page.getByRole('button', { name: 'Save shortcuts' }).tap()
  await page.getByText('Account shortcuts saved').waitFor()
  // What an address asked for once isn't asked for again.
  await page.reload()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  expect(page.url()).not.toContain('customize')
  const another = await openWindow('/')
  await another.getByRole('region', { name: 'Pinned' }).getByRole('link', { name: 'Party sheets' }).tap()
  await another.getByRole('heading', { name: 'Party', exact: true }).waitFor()
})
