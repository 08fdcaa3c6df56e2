/*
 * Follows services from offer to delivery between two pages: the DM's, and that of Ana, who joins
 * the room by link with a phone. Ana talks to three providers in turn through `meet`, `say` and
 * `hears`, while the DM answers the sage's request and lets the days pass that the scroll needs.
 * The room has to be started before its link can be read, and the providers have to exist before
 * anybody can talk to them.
 */
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { harbour, setUpServices } from './service-town.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, phone, travel } from './travel.ts'

test('four travellers sleep at an inn, hear a rumour, learn what a ring is and fetch a scroll after five days', async () => {
  const account = await createDmAccount(stage().site, 'services@example.org')
  // Touch is needed even though this test mostly clicks: `setUpServices` taps, which Playwright
  // refuses without it.
  const { page: dm } = await travel('/shop/shop#services', { asDm: true, account, hasTouch: true, campaign: harbour })
  await setUpServices(dm)
  await dm.getByText('Configure Inn').click()
  await dm.getByRole('button', { name: 'Add rumour' }).click()
  await dm.getByText('A new rumour').click()
  await dm.getByLabel('Teaser (players see this)').fill('The miller buries more than flour.')
  await dm.getByLabel('Full text (DM only until bought)').fill('A chest lies under the third willow.')
  await dm.getByRole('button', { name: 'Save provider' }).click()
  await dm.getByText('1 rumour for sale.').waitFor()
  await goTo(dm, '/share')
  await startRoom(dm)

  const ana = await joinRoom(await readLink(dm), 'Ana', onPhone)
  const replies = ana.getByRole('group', { name: 'Your replies' })
  const say = async (text: string) => {
    // Nobody has read the next replies as quickly: such a press would count as the second half of the last one.
    await ana.waitForTimeout(hastyPause)
    // Part of the text is enough, so “[Book” finds the reply whatever price and number of nights
    // follow it.
    await replies.getByText(text).first().click()
  }
  // Takes the last match, since a conversation can hold the same words more than once. It doesn't
  // reload, so lines caused by the DM have to arrive in the open page.
  const hears = (npc: string, text: string) =>
    ana
      .getByRole('list', { name: `Conversation with ${npc}` })
      .getByText(text)
      .last()
      .waitFor()
  const meet = (npc: string) => goTo(ana, `/features/npcs?npc=${npc}`)

  await meet('maro')
  await say('We need rooms, and a meal.')
  // A month would take thirty presses. More than the inn lets is a slip, and books nothing.
  await ana.getByRole('textbox', { name: 'Nights' }).fill('999')
  await say('[Book')
  // Three nights less one press on “Fewer nights” makes two, which the label of the reply below
  // must show along with its price.
  await ana.getByRole('textbox', { name: 'Nights' }).fill('3')
  await ana.getByRole('button', { name: 'Fewer nights' }).click()
  // The price and the way to pay it stay in reach.
  const pay = replies.getByText('[Book · pay 9 gp, 6 sp · 2 nights]')
  // Measures the upper edge, which must lie more than 100 px above the bottom of the screen. A
  // reply that isn't drawn has no box, and fails here as well.
  expect((await pay.boundingBox())?.y).toBeLessThan(phone.height - 100)
  await expect.poll(() => findBarriers(ana)).toEqual([])
  await pay.click()
  // One booking by Ana covers all four characters.
  await hears('Maro', 'Ana, Ben, Cleo, Dov')
  await expect.poll(() => findBarriers(ana)).toEqual([])
  await say('Heard anything interesting?')
  await say('The miller buries more than flour.')
  await hears('Maro', 'A chest lies under the third willow.')
  // The thread below has the rumour, too.
  await ana.getByRole('button', { name: 'Share in party chat' }).first().click()
  await ana.getByRole('button', { name: 'Shared in party chat' }).waitFor()

  await meet('elspeth')
  await say('What is this thing?')
  await say('What is this thing?')
  await say('This one.')
  await hears('Elspeth', "Sent to the DM's queue. Nothing has been charged")
  await goTo(dm, '/features/review')
  await dm.getByLabel('What Elspeth says (the player receives this)').fill('It hides your thoughts.')
  await dm.getByRole('button', { name: 'Answer · charge 50 gp' }).click()
  // Ana's page has stayed in this conversation since the question was sent, so the DM's answer
  // must reach it through the room.
  await hears('Elspeth', 'It hides your thoughts.')

  await meet('tobin')
  await say('Can you scribe a scroll for me?')
  await say('Scroll of Fireball, please.')
  await say("Let's do it.")
  await hears('Tobin', "I'll get to work.")
  // Finds the dialog anew at each use, so it can be set up before the dialog is open.
  const sheet = dm.getByRole('dialog')
  await dm.getByRole('button', { name: /Session controls/ }).click()
  await sheet.getByRole('button', { name: 'Start session' }).click()
  // The order is ready after these five days, and they pass when the DM has previewed and approved
  // the plan and the session starts.
  await sheet.getByLabel('Downtime days').fill('5')
  await sheet.getByRole('button', { name: 'Preview downtime calculations' }).click()
  await sheet.getByLabel('I approve the downtime plan.').check()
  await sheet.getByRole('button', { name: 'Approve downtime & start session' }).click()
  await hears('Tobin', 'is ready to collect here.')
  await say("I've come for my order.")
  await hears('Tobin', "Collected into Ana's inventory: Spell Scroll of Fireball.")
  // Loading another page now could take the scroll away before the room has heard of it.
  await ana.getByRole('link', { name: 'Party & inventory' }).click()
  await ana.getByText('Spell Scroll of Fireball').first().waitFor()
})
