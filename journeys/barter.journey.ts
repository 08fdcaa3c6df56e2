/*
 * Plays a DM and two players through one campaign: first Ana trades her silver rings with the NPC
 * Mira, then she and Ben trade with each other. The DM's page opens the room, imports Mira and
 * answers Ana's offers with a demand for more coins, while Ana's page waits for what those answers
 * change. The steps build on the same purses, so the sums near the end hold only if the earlier
 * deals were booked exactly once.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, phone, pressHastily, travel, wide } from './travel.ts'

const inn = { id: 'inn', kind: 'region', parentId: null, name: 'Ashmere', description: '' } as const
/**
 * Both purses begin with 5000 copper, which is 50 gp at 100 copper to 1 gp and 10 to 1 sp. Ana's
 * two rings allow one for each of her two deals with Mira. Changing an amount here changes the
 * sums expected at the end.
 */
const table = campaign({
  purses: [purse({ id: 'ana', name: 'Ana', copper: 5000 }), purse({ id: 'ben', name: 'Ben', copper: 5000 })],
  holdings: [
    holding({ id: 'ring', name: 'Silver ring', purseId: 'ana', quantity: 2, unitCopper: 1000 }),
    holding({ id: 'rope', name: 'Hempen rope', purseId: 'ben', quantity: 2, unitCopper: 100 }),
  ],
  shops: [],
  stock: [],
  journal: {
    sessions: [{ id: 'evening', name: 'Session 7', startedAt: 1 }],
    market: { locations: [inn], currentLocationId: 'inn' },
    world: emptyWorld(),
  },
})

const goods = ['Lamp', 'Kettle', 'Cloak', 'Axe', 'Flute', 'Map']
/**
 * The locationId has to match the id of the region above, as the import preview must name Ashmere.
 * No funds are given, hence the 0 cp there.
 */
const mira = {
  name: 'Mira',
  description: 'Sells what others left behind.',
  locationId: 'inn',
  barterAllowed: true,
  inventory: goods.map((name) => ({ name, quantity: 2, unitCopper: 500, notes: '' })),
}

