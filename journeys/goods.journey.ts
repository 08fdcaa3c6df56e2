/*
 * Walks a DM through three journeys in a browser: loot is sold and experience shared, a character
 * leaves and hands some things back, and goods are given in bulk and found again. The second
 * journey brings the campaign `leaving`, while the other two name none and take what `travel`
 * gives them. Each test keeps to one page from top to bottom, so later steps rely on the screen
 * and the goods that earlier ones left. Between presses they wait for a message, a row or a
 * dialog, and at several points `expectUsable` is run through `atEachWidth`.
 */
import { expect, test } from 'vitest'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { expectUsable } from './expect-usable.ts'
import { atEachWidth, onPhone, phone, travel, wide } from './travel.ts'

/** Ana is about to leave with a ring that only she can use. */
const leaving = campaign({
  purses: [purse({ id: 'fund', name: 'Party fund', kind: 'party' }), purse(), purse({ id: 'ben', name: 'Ben' })],
  holdings: [
    holding({ id: 'ring', name: 'Ring of warmth', requiresAttunement: 'Yes', attuned: true }),
    holding({ id: 'tent', name: 'Tent' }),
    holding({ id: 'torch', name: 'Torch', quantity: 5 }),
  ],
  shops: [],
  stock: [],
})

test('the DM adds loot, sells it for everybody, and awards experience', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true, ...onPhone })
  // A locator is looked up anew at each use, so this one serves every dialog of the journey in
  // turn. An action through it needs a single match, so no two dialogs may be open at once.
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: '+ Add loot' }).click()
  await dialog.getByLabel('Holding name').fill('Torch')
  await dialog.getByLabel('Holding value').fill('1 gp')
  await dialog.getByLabel('Holding quantity').fill('3')
  await dialog.getByLabel('Holding category').fill('general')
  await dialog.getByLabel('Holding owner').selectOption('Party fund')
  await atEachWidth(page, expectUsable)
  await dialog.getByRole('button', { name: 'Add loot' }).click()
  await page.getByText('Holding added.').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()

  await page.getByRole('button', { name: 'Sell & split' }).click()
  await dialog.getByRole('checkbox', { name: 'Sell Torch' }).check()
  await dialog.getByText('each gets 3 sp').waitFor()
  await dialog.getByRole('button', { name: 'Review sale & split' }).click()
  await dialog.getByRole('button', { name: 'Sell & split' }).click()
  await page.getByText('Sold and split.').waitFor()

  // Its row goes, and the keyboard stays in the list.
  await page.getByRole('button', { name: 'Actions for Pack mule' }).click()
  await page.getByRole('menuitem', { name: 'Remove' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  // With its row removed, the button that opened the menu can't get the focus back. `:focus` in
  // the selector lets the wait end only when the button of another row holds it.
  await page.locator('[aria-label="Actions for Rooms above the tannery"]:focus').waitFor()

  await page.setViewportSize(wide)
  await page.getByRole('tab', { name: 'Characters' }).click()
  await page.getByRole('button', { name: 'Award XP or milestones' }).click()
  // Whoever was ticked when the dialog opened is cleared, so that exactly the three named below
  // share the award.
  await dialog.getByRole('button', { name: 'None' }).click()
  for (const name of ['Hemi', 'Kaito', 'Hrogvir']) await dialog.getByRole('checkbox', { name }).check()
  await dialog.getByLabel('XP to award').fill('1,000')
  // 1,000 XP among three is 333 each, 999 in all, and 1 is left over. Given to Hemi it makes 334,
  // the figure that is looked for after the award and must be gone after the undo.
  await dialog.getByText('1 XP is not awarded.').waitFor()
  await dialog.getByLabel('Who gets the remainder').selectOption('Give it to Hemi')
  await dialog.getByRole('button', { name: 'Award XP' }).click()
  // Once the dialog is hidden, a visible "334 XP" can only come from the screen behind it.
  await dialog.waitFor({ state: 'hidden' })
  await page.getByText('334 XP').waitFor()
  // Undo is pressed within the message about this award, since another message may offer a button
  // of the same name.
  const told = page.getByRole('listitem').filter({ hasText: 'Award recorded.' })
  await told.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('That award was taken back.').waitFor()
  await page.getByText('334 XP').waitFor({ state: 'hidden' })
})

