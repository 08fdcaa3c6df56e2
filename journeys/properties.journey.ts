/*
 * Plays a property sale between two browsers: the DM posts an inn in a shared room, and a player
 * compares it, reviews it and buys it. While the player is about to confirm, the DM changes the
 * price, so the purchase has to be reviewed again before it can go through. The inn then earns its
 * rent through downtime that the DM approves. The purse, the prices and the days are chosen so
 * that a wrong charge or a doubled one would show in the later amounts.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Listing } from '#model/records/trade/listing.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { hastyPause } from '#platform/one-press.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { photographed } from './photographed.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, pressHastily, travel } from './travel.ts'

/**
 * The price is in copper, so 42,000 is 420 gp. `as const` keeps `property` and `homestead` as
 * exact values, which the type `Listing` can then accept.
 */
const farm = { kind: 'property', copper: 42_000, quantity: 1, notes: '', property: { type: 'homestead' } } as const
const farms: Listing[] = [
  { ...farm, id: 'sallow', name: 'Sallow Farm', property: { type: 'homestead', rooms: 5, size: '38 acres' } },
  { ...farm, id: 'ash', name: 'Ash Hollow', copper: 9560 },
]
/**
 * The purse holds 900 gp, enough for the inn at 750 gp or 800 gp but not for two of them. At the
 * old price 150 gp would be left, at the new one 100 gp.
 */
const table = campaign({ purses: [purse({ copper: 90_000 })], listings: farms })

/**
 * Fills in the deed as the DM and returns once it is saved. The dialog for a new listing must be
 * within reach on the DM's page.
 */
async function postInn(dm: Page) {
  await dm.getByRole('button', { name: 'New property listing' }).click()
  const editor = dm.getByRole('dialog', { name: 'Post a property deed' })
  await editor.getByLabel('Listing name').fill('The Lantern & Oak Inn')
  await editor.getByLabel('Listing asking price').fill('750 gp')
  await editor.getByLabel('Property features').fill('Stable, Cellar')
  await editor.getByText('Property images · 0 / 3').click()
  // The name and type claim a PNG, but the bytes are none, so the file has to be refused with an
  // alert.
  await editor
    .getByLabel('Property image 1')
    .locator('input')
    .setInputFiles({
      name: 'torn.png',
      mimeType: 'image/png',
      buffer: Buffer.from('no picture'),
    })
  await editor.getByRole('alert').waitFor()
  // The count starts at 1 / 3, so the refused file has taken no place. Each picture is awaited
  // before the next, which keeps the number of the field and the count in step.
  for (const view of [1, 2, 3]) {
    const buffer = await photographed(dm, [`The inn from side ${view}`])
    const file = { name: `${view}.png`, mimeType: 'image/png', buffer }
    await editor.getByLabel(`Property image ${view}`).locator('input').setInputFiles(file)
    await editor.getByText(`Property images · ${view} / 3`).waitFor()
  }
  await atEachWidth(dm, expectUsable)
  await editor.getByRole('button', { name: 'Save property listing' }).click()
  await dm.getByText('Property listing saved.').waitFor()
}

