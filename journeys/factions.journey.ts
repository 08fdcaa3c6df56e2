/*
 * Has a DM create a faction that controls a shop, and follows what players learn of it while the
 * device passes back and forth between DM and characters. First the faction changes prices unseen,
 * then it is revealed, gains renown and sells a text to one buyer. The two helpers look at the
 * result as a player does: one opens the shop's price breakdown, the other the faction's offers
 * for a given character.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { expectUsable } from './expect-usable.ts'
import { handToPlayer, takeBack } from './hand-device.ts'
import { atEachWidth, goTo, onPhone, openShop, ropeIn, travel, wide } from './travel.ts'

/** What the shop's price tells of the party's standing. */
async function readStanding(page: Page, text: string) {
  // Starts from the market so that it works from whatever page the caller is on. It leaves the
  // breakdown open, which lets the caller look for more in it.
  await goTo(page, '/market')
  await openShop(page)
  await ropeIn(page).getByRole('button', { name: 'Why this price?' }).click()
  await ropeIn(page).getByRole('region', { name: 'Price breakdown' }).getByText(text).waitFor()
}

/**
 * Typed in by the DM and counted later on the players' pages, so both have to use the same text.
 */
const secret = 'The toll-keeper sells his second book behind the tannery.'

test('a guild moves a price before anybody knows it, and sells its secret to one character', async () => {
  const { page } = await travel('/features/factions', { asDm: true, ...onPhone })
  await page.getByRole('button', { name: 'Add a faction' }).click()
  const form = page.getByRole('form', { name: 'Add a faction' })
  await form.getByLabel('Name').fill('The Black Hand')
  await form.getByRole('button', { name: 'Controls' }).click()
  await form.getByRole('checkbox', { name: 'Hearth & Nail' }).check()
  await form.getByRole('button', { name: 'Tiers and prices' }).click()
  // Nobody has any renown yet, so the neutral tier decides the price: 50 here becomes the +50%
  // awaited below.
  await form.getByRole('group', { name: 'Neutral' }).getByLabel('Price %').fill('50')
  await form.getByRole('button', { name: 'Add faction' }).click()
  const guild = page.getByRole('region', { name: 'The Black Hand' })
  await guild.getByText('Prices +50% at Hearth & Nail').waitFor()

  await handToPlayer(page, 'Kaito')
  await goTo(page, '/features/factions')
  await page.getByText('No factions have taken notice of the party yet.').waitFor()
  await readStanding(page, 'Local standing')
  // The breakdown is already open by now; before that, a count of zero would prove nothing.
  await expect.poll(() => page.getByText('The Black Hand').count()).toBe(0)

  await takeBack(page)
  await goTo(page, '/features/factions')
  await page.getByRole('button', { name: /^The Black Hand/ }).click()
  await guild.getByRole('button', { name: 'Reveal to players' }).click()
  await guild.getByText('Revealed to players.').waitFor()
  await guild.getByRole('button', { name: 'Change renown…' }).click()
  await guild.getByLabel('Amount').fill('100')
  await guild.getByLabel('Reason').fill('Carried a crate and asked nothing')
  // Without `exact`, the name would also match the button "Change renown…" that opened this form.
  await guild.getByRole('button', { name: 'Change renown', exact: true }).click()
  await guild.getByText('Prices −5% at Hearth & Nail').waitFor()
  await guild.getByRole('button', { name: 'Favor market' }).click()
  await guild.getByRole('button', { name: 'Add an entry' }).click()
  await guild.getByLabel('Add from template').selectOption('A rumour about a rival')
  await guild.getByLabel('Revealed to the buyer').fill(secret)
  await guild.getByRole('button', { name: 'Add entry', exact: true }).click()
  await guild.getByRole('button', { name: 'Actions for A rumour about a rival' }).click()
  await page.getByRole('menuitem', { name: 'Record a purchase…' }).click()
  // The label holds the balance from before the purchase. The entry costs 4, so Kaito is left with
  // 100 − 4 = 96 Favor, while Hemi, who bought nothing, still has 100 below.
  await guild.getByLabel('Record a purchase for').selectOption('Kaito (100 Favor)')
  await guild.getByRole('button', { name: 'Record purchase' }).click()
  await guild.getByText('Recorded: Kaito spent 4 Favor.').waitFor()
  await atEachWidth(page, expectUsable)

  await page.setViewportSize(wide)
  // Expects the DM to hold the device and leaves it with the character, which is why `takeBack`
  // stands between the two calls.
  const lookAtOffers = async (character: string, hint: string, isTold: boolean) => {
    await handToPlayer(page, character)
    await page.getByRole('button', { name: /^The Black Hand/ }).click()
    await page.getByRole('button', { name: hint }).click()
    await page.getByText('Ask for something with your Favor.').waitFor()
    // The offer's own text has been awaited first, so a zero means that this character isn't shown
    // the secret, not that the page is late.
    await expect.poll(() => page.getByText(secret).count()).toBe(isTold ? 1 : 0)
    await atEachWidth(page, expectUsable)
  }
  await lookAtOffers('Kaito', '1 on offer · 96 Favor', true)
  await takeBack(page)
  await lookAtOffers('Hemi', '1 on offer · 100 Favor', false)
  // The same breakdown that spoke only of local standing now names the faction, since it was
  // revealed.
  await readStanding(page, 'The Black Hand: Liked −5%')
})