test('a player haggles with somebody of the world by keys, and two players swap coins for a rope', async () => {
  const account = await createDmAccount(stage().site, 'barter@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: table })
  await startRoom(dm)
  const link = await readLink(dm)
  await goTo(dm, '/features/npcs')
  await dm.getByRole('button', { name: 'Import NPCs' }).click()
  const document = { format: 'coinreckon.npcs', schemaVersion: 1, npcs: [mira] }
  await dm.getByLabel('Import document').fill(JSON.stringify(document))
  await dm.getByText('1 NPC: Mira (Ashmere, 6 inventory lots, 0 cp).').waitFor()
  await dm.getByRole('button', { name: 'Import reviewed NPCs' }).click()
  await dm.getByRole('button', { name: /^Mira/ }).waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])

  // How the server says that somebody else was faster.
  const expectedFault = /status of 409/
  const ana = await joinRoom(link, 'Ana', { ...onPhone, expectedFault })
  await goTo(ana, '/features/npcs')
  await ana.getByRole('button', { name: /^Mira/ }).click()
  const said = ana.getByRole('list', { name: 'Conversation with Mira' })
  const reply = (text: string) => ana.getByRole('group', { name: 'Your replies' }).getByText(text)
  const lot = (side: string, name: string) =>
    ana.getByRole('region', { name: side }).getByRole('button', { name }).click()
  // Expects the barter to be open already, which the key 1 before each call sees to. It ends once
  // the offer lies in the DM's queue, so the caller has to let the DM act next.
  const offerRing = async (wanted: string) => {
    await lot('You give', 'Silver ring')
    await lot('You ask Mira for', wanted)
    await reply("That's a fair price, and you know it.").waitFor()
    // The replies are in reach however many goods lie on the counter.
    expect((await reply("That's a fair price, and you know it.").boundingBox())?.y).toBeLessThan(phone.height)
    await expect.poll(() => findBarriers(ana)).toEqual([])
    await ana.locator('body').press('2')
    // In the second round the same line may stand in the conversation twice, and without last() a
    // locator that matches two elements would throw.
    await said.getByText("Sent to the DM's queue.").last().waitFor()
  }
  const counter = async () => {
    await goTo(dm, '/features/trading')
    const waiting = dm.getByRole('article', { name: 'Ana and Mira' })
    await waiting.getByLabel('Counter: extra coins (copper)').fill('70')
    await waiting.getByRole('button', { name: 'Send counter-offer' }).click()
    await dm.getByText('No NPC offers are waiting for you.').waitFor()
  }
  await ana.locator('body').press('1')
  await offerRing('Lamp')
  await counter()
  await reply('Deal.').waitFor()
  // No DM answers as quickly: a press right after the offer would count as its second half.
  await ana.waitForTimeout(hastyPause)
  await ana.locator('body').press('1')
  await said.getByText('Gave Silver ring, 7 sp').waitFor()
  // The next round begins with the same key 1 that just closed the deal, so here too the two
  // presses must not run together.
  await ana.waitForTimeout(hastyPause)

  await ana.locator('body').press('1')
  await offerRing('Axe')
  // The DM answers hours later, and has heard of the deal before.
  await dm.locator('.rail .count').first().waitFor()
  await goTo(dm, '/features/time?hours=2')
  await dm.getByRole('button', { name: 'Approve & advance session time' }).click()
  await dm.getByRole('heading', { name: 'Campaign day 0 · 02:00' }).waitFor()
  // The second offer is answered from the review page instead of the trading page, so both ways to
  // counter are covered.
  await goTo(dm, '/features/review')
  const waiting = (kind: string) => dm.getByRole('article', { name: `${kind}: Ana` })
  await waiting('Barter').getByText('Offers Mira Silver ring for Axe').waitFor()
  await waiting('Barter').getByLabel('Counter: extra coins (copper)').fill('70')
  await expect.poll(() => findBarriers(dm)).toEqual([])
  await pressHastily(waiting('Barter').getByRole('button', { name: 'Send counter-offer' }))
  await dm.getByText('All caught up').first().waitFor()
  await reply('Deal.').waitFor()
  await ana.locator('body').press('1')
  await said.getByText('Received Axe').waitFor()

  await ana.getByRole('button', { name: /^Messages/ }).click()
  await ana.getByRole('textbox', { name: 'Message' }).fill('Who sold you the axe?')
  await ana.getByRole('button', { name: 'Speak to NPC' }).tap()
  await waiting('Message').getByText('Who sold you the axe?').waitFor()
  await waiting('Message').getByLabel('Mira says').fill('A dwarf with a limp.')
  await pressHastily(waiting('Message').getByRole('button', { name: 'Send NPC response' }))
  await ana.getByText('Mira: A dwarf with a limp.').waitFor()
  await expect.poll(() => ana.getByText('Mira: A dwarf with a limp.').count()).toBe(1)

  await goTo(dm, '/features/npcs')
  await dm.getByRole('button', { name: /^Mira/ }).click()
  await dm.getByRole('button', { name: /^Inventory & funds/ }).click()
  for (const lot of ['1 × Lamp', '1 × Axe', '2 × Map']) await dm.getByText(lot, { exact: true }).waitFor()
  await goTo(ana, '/party')
  // 5000 copper less 70 for the lamp and 70 for the axe is 4860, or 48 gp and 6 sp. A deal booked
  // twice would show less.
  await ana.getByText('48 gp, 6 sp').first().waitFor()

  const ben = await joinRoom(link, 'Ben', { viewport: wide, expectedFault })
  const offers = (page: Page) => page.getByRole('region', { name: 'Pending offers' })
  // Both players must have the trading page open. It returns with an offer of 500 copper that
  // waits for Ben and asks nothing of him.
  const offerCoins = async () => {
    // Messages, which stay in journeys, may lie over it.
    await ana.getByRole('button', { name: 'New barter offer' }).press('Enter')
    await ana.getByRole('combobox', { name: 'Other participant' }).click()
    await ana.getByRole('option', { name: 'Ben' }).click()
    // A phone shows one side at a time.
    await ana.getByRole('button', { name: 'Ana Offering' }).tap()
    // This is no number, so the first sending must not go through. It is pressed while Ben's side
    // is in view, and fill() waits for a visible field: the next amount can be typed only once the
    // form has turned back to Ana's side by itself.
    await ana.getByLabel('Ana’s coins (copper)').fill('much')
    await ana.getByRole('button', { name: 'Ben Requesting' }).tap()
    await ana.getByRole('button', { name: 'Send barter offer' }).click()
    // What is wrong comes into sight, with the side that it is on.
    await ana.getByLabel('Ana’s coins (copper)').fill('500')
    await ana.getByLabel('Barter note').fill('Something useful?')
    await expect.poll(() => findBarriers(ana)).toEqual([])
    await ana.getByRole('button', { name: 'Send barter offer' }).click()
    await offers(ana).getByText('Awaiting Ben', { exact: true }).waitFor()
  }
  await goTo(ana, '/features/trading')
  await goTo(ben, '/features/trading')
  await offerCoins()

  // The counteroffer keeps Ana's 500 copper and adds one rope, and now it is Ana who has to
  // accept. Afterwards she has 4360 copper and Ben 5500.
  await ben.getByRole('button', { name: 'Counteroffer' }).click()
  await ben.getByRole('button', { name: 'Add Hempen rope to Ben’s side' }).click()
  await expect.poll(() => findBarriers(ben)).toEqual([])
  await ben.getByRole('button', { name: 'Send counteroffer' }).click()
  await offers(ana).getByText('1 × Hempen rope').waitFor()
  await ana.getByRole('button', { name: 'Accept barter' }).click()
  await offers(ana).getByText('No pending barter offers.').waitFor()

  // Of two answers at once, only one counts.
  await offerCoins()
  await ben.getByRole('button', { name: 'Accept barter' }).waitFor()
  // What waits for others takes one line.
  await offers(ana).getByRole('button', { name: 'Awaiting Ben' }).tap()
  // By key: whoever looked first where to press would find the button gone.
  await Promise.all([
    ana.getByRole('button', { name: 'Cancel offer' }).press('Enter'),
    ben.getByRole('button', { name: 'Accept barter' }).press('Enter'),
  ])
  const late = 'This offer changed or was already decided.'
  const toldTo = (page: Page) => offers(page).getByText(late).waitFor()
  // The page that came too late shows the message, and its name decides the sum expected below.
  // The other wait may run on until it fails, which goes unnoticed because race() has taken up
  // both promises.
  const loser = await Promise.race([toldTo(ana).then(() => 'ana'), toldTo(ben).then(() => 'ben')])
  await goTo(ben, '/party')
  // Ben had 55 gp after selling the rope. If Ana was too late to cancel, his acceptance brings 500
  // copper more, which makes 60 gp; if he was the late one, he stays at 55.
  await ben
    .getByText(loser === 'ana' ? '60 gp' : '55 gp')
    .first()
    .waitFor()
})
