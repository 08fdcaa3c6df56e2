/*
 * Lets a player on a phone and a DM at another window work on the same lesson in one room. The
 * campaign is made beforehand by applying commands to a table, so that the journey begins with an
 * agreed lesson and hours to spend. From then on the hours move between available and awaiting
 * review, and the player's page has to show the right sums after each step, the DM's approval
 * included.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import { quoteServiceOrder } from '#model/rules/services/quote-service-order.ts'
import { dm as theDm, purse } from '#model/testing/campaign.ts'
import { orderRequest, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, phone, pressHastily, travel } from './travel.ts'
import type { CommandInput } from '#model/engine/vocabulary.ts'

/** Ana has agreed on lessons with Mira, and four days were approved since. */
function restedTown() {
  // The order carries the `before` of a quote for exactly this town, so it is the first command to
  // be applied to it.
  const town = serviceTown({ providers: [serviceProvider('trainer')], purses: [purse()] })
  const request = orderRequest({ beneficiaryPurseIds: ['ana'], units: 2 })
  const { before } = quoteServiceOrder(town, 'trainer', 'sword', 'ana', request)
  const lessons = { providerId: 'trainer', offerKey: 'sword', purseId: 'ana', request, before }
  // Each command gets the table that the last one left: the rest has to be planned before it can
  // be applied by its id.
  return [
    { kind: 'service-order', id: 'lessons', ...lessons } satisfies CommandInput,
    { kind: 'downtime-plan', id: 'rest', name: 'A rest', days: 4 } satisfies CommandInput,
    { kind: 'downtime-apply', id: 'rested', downtimeId: 'rest', endSession: false } satisfies CommandInput,
  ].reduce((table, command) => applyCommand(table, theDm, command), town)
}

test('a lesson is logged on a phone, and charged once when the DM approves it', async () => {
  // An account of its own takes the place of the shared one; `asDm` then only skips the opening
  // screen.
  const account = await createDmAccount(stage().site, 'training@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: restedTown() })
  await startRoom(dm)

  const player = await joinRoom(await readLink(dm), 'Ana', onPhone)
  await goTo(player, '/features/downtime?lesson=lessons#paid-lessons')
  await player.getByText('Ana: 64 hours available · 0 awaiting review').waitFor()
  await player.getByLabel('Lesson hours').fill('6')
  await player.getByRole('button', { name: 'Send for review · 6 h · 7 gp, 5 sp on approval' }).tap()
  // Hours are set aside when they are sent, not when they are approved: 64 − 6 = 58.
  await player.getByText('Ana: 58 hours available · 6 awaiting review').waitFor()

  await player.getByRole('combobox', { name: 'NPC receiving training' }).tap()
  await player.getByRole('option', { name: 'Mira', exact: true }).tap()
  await player.getByLabel('Training subject').fill('Bows')
  await player.getByRole('button', { name: 'Request NPC training' }).tap()
  // The request takes 8 hours more: 58 − 8 = 50 available, 6 + 8 = 14 awaiting. Cancelling it
  // brings back 58 and 6, and leaves the lesson alone.
  await player.getByText('Ana: 50 hours available · 14 awaiting review').waitFor()
  await expect.poll(() => findBarriers(player)).toEqual([])
  // A page wider than the window would scroll sideways.
  await expect.poll(() => player.evaluate(() => document.documentElement.scrollWidth)).toBe(phone.width)
  await player.getByRole('button', { name: 'Cancel training request' }).first().tap()
  await player.getByText('Ana: 58 hours available · 6 awaiting review').waitFor()

  await goTo(dm, '/features/review')
  const lesson = dm.getByRole('article', { name: 'Paid lesson: Ana, Paid lesson: Swordplay from Mira' })
  await lesson.waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
  // Presses a second time, 200 ms later, at the same place. The lesson must count once all the
  // same: 6 of 8 hours are 0.75 days, and the player has paid 7 gp, 5 sp, not 15 gp.
  await pressHastily(lesson.getByRole('button', { name: 'Approve · charge 7 gp, 5 sp' }))
  await player.getByText('0.75/2 training days (6 h)').waitFor()
  await player.getByText('Ana · paid 7 gp, 5 sp so far').waitFor()
  // Approved hours leave the review but don't become available again, so 58 stays.
  await player.getByText('Ana: 58 hours available · 0 awaiting review').waitFor()

  await goTo(dm, '/features/downtime')
  await dm.getByRole('button', { name: /^Training totals/ }).click()
  await dm.getByText('Ana learning from Mira (paid lessons)').waitFor()
  await expect.poll(() => findBarriers(dm)).toEqual([])
})
