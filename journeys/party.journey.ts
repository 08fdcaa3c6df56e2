/*
 * Plays the party screen twice: first its money on a phone, where coins are split, a mule is given
 * away and a payment is undone, then its addresses, the preview as a player and the sheet beside
 * the list. Both journeys build on amounts and names already in the campaign, and later steps
 * count on the earlier ones, so the totals hold only in this order. Beside the usual waits for
 * text, two helpers measure in the browser whether an element is within the window and whether
 * something lies over it.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { atEachWidth, goTo, phone, travel, wide } from './travel.ts'

/** Whether somebody sees it as the window stands, without scrolling. */
const isInSight = (element: Locator) =>
  element.evaluate((node) => {
    // The edges are measured from the top of the window and not of the page, so scrolling changes
    // them. An element that is cut off above or below doesn't count; its left and right edges
    // aren't looked at.
    const { top, bottom } = node.getBoundingClientRect()
    return top >= 0 && bottom <= window.innerHeight
  })

/** Whether nothing lies over its middle, such as a message. */
const isUncovered = (element: Locator) =>
  element.evaluate((node) => {
    // The topmost element at the middle may be an icon or text inside the button, so being
    // contained is enough. Outside the window there is no such element, and the answer is false.
    const { x, y, width, height } = node.getBoundingClientRect()
    return node.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })

test('the party’s money is split, given, paid and taken back', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true, viewport: phone })
  // The wallet is the list item that holds a link with this name, so an amount found in it belongs
  // to that purse and not to a neighbour.
  const wallet = (name: string) => page.getByRole('listitem').filter({ has: page.getByRole('link', { name }) })
  const dialog = page.getByRole('dialog')

  // The next step is in reach before any scrolling.
  const bar = page.getByRole('group', { name: 'Money and goods' })
  await bar.waitFor()
  await expect.poll(() => isInSight(bar)).toBe(true)
  await page.getByRole('button', { name: 'Split coins from Party fund' }).click()
  await expect.poll(() => dialog.getByLabel('Amount to split').inputValue()).toBe('47 gp, 1 sp')
  // That is 2,003 cp. Five shares of 4 gp, or 400 cp, take 2,000 of them, and the 3 cp that can't
  // be shared out evenly stay behind.
  await dialog.getByLabel('Amount to split').fill('20 gp 3 cp')
  await dialog.getByText('The 3 cp left over stays in Party fund (party fund).').waitFor()
  await dialog.getByRole('button', { name: 'Review split' }).click()
  await dialog.getByText('each get 4 gp.').waitFor()
  await dialog.getByRole('button', { name: 'Split coins' }).click()
  await page.getByText('Coins split.').waitFor()
  await wallet('Hemi').getByText('4 gp').waitFor()

  await page.getByRole('button', { name: 'Actions for Pack mule' }).click()
  await page.getByRole('menuitem', { name: 'Give' }).click()
  await dialog.getByLabel('Give to').selectOption('Hrogvir')
  await dialog.getByRole('button', { name: 'Give', exact: true }).click()
  await page.getByText('Transfer recorded').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await page.getByText('Hrogvir · stable').waitFor()

  await page.getByRole('button', { name: 'Payment' }).click()
  await dialog.getByLabel('Funds for the payment').selectOption('Party fund')
  await dialog.getByLabel('Payment amount').fill('2 gp')
  await dialog.getByLabel('Payment note').fill('The innkeeper')
  await dialog.getByRole('button', { name: 'Pay funds' }).click()
  await page.getByText('Party fund paid 2 gp.').waitFor()
  // The message about the payment has just appeared and the dialog is still open, so this is the
  // moment when one could cover the other.
  await atEachWidth(page, () => expect.poll(() => isUncovered(dialog.getByRole('heading'))).toBe(true))
  await dialog.getByRole('button', { name: 'Close' }).click()
  await dialog.waitFor({ state: 'detached' })
  // With the dialog gone, the buttons beneath it have to be free of the message too, or the next
  // step would be out of reach.
  await atEachWidth(page, async () => {
    for (const name of [/Session controls/, 'Payment'])
      await expect.poll(() => isUncovered(page.getByRole('button', { name }))).toBe(true)
  })
  await page.setViewportSize(wide)
  // The fund held 107 gp after the split; the payment of 2 gp leaves 105 gp, and voiding it brings
  // back 107 gp.
  await wallet('Party fund').getByText('105 gp').waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('That line was voided.').waitFor()
  await wallet('Party fund').getByText('107 gp').waitFor()
})

