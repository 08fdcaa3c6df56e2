/*
 * Checks that half-written text outlives the page it was typed in. A form is filled, its page is
 * ended the way a phone does it, and a new window has to show the same words again. The first test
 * goes through many forms in this manner, the second does it for a player who must first return to
 * the room. The third keeps the page open and passes the device to a player and back, where the
 * text must vanish and return. Texts are compared by polling, as they may be put back some time
 * after the form appears.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { campaign, purse, shop } from '#model/testing/campaign.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { skipOpening } from './dm-account.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { hostCampaign, readLink, sitDown } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, openInNewTab, travel } from './travel.ts'

/** Phones end a page without a question while another app is in sight, with whatever was being written. */
async function endPage(page: Page): Promise<void> {
  // The browser's own `hidden` is a getter on the prototype, so a property on the document itself
  // hides it. It must be set before the event, as listeners read it to learn whether the page went
  // out of sight. It can't be defined a second time, which does no harm here because the page is
  // closed next.
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  // Closes without running beforeunload handlers, so a page that saves only there would lose the
  // text.
  await page.close({ runBeforeUnload: false })
}

/**
 * A string matches any part of the name, whatever its case, so several elements may fit and the
 * first is taken. Tapping needs a browser context with touch.
 */
const press = (page: Page, role: 'button' | 'tab' | 'link', name: string | RegExp) =>
  page.getByRole(role, { name }).first().tap()

/** Where each is written, and how to get there from its screen. */
const forms: readonly { path: string; label: string | RegExp; open?: (page: Page) => Promise<void> }[] = [
  {
    path: '/characters',
    label: 'Character notes',
    // The sheet is two steps deep, and a new window starts outside it again. These steps are
    // therefore taken twice: before writing and after coming back.
    open: async (page) => {
      await page.getByText('Ana').first().tap()
      await press(page, 'button', 'Edit sheet')
      await press(page, 'tab', 'Character details')
    },
  },
  { path: '/features/quests', label: 'What the players read', open: (page) => press(page, 'button', 'New quest') },
  { path: '/features/journal', label: 'Journal entry text' },
  {
    path: '/shop/shop',
    label: 'Shopkeeper',
    open: async (page) => {
      await press(page, 'button', 'Edit')
      await press(page, 'tab', 'Shop details')
      await press(page, 'button', /^Name, keeper/)
    },
  },
  { path: '/market', label: 'Listing note, optional', open: (page) => press(page, 'tab', /^Holdings/) },
  {
    path: '/market',
    label: 'List note',
    open: async (page) => {
      await press(page, 'button', /^Shop lists/)
      await press(page, 'button', 'New shop list')
    },
  },
  { path: '/features/bank#request-payment', label: 'Payment description' },
  { path: '/shop/shop', label: 'New item', open: (page) => press(page, 'button', 'Edit') },
  { path: '/catalog?pane=names', label: /^Name$/ },
  { path: '/party', label: 'What the award is for', open: (page) => press(page, 'button', /^Award XP/) },
]

/** They belong to whoever is signed in. */
const accountForms = [
  { path: '/account#account-profile', label: 'Introduction' },
  { path: '/account#account-community', label: 'Looking-for-group note' },
]
/**
 * The same words go into form after form, so each check has to ask for its field by label.
 */
const text = 'Hidden below the third plank'

test('what was being written when a phone ended the page stands there again', async () => {
  const sheet = { ...blankCharacterSheet(), name: 'Ana', classes: 'Bard 2', maxHp: 12, hp: 12 }
  const table = campaign({ purses: [purse({ sheet })], shops: [shop()] })
  const { page: first, openWindow } = await travel(forms[0]?.path, { asDm: true, ...onPhone, campaign: table })
  // Ending a page closes it for good, so this variable moves on to the new window in every round.
  let page = first
  for (const { path, label, open } of forms) {
    await goTo(page, path)
    // Forms that stand on their screen from the start have no steps to take.
    await open?.(page)
    await page.getByLabel(label).fill(text)
    await endPage(page)
    // The next form is opened from here: what was only brought back is left without a question.
    page = await openWindow(path)
    // The address alone doesn't bring back an opened dialog or tab, so the way to the field is
    // gone through again before looking for the text.
    await open?.(page)
    // Another form of the screen may have one, too.
    await page.getByText('You wrote this earlier').first().waitFor()
    await expect.poll(() => page.getByLabel(label).inputValue()).toBe(text)
  }
  // These two lie on the same account page. The second round may still show the text of the first,
  // so only the field of the round is checked, and no notice is waited for.
  for (const { path, label } of accountForms) {
    await page.goto(path)
    await page.getByLabel(label).fill(text)
    await endPage(page)
    page = await openWindow(path)
    // Both stand on one page.
    await expect.poll(() => page.getByLabel(label).inputValue()).toBe(text)
  }
})

test('a player in a room goes back to the table, and to what they were asking for', async () => {
  const site = stage().site
  // The time in the address gives the DM a different account from run to run.
  const dm = await hostCampaign(site, `unsaved-${Date.now()}@example.org`)
  const { page, openWindow } = await travel(await readLink(dm), { before: skipOpening, ...onPhone })
  await sitDown(page, 'Kaito')
  // A link that opens in a new tab leads to the same table, beside this one.
  const market = await openInNewTab(page.getByRole('link', { name: 'Market' }).first())
  // The new tab has to show the campaign's market without joining again. It is closed before the
  // text is written, so only one tab is left to be ended.
  await market.getByText('Party location: All campaign shops').waitFor()
  await market.close()
  await goTo(page, '/features/bank')
  await page.getByLabel('Payment description').fill(text)
  await endPage(page)

  // Opened by its plain address, not by the invitation, so the player isn't at the table yet and
  // has to go back to it before the text is looked for.
  const next = await openWindow('/features/bank')
  await press(next, 'link', 'Go back to the table as Kaito')
  await next.getByText("You're playing Kaito").waitFor()
  await next.getByText('You wrote this earlier').waitFor()
  await expect.poll(() => next.getByLabel('Payment description').inputValue()).toBe(text)
  // Only the description was written before; the request gets its amount now.
  await next.getByLabel('Payment amount in copper').fill('30')
  await press(next, 'button', 'Submit request')
  await next.getByRole('listitem').filter({ hasText: text }).waitFor()
  // What was sent doesn't come back.
  await goTo(next, '/')
  // Going away and coming back builds the form anew. An empty field then shows that sending the
  // request also dropped the kept text, not just what stood in the field.
  await goTo(next, '/features/bank')
  await expect.poll(() => next.getByLabel('Payment description').inputValue()).toBe('')
})

// Here the page is never closed: the same field has to be empty in the player's hands and full
// again in the DM's.
test('the device changes hands in the middle of a text, which waits for its writer alone', async () => {
  const { page } = await travel('/', { asDm: true, ...onPhone, campaign: campaign() })
  await handToPlayer(page)
  await takeBack(page)
  await goTo(page, '/features/journal')
  // A locator, not the constant of the same name above. It finds the field anew at each use, so it
  // still works if the screen is rebuilt when the device changes hands.
  const text = page.getByLabel('Journal entry text')
  await text.fill('Hidden below the third plank')
  await handToPlayer(page)
  // The player must not read what the DM was writing.
  await expect.poll(() => text.inputValue()).toBe('')
  await takeBack(page)
  await page.getByText('You wrote this earlier').waitFor()
  await expect.poll(() => text.inputValue()).toBe('Hidden below the third plank')
})
