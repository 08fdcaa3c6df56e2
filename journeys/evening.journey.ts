/*
 * Plays a whole evening with two open pages, the DM's at a desk and the player's on a phone,
 * joined by one room. What one of them does has to show up in the other's page, mostly without
 * loading it again. The coins, the purchase and the payment made on the way are what the recaps at
 * the end are checked against. There the test also looks for what must not be seen: a purchase in
 * the shared text, another character in the player's recap, a private note at the DM's.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { skipOpening } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { hostCampaign, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, goToShop, onPhone, pressHastily, ropeIn, travel } from './travel.ts'

/**
 * The rest of the button's name changes with the session and the day, so only its fixed part is
 * matched.
 */
const chip = (page: Page) => page.getByRole('button', { name: /Session controls/ })
const dialog = (page: Page) => page.getByRole('dialog')
/**
 * Kept to the open dialog, as the page behind it may have a button of a similar name. It expects
 * one dialog at a time.
 */
const press = (page: Page, name: string) => dialog(page).getByRole('button', { name }).click()

test('a DM at a desk and a player with a phone play an evening, from the days before it to its recap', async () => {
  const dm = await hostCampaign(stage().site, 'evening@example.org')
  const { page: player } = await travel(await readLink(dm), { before: skipOpening, ...onPhone })
  await player.getByRole('radio', { name: 'Hemi' }).check()
  await player.getByLabel('Your name').fill('Mara')
  await player.getByRole('button', { name: 'Join room' }).click()
  await player.getByText("You're playing Hemi").waitFor()

  await chip(dm).click()
  await dialog(dm).getByLabel('Name of the next session').fill('Session 7: the toll road')
  await press(dm, 'Start session')
  await dialog(dm).getByLabel('Downtime days').fill('3')
  await press(dm, 'Preview downtime calculations')
  await dialog(dm).getByRole('region', { name: 'Downtime before this session' }).getByText('3 days').waitFor()
  await atEachWidth(dm, expectUsable)
  await dialog(dm).getByLabel('I approve the downtime plan.').check()
  // Two quick presses must start one session and pass the downtime once; the button then tells of
  // day 3, the 3 days filled in above.
  await pressHastily(dialog(dm).getByRole('button', { name: 'Approve downtime & start session' }))
  await dm.getByRole('button', { name: 'Session 7 · day 3. Session controls' }).waitFor()

  await goTo(dm, '/party?section=funds')
  await dm.getByRole('button', { name: 'Split coins from Party fund' }).click()
  await dialog(dm).getByLabel('Amount to split').fill('20 gp')
  await press(dm, 'Review split')
  await press(dm, 'Split coins')
  await dm.getByText('Coins split.').waitFor()
  // 20 gp come to 4 gp for Hemi, so the split is among five. The notice reaches the player's page
  // by itself.
  await player.getByText('Hemi got 4 gp: coin split from Party fund').waitFor()

  await goTo(dm, '/features/time')
  await dm.getByRole('button', { name: 'Long rest · 8 h' }).click()
  // Eight hours end at 08:00, so day 3 stood at its beginning. The time is shown first and moves
  // only with the approval below.
  await dm.getByText('Until Day 3, 08:00').waitFor()
  await atEachWidth(dm, expectUsable)
  await dm.getByRole('button', { name: 'Approve & advance session time' }).click()
  await dm.getByRole('heading', { name: 'Campaign day 3 · 08:00' }).waitFor()

  await goToShop(player)
  // The share from the split is there to be spent. The rope takes 2 sp of it, and 84 copper are
  // then requested for the stable.
  await player.getByRole('group', { name: 'Counter purse' }).getByText('4 gp').waitFor()
  await ropeIn(player).getByRole('button', { name: 'Buy' }).click()
  await player.getByText('Purchase recorded.').waitFor()
  await goTo(player, '/features/bank')
  await player.getByLabel('Payment amount in copper').fill('84')
  await player.getByLabel('Payment description').fill('Stabling')
  await player.getByRole('button', { name: 'Submit request' }).click()
  // A request alone pays nothing yet; it stays pending until the DM approves it.
  await player.getByRole('listitem').filter({ hasText: 'Stabling' }).getByText('Pending').waitFor()

  await goTo(dm, '/features/bank')
  await dm.getByRole('button', { name: 'Approve payment' }).click()
  // Kept to the main part of the page, so that a notice about the same payment elsewhere isn't
  // taken for the entry.
  const paid = player.getByRole('main').getByRole('listitem').filter({ hasText: 'Stabling' })
  await paid.getByText('Approved').waitFor()

  await chip(dm).click()
  await press(dm, 'End recorded session')
  await dialog(dm).getByText('Your full records (DM only)').click()
  await dialog(dm).getByText('Hearth & Nail: bought 1 time for 2 sp.').waitFor()
  const draft = dialog(dm).getByLabel('Recap text')
  // Read before the field is filled, because fill replaces the whole text; the added line is put
  // after what was there.
  const told = await draft.inputValue()
  expect(told).toContain('4 gp to Hemi')
  // The DM's full records name this purchase, but the text meant for the whole party must not.
  expect(told).not.toContain('Hearth & Nail')
  await draft.fill(`${told}\n- Nobody paid the toll.`)
  await press(dm, 'Share with the party')
  await dialog(dm).getByText('Shared with the party on').waitFor()
  await dm.getByText('Recap shared with the party in the journal.').waitFor()
  // Once the recap is shared, the page must not offer it again as something unfinished.
  await expect.poll(() => dm.getByText('What you were writing').count()).toBe(0)
  await dm.keyboard.press('Escape')
  // Closing the dialog gives the focus back to the button that opened it.
  await expect.poll(() => chip(dm).evaluate((button) => button === document.activeElement)).toBe(true)

  await goTo(player, '/?view=overview#sessions')
  const evening = player.getByRole('article', { name: 'Session 7: the toll road' })
  await evening.getByText('Ended').waitFor()
  await evening.getByRole('button', { name: 'Recap' }).click()
  const own = dialog(player).getByRole('region', { name: 'Your recap' })
  await own.getByText('Hearth & Nail: bought 1 time for 2 sp.').waitFor()
  await own.getByText('Coin split from Party fund: your share 4 gp.').waitFor()
  await own.getByText('3 days passed before the session.').waitFor()
  await dialog(player).getByText('Shared with the party on').waitFor()
  // Comes after the waits above, when the recap is on the screen; an empty dialog would pass as
  // well. The player's recap holds the player's own dealings and names no other character.
  await expect.poll(() => dialog(player).textContent()).not.toContain('Kaito')
  await atEachWidth(player, expectUsable)

  // A page that is loaded anew has to fetch the evening's records again.
  await player.goto('/features/journal')
  await player.getByRole('article').getByText('Nobody paid the toll.').waitFor()
  // Who copies it for a friend gets the lines as they were written.
  await expect.poll(() => player.getByRole('article').innerText()).toMatch(/\.\n- Nobody paid the toll\./)
  await player.getByRole('button', { name: 'Write an entry' }).click()
  // Typed without choosing a field, so it works only if the new entry opens with the focus in its
  // title.
  await player.keyboard.type('What I owe')
  await player.getByLabel('Journal entry text').fill('The stable, and Kaito.')
  await player.getByLabel('Attach Session 7: the toll road').check()
  await atEachWidth(player, expectUsable)
  await player.getByRole('button', { name: 'Save note' }).click()
  await player.getByRole('article').getByText('Private player').waitFor()
  await player.getByRole('button', { name: /^Read attached report/ }).click()
  // The payment is in the report and not in the note's own text, so finding it shows that the
  // session was really attached.
  await dialog(player).getByText('Stabling').first().waitFor()
  await atEachWidth(player, expectUsable)

  await goTo(dm, '/features/journal')
  // Waiting for the shared recap first proves that the journal has loaded. Without it, a count of
  // 0 for the private note could come from a page that is still empty.
  await dm.getByRole('article').getByText('Nobody paid the toll.').waitFor()
  await expect.poll(() => dm.getByText('What I owe').count()).toBe(0)
})
