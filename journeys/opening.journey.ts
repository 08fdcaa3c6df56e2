/*
 * Goes through the ways into the application: from the website, straight to the account, and with
 * a browser that lacks what is needed. The opening asks for a press in each new window, and a
 * cookie set after it makes the plain address lead to the application instead of the website.
 */
import { expect, test } from 'vitest'
import { stage } from './stage.ts'
import { blank, openInNewTab, travel } from './travel.ts'

test('the plain address shows a first visitor the website; the application behind it asks for one tap, and only one', async () => {
  const { page, openWindow } = await travel(blank)
  await page.goto('/')
  await page.getByRole('heading', { name: 'Split the loot. Run the whole campaign.' }).waitFor()
  expect(new URL(page.url()).pathname).toBe('/welcome')
  // Reading the website alone leaves no cookie; the one below comes after the opening is passed.
  await expect.poll(() => page.context().cookies()).toEqual([])

  const tab = await openInNewTab(page.getByRole('banner').getByRole('link', { name: 'Open the app' }))
  await tab.getByRole('button', { name: 'Coinreckoner. Click to continue' }).waitFor()
  await tab.close()

  await page.getByRole('main').getByRole('link', { name: 'Open the app' }).first().click()
  const opening = page.getByRole('button', { name: 'Coinreckoner. Click to continue' })
  await opening.press('Enter')
  await page.getByRole('heading', { name: 'Welcome to Coinreckoner' }).waitFor()
  await expect.poll(() => page.context().cookies()).toMatchObject([{ name: 'coinreckon-app', value: '1' }])
  // Whoever goes by keyboard or by ear goes on where the press has led.
  await page.locator('main[aria-label="Welcome to Coinreckoner"]:focus').waitFor()
  await page.getByRole('link', { name: 'Create an account or sign in' }).press('Enter')
  await page.locator('main[aria-label=Account]:focus').waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Welcome to Coinreckoner' }).waitFor()
  // The cookie is shared between windows, so "/" no longer shows the website here. The passed
  // opening isn't shared, so this window asks for its own press.
  const second = await openWindow('/')
  await second.getByRole('button', { name: 'Coinreckoner. Click to continue' }).waitFor()
})

test('a visit that begins at the account has passed the opening', async () => {
  const { page } = await travel('/account', { account: stage().dm })
  await page.getByRole('link', { name: 'Continue on this device' }).click()
  await page.getByRole('heading', { name: 'Desk' }).waitFor()
  // Session storage belongs to one window. The mark is there although no opening was pressed.
  await expect.poll(() => page.evaluate(() => sessionStorage.getItem('velto.dawn.v1'))).toBe('1')
})

test('a browser that is too old says so, and what helps', async () => {
  const { page } = await travel('/welcome', {
    // Taking away `URL.canParse` makes a current browser look like an old one.
    before: () => Reflect.deleteProperty(URL, 'canParse'),
    expectedFault: /createRoot|Minified React error #299/,
  })
  await page.getByText('This browser is too old for Coinreckoner').waitFor()
  // Late scripts get their chance to draw something over the notice before the text is compared.
  await page.waitForLoadState('networkidle')
  // Anchored at both ends: the notice is one sentence, and nothing else is on the page.
  await expect
    .poll(() => page.locator('body').innerText())
    .toMatch(/^This browser is too old for Coinreckoner: [^.]+\.$/)
})
