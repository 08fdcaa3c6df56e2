/*
 * Brings a commission from the DM's setup to the finished sword in a player's inventory, with DM
 * and player on separate pages joined by a room. The DM first makes the smith offer services and
 * marks a material; only then can the player choose it in the design. After payment, the order
 * needs approved downtime before it can be collected, so control goes back to the DM in between.
 * Each side waits to see what the other has done before it goes on.
 */
import { hastyPause } from '#platform/one-press.ts'
import { expect, test } from 'vitest'
import { holding } from '#model/testing/campaign.ts'
import { smith, village } from '#model/testing/village.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, onPhone, pressHastily, travel } from './travel.ts'

/**
 * The smith comes without services, so that the DM has to switch them on through the page.
 */
const { blacksmithServices: _, ...npc } = smith
const table = village({ npc, holdings: [holding({ name: 'Star iron', quantity: 2 })] })

test('a sword is designed, paid, made and fetched', async () => {
  // Time and chance make the address new in each run, so an account left by an earlier run isn't
  // in the way.
  const account = await createDmAccount(stage().site, `forge-${Date.now()}-${Math.random()}@example.org`)
  const { page: dm } = await travel('/features/npcs', { asDm: true, account, campaign: table })
  await dm.locator('[data-record]').first().click()
  await dm.getByRole('button', { name: 'Configure NPC' }).click()
  await dm
    .getByRole('region', { name: /, conversation$/ })
    .getByRole('button', { name: /^Services/ })
    .click()
  await dm.getByLabel('Offers blacksmith services').check()
  await dm.getByRole('button', { name: 'Save NPC configuration' }).click()
  await dm.getByRole('button', { name: 'Configure NPC' }).waitFor()

  await goTo(dm, '/shop/shop')
  await dm.getByRole('button', { name: 'Configure blacksmith services' }).click()
  await dm.getByRole('button', { name: 'Save blacksmith services' }).click()
  await dm.getByText('Identify inventory materials for contributions').click()
  await dm.getByRole('combobox', { name: 'Contribution inventory lot' }).click()
  await dm.getByRole('option', { name: /^Star iron/ }).click()
  await dm.getByRole('button', { name: 'Identify smith contribution material' }).click()
  // Several such notes may be on the page, and a locator that matches more than one would fail
  // without `last()`.
  await dm.getByText('Recorded.').last().waitFor()
  await atEachWidth(dm, expectUsable)
  await goTo(dm, '/share')
  await startRoom(dm)

  const player = await joinRoom(await readLink(dm), 'Ana', onPhone)
  await goTo(player, '/shop/shop')
  await player.getByRole('link', { name: /^Services/ }).click()
  await player.getByRole('button', { name: 'Design a custom item' }).click()
  await player.getByLabel('Unique item name').fill('Dawn')
  const blade = player.getByRole('button', { name: 'Blade' })
  // `isVisible` answers at once instead of waiting. Where the layout shows no such button, the
  // blade's fields are used directly.
  if (await blade.isVisible()) await blade.click()
  // The full label also checks that the material comes from the inventory and that both pieces are
  // still free.
  await player.getByLabel('Blade material source').selectOption({ label: 'Star iron · your inventory · 2 available' })
  await player.getByLabel('Engraving').fill('Ana')
  await player.getByRole('button', { name: 'Review commission' }).click()
  const review = player.getByRole('region', { name: 'Commission review' })
  await review.getByText('Pay 19 gp, 2 sp, 5 cp now · 4 approved downtime days').waitFor()
  await atEachWidth(player, expectUsable)
  // What is designed anew has to be looked at again.
  const pay = player.getByRole('button', { name: 'Place paid commission' })
  await player.getByLabel('Engraving').fill('Ana’s')
  await review.waitFor({ state: 'detached' })
  // The button may be either gone or disabled. The order matters: `isEnabled` waits for an
  // element, so it is asked only when there is one.
  expect((await pay.isVisible()) && (await pay.isEnabled())).toBe(false)
  await player.getByRole('button', { name: 'Review commission' }).click()
  // The price was reviewed again just before, and the commission has to show that same sum once,
  // however hasty the press.
  await pressHastily(pay)
  const commission = player.getByRole('article', { name: 'Commission Dawn' })
  await commission.getByText('0/4 approved downtime days · paid 19 gp, 2 sp, 5 cp').waitFor()

  // Days that the DM looks at before the room has the order would leave it out.
  await goTo(dm, '/shop/shop')
  await dm.getByRole('article', { name: 'Commission Dawn' }).waitFor()
  await dm.getByRole('button', { name: /Session controls/ }).click()
  const dialog = dm.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Start session' }).click()
  // Exactly the four days that the commission needs, which takes it from 0/4 to 4/4 and makes it
  // ready.
  await dialog.getByLabel('Downtime days').fill('4')
  await dialog.getByRole('button', { name: 'Preview downtime calculations' }).click()
  await dialog.getByRole('link', { name: 'Review downtime calculations' }).click()
  await dm.getByText('Dawn: 4/4 days; ready; completed campaign day 4.').waitFor()
  await dm.getByRole('button', { name: /Session controls/ }).click()
  // `dialog` is looked up anew at each use, so it also finds the dialog that has just been opened
  // a second time.
  await dialog.getByLabel('I approve the downtime plan.').check()
  await dialog.getByRole('button', { name: 'Approve downtime & start session' }).click()

  // It stands on the market's page too, for whoever has left the forge behind.
  await goTo(player, '/market#forge-register')
  // For the same reason `commission`, first used on the shop's page, finds the article on this
  // one.
  await commission.getByRole('button', { name: 'Collect crafted item' }).click()
  await commission.getByText('Collected into inventory.').waitFor()
  await goTo(player, '/party?section=funds')
  // Nobody reads a new page in the moment in which they press on the last one.
  await player.waitForTimeout(hastyPause)
  await player.getByRole('button', { name: 'more about Dawn' }).click()
  await player.getByText('Made by Mira at The Full Sack.').first().waitFor()
})
