/*
 * Looks things up in Open5e from both sides of one room: the player adds a spell to a character,
 * the DM adds an item to the catalog and loot to the player's holdings. Then the DM closes the
 * spells while the player has a list of them open. Both pages stay open throughout, so each change
 * has to reach the other by way of the room.
 */
import { expect, test } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, travel } from './travel.ts'

/**
 * One purse for the party and one that may look up spells; the player's part of the journey rests
 * on that permission.
 */
const found = campaign({
  purses: [purse({ id: 'fund', name: 'Party fund', kind: 'party' }), purse({ permissions: { spells: true } })],
})

test('a player looks up a spell and the DM an item, until the DM closes the spells', async () => {
  const site = stage().site
  const account = await createDmAccount(site, 'rules@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found })
  await startRoom(dm)
  const player = await joinRoom(await readLink(dm), 'Ana', onPhone)

  await goTo(player, '/characters')
  await player.getByRole('button', { name: 'Edit sheet' }).click()
  await player.getByRole('tab', { name: 'Spells' }).click()
  await player.getByRole('button', { name: 'Add spells from Open5e' }).click()
  await player.getByLabel('Find an Open5e spell').fill('invisi')
  await player.keyboard.press('Enter')
  await player.getByRole('button', { name: 'Add Invisibility' }).click()
  // Checked with the results still open, before saving closes them.
  await atEachWidth(player, expectUsable)
  await player.getByRole('button', { name: 'Save character' }).click()
  await player.getByText('Character saved to this campaign.').waitFor()
  await player.getByText('Invisibility · Level 2').waitFor()

  await goTo(dm, '/catalog?pane=open5e')
  await dm.getByLabel('Search by name').fill('longsword')
  await dm.keyboard.press('Enter')
  await dm.getByText('Longsword').click()
  await dm.getByRole('button', { name: 'Add to catalog' }).click()
  await dm.getByRole('button', { name: 'Already in catalog' }).waitFor()
  await atEachWidth(dm, expectUsable)

  await goTo(dm, '/party?action=add')
  await dm.getByRole('button', { name: 'Open5e loot' }).click()
  await dm.getByLabel('Reference section').selectOption('Magic items')
  await dm.getByLabel('Search by name').fill('potion')
  await dm.keyboard.press('Enter')
  await dm.getByText('Potion of Healing').click()
  await dm.getByLabel('Loot value per item').fill('50 gp')
  await atEachWidth(dm, expectUsable)
  // Enter leaves the value, and the "2" goes to whichever field has the focus next. The "×2" at
  // the end shows that it was the quantity.
  await dm.keyboard.press('Enter')
  await dm.keyboard.type('2')
  await dm.getByLabel('Holding owner').selectOption('Ana')
  await dm.getByRole('dialog').getByRole('button', { name: 'Add loot' }).click()
  await dm.getByText('Holding added.').waitFor()

  await goTo(player, '/catalog?pane=open5e&kind=spells')
  // Searched without a name, to get more results than one page holds.
  await player.getByRole('button', { name: 'Search Open5e' }).click()
  await player.getByText('131 results · 2014 · Page 1').waitFor()
  await player.getByRole('button', { name: 'Next' }).click()
  await player.getByText('131 results · 2014 · Page 2').waitFor()
  await atEachWidth(player, expectUsable)

  await goTo(dm, '/library#reference-access')
  await dm.getByLabel('Allow spells lookup').click()
  // The player has neither moved nor reloaded: the list that is already on the screen has to give
  // way, too.
  await player.getByText('This reference index is disabled by your DM.').waitFor()
  await expect.poll(() => player.getByText('131 results').count()).toBe(0)
  await goTo(player, '/party')
  await player.getByText('Potion of Healing (2014)').first().waitFor()
  await player.getByText('×2').first().waitFor()
})