test('an inn is posted, compared, bought once at the price that was reviewed, and brings its rent', async () => {
  // The time and a random number make the address new at each run, so no account from an earlier
  // one is met.
  const account = await createDmAccount(stage().site, `deeds-${Date.now()}-${Math.random()}@example.org`)
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: table })
  // The room has to be open before its link can be read, and the player joins with that link.
  await startRoom(dm)
  const player = await joinRoom(await readLink(dm), 'Ana', onPhone)
  await goTo(dm, '/features/properties')
  await postInn(dm)

  await goTo(player, '/features/properties')
  for (const name of ['The Lantern & Oak Inn', 'Sallow Farm', 'Ash Hollow'])
    await player.getByRole('button', { name: `Compare ${name}` }).click()
  await player.getByRole('table').getByRole('cell', { name: 'Stable, Cellar' }).waitFor()
  await atEachWidth(player, expectUsable)

  await player.getByRole('button', { name: 'View The Lantern & Oak Inn' }).click()
  const viewing = player.getByRole('dialog')
  // The total and the button stay in reach, however far down the house is.
  const review = viewing.getByRole('button', { name: 'Review property purchase' })
  await atEachWidth(player, () => expect.poll(() => isInSight(player, review)).toBe(true))
  await pressHastily(review)
  // However hastily the review was pressed, it must stop at this step, with the purchase still to
  // be confirmed.
  await viewing.getByRole('button', { name: 'Confirm purchase · 750 gp' }).waitFor()

  // The player's confirmation for 750 gp is open at this moment, so the change reaches somebody
  // who has already reviewed the old price.
  await dm.getByRole('button', { name: 'Edit The Lantern & Oak Inn listing' }).click()
  await dm.getByLabel('Listing asking price').fill('800 gp')
  await dm.getByRole('button', { name: 'Save property listing' }).click()
  await viewing.getByText('This listing changed. Review the current details again before confirming.').waitFor()
  // The pattern leaves out the amount, so the button is found and must be disabled whichever price
  // it shows.
  await expect.poll(() => viewing.getByRole('button', { name: /^Confirm purchase/ }).isEnabled()).toBe(false)
  await atEachWidth(player, expectUsable)

  await viewing.getByRole('button', { name: 'Review current details' }).click()
  await review.click()
  await viewing.getByRole('heading', { name: 'Review your purchase' }).waitFor()
  // The pause is counted from the moment the review is on screen, so the press that follows is
  // separate from the one that opened it.
  await player.waitForTimeout(hastyPause)
  await pressHastily(viewing.getByRole('button', { name: 'Confirm purchase · 800 gp' }))
  await viewing.getByText('Property purchased. Your deed and receipt are recorded.').waitFor()
  await viewing.getByRole('link', { name: 'View owned properties' }).click()
  await viewing.waitFor({ state: 'detached' })
  const owned = player.getByRole('heading', { name: 'Owned properties' })
  await expect.poll(() => isInSight(player, owned)).toBe(true)
  await goTo(player, '/party?section=funds')
  // 900 gp less 800 gp leaves 100 gp, which shows that the new price was charged, and once.
  await player.getByText('100 gp').first().waitFor()

  await dm.getByRole('tab', { name: 'Owned' }).click()
  const inn = (page: Page) => page.getByRole('article', { name: 'The Lantern & Oak Inn' })
  await inn(dm).getByText('The Lantern & Oak Inn · Unmanaged').waitFor()
  // The 200 cp are 2 gp for each period of 30 days, the sum that the deed's records must name at
  // the end.
  await inn(dm).getByLabel('Property revenue (cp)', { exact: true }).fill('200')
  await inn(dm).getByLabel('Property period in days').fill('30')
  await inn(dm).getByRole('button', { name: 'Save The Lantern & Oak Inn plan' }).click()
  await inn(dm).getByText('Property plan saved.').waitFor()
  await atEachWidth(dm, expectUsable)
  // Thirty days make exactly one full period, so the rent falls due once.
  await goTo(dm, '/features/downtime')
  await dm.getByLabel('In-game days').fill('30')
  await dm.getByRole('button', { name: 'Preview downtime' }).click()
  await dm.getByRole('button', { name: 'Approve downtime now' }).click()
  // The preview button is back when the approval is done; the player's page is looked at only
  // after that.
  await dm.getByRole('button', { name: 'Preview downtime' }).waitFor()

  await goTo(player, '/features/properties')
  // The first period ended at day 30, so the next one ends 30 days later, at day 60.
  await inn(player).getByText('Next full period at campaign day 60').waitFor()
  await inn(player).getByRole('tab', { name: 'Deed' }).click()
  await inn(player)
    .getByRole('button', { name: /^Linked original property records · 2/ })
    .click()
  await inn(player)
    .getByText(/The Lantern & Oak Inn: revenue.*2 gp/)
    .waitFor()
  await atEachWidth(player, expectUsable)
})

/**
 * An element that isn't displayed has no box and isn't in sight. The box is measured from the
 * window's corner, so both edges must lie between 0 and the window's height; without a fixed
 * window size that height counts as 0.
 */
async function isInSight(page: Page, element: Locator) {
  const box = await element.boundingBox()
  return box !== null && box.y >= 0 && box.y + box.height <= (page.viewportSize()?.height ?? 0)
}
