/*
 * Follows one quest from draft to completion on three screens: the DM who writes it, Kaito who is
 * told of it, and Hrogvir who is not. The DM's page acts, and Kaito's page, left open on the
 * quest, has to show the outcome by itself. What is hidden at the start decides what is checked
 * later, both in the count of objectives and in what Hrogvir finds.
 */
import { expect, test } from 'vitest'
import { hastyPause } from '#platform/one-press.ts'
import { expectUsable } from './expect-usable.ts'
import { hostCampaign, joinRoom, readLink } from './host-campaign.ts'
import { stage } from './stage.ts'
import { atEachWidth, goTo, goToShop, onPhone, ropeIn } from './travel.ts'

test('a quest is drafted, told to two characters, played, rewarded and completed', async () => {
  const dm = await hostCampaign(stage().site, 'quests@example.org')
  const link = await readLink(dm)
  // The awaits inside the array run one after the other, so Kaito has joined before Hrogvir
  // begins.
  const [kaito, other] = [await joinRoom(link, 'Kaito', onPhone), await joinRoom(link, 'Hrogvir', onPhone)]
  const dialog = dm.getByRole('dialog')
  const press = (name: string | RegExp) => dm.getByRole('button', { name }).first().click()

  await goTo(dm, '/features/quests')
  await press('New quest')
  await dm.getByLabel('Quest name').fill('The missing ledger')
  await press('Add objective')
  // An address is longer than a phone's line.
  await dm
    .getByRole('textbox', { name: 'Objective 1' })
    .fill(`Find the clerk: https://maps.example/${'port'.repeat(12)}`)
  await dm.keyboard.press('Enter')
  // The keys that follow go to whatever has the focus, so the new field must have it first.
  await dm.locator('textarea[aria-label="Objective 2"]:focus').waitFor()
  // Taken back as it was written, not letter by letter.
  await dm.keyboard.type('Survive the bear')
  await dm.keyboard.press('ControlOrMeta+z')
  await expect.poll(() => dm.getByRole('textbox', { name: 'Objective 2' }).inputValue()).toBe('')
  await dm.keyboard.type('Survive the trap')
  // The last such box belongs to the second objective, the one that Kaito must not see.
  await dm.getByLabel('Hidden from players').last().check()
  await dm.getByLabel(/^Promised reward/).fill('90 gp')
  await press('Save draft')
  // On a phone, the next button comes to stand where this one was.
  await dm.getByRole('button', { name: 'Save & reveal…' }).waitFor()
  await dm.waitForTimeout(hastyPause)
  await press('Save & reveal…')
  await dialog.getByLabel('Chosen characters').check()
  for (const name of ['Hemi', 'Kaito']) await dialog.getByLabel(name).check()
  await atEachWidth(dm, expectUsable)
  await dialog.getByRole('button', { name: 'Reveal to 2 characters' }).click()

  // One of them hears of it at once, and follows it.
  await kaito.getByText('New quest · The missing ledger').waitFor()
  await kaito.getByRole('button', { name: 'View', exact: true }).click()
  await kaito.getByRole('button', { name: 'Follow this quest' }).click()
  // The hidden objective is absent from his page, which is why his progress later reads 1 of 1 and
  // not 1 of 2.
  await expect.poll(() => kaito.getByText('Survive the trap').count()).toBe(0)
  await atEachWidth(kaito, expectUsable)
  await kaito.getByRole('button', { name: '← Quest log' }).click()
  await kaito.getByRole('button', { name: /^The missing ledger/ }).waitFor()
  await atEachWidth(kaito, expectUsable)
  await kaito.getByRole('button', { name: /^The missing ledger/ }).click()

  // From the list, two presses mark an objective.
  await goTo(dm, '/')
  await goToShop(dm)
  // A receipt has to exist before one can be linked to the quest.
  await ropeIn(dm).getByRole('button', { name: 'Buy' }).click()
  await dm.getByText('Purchase recorded.').waitFor()
  await goTo(dm, '/features/quests')
  await press(/^The missing ledger/)
  await press('Mark done')
  await kaito.getByText('1 of 1 done').waitFor()
  await atEachWidth(dm, expectUsable)
  await press('Link a receipt')
  await dialog
    .getByRole('button', { name: /^Link .*rope/ })
    .first()
    .click()
  await kaito.getByText(/^Linked: .*rope/).waitFor()
  await press('Close quest…')
  await dialog.getByRole('button', { name: 'Mark completed' }).click()
  await kaito.getByRole('region', { name: 'Chronicle' }).getByText('Completed.').waitFor()

  // The others learn nothing at all.
  await goTo(other, '/features/quests')
  // Waiting for the empty list first keeps the count below from being zero merely because the page
  // had not loaded.
  await other.getByText('No quests yet.').waitFor()
  await expect.poll(() => other.getByText('missing ledger').count()).toBe(0)
})