test('the DM sends a character away, and gets back what the party needs', async () => {
  const { page } = await travel('/party', { asDm: true, ...onPhone, campaign: leaving })
  const panel = page.getByRole('region', { name: 'Character locations & downtime' })
  await page.getByRole('button', { name: 'Actions for Ana' }).click()
  await page.getByRole('menuitem', { name: 'Manage placement & downtime' }).click()
  await panel.getByRole('checkbox', { name: 'In party' }).uncheck()
  await panel.getByRole('button', { name: 'Save character placement' }).click()

  const question = panel.getByRole('status', { name: 'Ana left the party' })
  // Entries are counted here, not pieces: ring, tent and torches make 3, although there are five
  // torches.
  await question.getByText('Ana left with 3 items and 100 gp.').waitFor()
  // It stands above the button that was pressed, which may be a long way down.
  const { y = 0 } = (await question.boundingBox()) ?? {}
  // Without a box, `y` falls back to 0 and fails here. Only the top edge is measured, so a message
  // that begins on the screen may still run on below it.
  expect(y > 0 && y < phone.height).toBe(true)
  await atEachWidth(page, expectUsable)
  await question.getByRole('button', { name: 'Choose what to return…' }).click()
  await panel.getByRole('checkbox', { name: 'Return Tent' }).uncheck()
  await panel.getByLabel('How many Torch').fill('2')
  // Labels match on a part of their text unless `exact` is set, so "Coins" alone could find
  // another field too.
  await panel.getByLabel('Coins', { exact: true }).fill('30 gp')
  await atEachWidth(page, expectUsable)
  await panel.getByRole('button', { name: 'Review return' }).click()

  const review = panel.getByRole('region', { name: 'Return to the party?' })
  await review.getByText('Ring of warmth × 1 · attunement ends').waitFor()
  // The line about the ring has appeared by now, so a count of zero means that the tent was left
  // out, not that the review is still empty.
  await expect.poll(() => review.getByText('Tent').count()).toBe(0)
  await atEachWidth(page, expectUsable)
  await review.getByRole('button', { name: 'Return to party' }).click()
  await page.getByText('Returned to the party.').waitFor()
  // The tent and three of the five torches stay with Ana, which is 2 items again, and 100 − 30
  // leaves 70 gp.
  await panel.getByRole('button', { name: /\(2 items and 70 gp\)$/ }).waitFor()

  await page.setViewportSize(wide)
  // What stayed with her can still be given.
  await page.getByRole('tab', { name: 'Funds & inventory' }).click()
  await page.getByRole('button', { name: 'Give', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Give from').selectOption('Ana')
  await dialog.getByLabel('Give to').selectOption('Ben')
  await dialog.getByLabel('Holding to give').selectOption('Tent · × 1')
  await dialog.getByRole('button', { name: 'Give' }).click()
  await page.getByText('Transfer recorded').waitFor()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('list', { name: 'Goods' }).getByText('Tent').waitFor()

  // Two lots are the ring and the two returned torches. The tent went from Ana to Ben and never
  // came into the pool.
  await page.getByRole('tab', { name: 'Treasure pool, 2 lots' }).click()
  await page.getByRole('article', { name: 'Ring of warmth' }).waitFor()
})

test('the DM gives all goods at once, and finds one again to sell it', async () => {
  const { page } = await travel('/party?section=funds', { asDm: true, ...onPhone })
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  const selection = page.getByRole('region', { name: 'Selected items' })
  await selection.getByRole('checkbox', { name: 'Select everything shown' }).check()
  await selection.getByText('2 selected').waitFor()
  await atEachWidth(page, expectUsable)
  await selection.getByRole('button', { name: 'Give' }).click()
  await dialog.getByLabel('Give selected items to').selectOption('Kaito')
  await dialog.getByRole('button', { name: 'Give 2 entries' }).click()
  await page.getByText('Gave 2 entries to Kaito.').waitFor()
  await selection.waitFor({ state: 'detached' })

  await page.setViewportSize(wide)
  // What the list was narrowed down to stays; a link leads past it.
  const mule = page.getByRole('listitem').filter({ hasText: 'Pack mule' })
  // The id has to be read while the row is shown: after the filter below it is detached, and
  // reading would wait for it in vain. It later serves as the hash of the link that reveals the
  // mule.
  const id = await mule.locator('[id^=holding-]').getAttribute('id')
  await page.getByLabel('Category', { exact: true }).selectOption('property')
  await mule.waitFor({ state: 'detached' })
  await page.reload()
  await page.getByRole('list', { name: 'Goods' }).getByText('Rooms above the tannery').waitFor()
  // The property was waited for first, because an empty list just after the reload would also
  // count zero mules.
  await expect.poll(() => mule.count()).toBe(0)
  await page.goto(`/party?section=funds#${id}`)
  await page.locator('.is-revealed').getByText('Pack mule').waitFor()

  await page.getByRole('button', { name: 'Actions for Pack mule' }).click()
  await page.getByRole('menuitem', { name: 'Sell to shop' }).click()
  await dialog.getByRole('link', { name: 'Hearth & Nail' }).click()
  const offered = page.getByRole('combobox', { name: 'Item to sell' })
  // The item has to arrive in the shop already chosen. The value is polled, since the form may be
  // filled a moment after the screen opens.
  await expect.poll(() => offered.inputValue()).toBe('Pack mule × 1')
})
