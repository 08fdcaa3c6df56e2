/*
 * Follows prices through the market as the DM and then as a player sees them, once by mouse on a
 * phone and once by keyboard alone. Both runs share one script: the press function passed in
 * decides how links and buttons are used. The DM's events are made first, because what the player
 * is later shown, or not shown, is judged against them. The last test restocks a shop and reads a
 * downloaded price list as text.
 */
import { text } from 'node:stream/consumers'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBarriers } from './find-barriers.ts'
import { byKeyboard, byMouse, openShop, phone, ropeIn, sitDownAsPlayer, tabTo, travel, wide } from './travel.ts'

/** Adds an event as a hand on the keyboard does: from field to field, and Enter at the end. */
async function addEvent(page: Page, name: string, multiplier: string, isSecret = false) {
  const form = page.getByRole('form', { name: 'Add a market event' })
  const write = async (field: Locator, text: string) => {
    await tabTo(field)
    // The field's old text is selected first, so that typing replaces it rather than adding to it.
    await page.keyboard.press('ControlOrMeta+A')
    await page.keyboard.type(text)
  }
  const nameField = form.getByLabel('Name')
  await nameField.focus()
  await write(nameField, name)
  await write(form.getByLabel('Price multiplier'), multiplier)
  if (isSecret) {
    await tabTo(form.getByLabel('Secret'))
    await page.keyboard.press('Space')
  }
  await page.keyboard.press('Enter')
  await page.getByRole('listitem').filter({ hasText: name }).waitFor()
}

test.each([
  ['with a phone', phone, byMouse],
  ['with a keyboard alone', wide, byKeyboard],
])('%s, the DM announces a festival, which every price tells of, and keeps a secret', async (_how, viewport, press) => {
  const { page } = await travel('/market', { asDm: true, viewport })
  await press(page.getByRole('link', { name: 'Manage market events' }))
  await addEvent(page, 'Midsummer fair', '1.5')
  await addEvent(page, 'Smugglers', '2', true)
  await expect.poll(() => findBarriers(page)).toEqual([])

  await press(page.getByRole('link', { name: 'Market', exact: true }))
  await page.getByText('Smugglers · secret').waitFor()
  await press(page.getByRole('main').getByRole('link', { name: 'Hearth & Nail', exact: true }))
  // A locator is looked up anew at each use, so this one still works after the player has sat
  // down.
  const why = ropeIn(page).getByRole('button', { name: 'Why this price?' })
  await press(why)
  await ropeIn(page).getByText('Midsummer fair').waitFor()
  await ropeIn(page).getByText('Smugglers').waitFor()

  await sitDownAsPlayer(page)
  await press(why)
  await ropeIn(page).getByText('Midsummer fair').waitFor()
  // The player isn't told the name of the secret event; a neutral entry stands in the explanation
  // instead.
  await ropeIn(page).getByText('Other adjustments').waitFor()
  await press(page.getByRole('link', { name: 'Market', exact: true }).first())
  await page.getByRole('link', { name: 'Visit Hearth & Nail' }).waitFor()
  await page.getByText('Midsummer fair').waitFor()
  await expect.poll(() => page.getByText('Smugglers').count()).toBe(0)
  // To read and unfold, and nothing to change.
  // Arrow keys lead from one list to the next.
  await press(page.getByRole('tab', { name: /^Shops/ }))
  await page.keyboard.press('End')
  await page.getByText('Nothing is listed.').waitFor()
  // Of all buttons in the main part just the history's may be left, so the list must have exactly
  // one entry.
  await expect
    .poll(() => page.getByRole('main').getByRole('button').allTextContents())
    .toEqual([expect.stringMatching(/^Price-change history/)])
  await expect.poll(() => findBarriers(page)).toEqual([])
})

test('on a phone, a shop is restocked from its menu, and a player takes its price list along as a PDF', async () => {
  const { page } = await travel('/market', { asDm: true, viewport: phone })
  const menu = page.getByRole('button', { name: 'Actions for Hearth & Nail' })
  await menu.click()
  await page.getByRole('menuitem', { name: 'Restock' }).click()
  await page.getByRole('dialog').getByText('Iron pot: 3 → 8').waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('listitem').getByText('Manual restock recorded.').waitFor()
  // The focus comes back to where it was.
  await expect.poll(() => menu.evaluate((button) => button === document.activeElement)).toBe(true)

  await openShop(page)
  await sitDownAsPlayer(page)
  // The wait for the download starts before the click, because the event could otherwise be over
  // before anyone listens.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Share as PDF' }).click(),
  ])
  await page.getByText('Shop sheet downloaded.').waitFor()
  expect(download.suggestedFilename()).toBe('hearth-nail.pdf')
  const file = await text(await download.createReadStream())
  // The item's name can be read as plain text in the file, and [^]* runs across line breaks, which
  // a dot would not.
  expect(file).toMatch(/^%PDF-1\.4\n[^]*\(Iron pot\)[^]*%%EOF\n$/)
})