test('an address opens what it names, a sheet beside the list, and the party as a player sees it', async () => {
  const { page } = await travel('/party?action=pay', { asDm: true })
  const dialog = page.getByRole('dialog', { name: 'Record a payment' })
  await dialog.getByLabel('Funds for the payment').selectOption('Party fund')
  await dialog.getByLabel('Payment amount').fill('1 gp')
  await dialog.getByLabel('Payment note').fill('Toll')
  // The Enter key alone must not decide the direction of the money: the dialog asks, and nothing
  // is booked until one of the two buttons is pressed.
  await page.keyboard.press('Enter')
  await dialog.getByText('Did the money come in or go out?').waitFor()
  await dialog.getByRole('button', { name: 'Receive funds' }).click()
  // The sentence may stand in more than one place, and a locator with several matches would fail
  // without `first`.
  await page.getByText('Party fund received 1 gp.').first().waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('That line was voided.').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('link', { name: 'Hemi' }).click()
  const name = page.getByLabel('Funds name')
  await name.waitFor()
  await expect.poll(() => name.inputValue()).toBe('Hemi')
  await expect.poll(() => dialog.count()).toBe(0)
  // The open sheet has to survive a reload, which shows that the address names it.
  await page.reload()
  await name.waitFor()

  // A player’s eyes see the player’s own, and can’t touch it.
  await goTo(page, '/party')
  await page.getByRole('button', { name: 'Preview as player' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Kaito' }).click()
  await page.getByText('Previewing as Kaito').waitFor()
  await page.getByRole('heading', { name: 'Inventory & purse' }).waitFor()
  // The heading above shows that the player's view has come; only after that does a missing party
  // fund say something.
  await expect.poll(() => page.getByText('Party fund', { exact: true }).count()).toBe(0)
  await page.getByRole('button', { name: 'Give' }).click()
  await page.getByRole('dialog').getByLabel('Give to').selectOption('Hemi')
  await page.getByRole('dialog').getByLabel('Coins to give').fill('1 cp')
  // The form can be opened and filled in during the preview. It is the last press that is turned
  // down, with a message that says why.
  await page.getByRole('dialog').getByRole('button', { name: 'Give', exact: true }).click()
  await page.getByText('Stop preview to make changes.').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Stop preview' }).click()
  await page.getByRole('heading', { name: 'Party', exact: true }).waitFor()

  // The sheet scrolls by itself beside a list that stays in sight.
  await goTo(page, '/party?section=funds')
  // The sheet of Hemi has the same field, so it must be gone before a new character is added.
  // Otherwise the name below could be typed into the old sheet.
  await name.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Add character' }).click()
  await name.fill('Wenna')
  await expect.poll(() => isInSight(name)).toBe(true)
  await expect.poll(() => isInSight(page.getByText('Pack mule'))).toBe(true)
  await page.getByLabel('Gold').fill('12')
  await page.keyboard.press('Enter')
  await page.getByText('Coin updated.').waitFor()

  await page.getByRole('link', { name: 'Hemi' }).click()
  // Gold is looked for in the parent of Hemi's change form, so a field with the same label
  // elsewhere on the screen isn't taken for it.
  await expect
    .poll(() => isInSight(page.getByRole('form', { name: 'Make change for Hemi' }).locator('..').getByLabel('Gold')))
    .toBe(true)
  await expect.poll(() => isInSight(page.getByText('Pack mule'))).toBe(true)
})
