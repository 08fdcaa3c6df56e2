/*
 * Runs random money and finance commands around planned downtime and checks that applying the days
 * changes each purse as was reviewed. Each round shuffles the campaign, plans some days, lets
 * others deal in between and then applies the plan. Results are compared twice: with the quote
 * prepared just before applying, and with the changes of the quote first reviewed. Refusals are
 * counted, so that the test can't succeed by refusing most plans.
 */
import { expect, test } from 'vitest'
import { coinsToCopper } from '../../base/money/coins.ts'
import { Refusal } from '../../base/refusal.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { pendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { preparedDays } from '../../rules/finance/prepared-days.ts'
import { dm } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomFinanceCommands } from '../../testing/random/finance-commands.ts'
import { randomMoneyCommands } from '../../testing/random/money-commands.ts'
import { randomCampaign } from '../../testing/random/random-campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'

const coinsOf = ({ purses }: CampaignTable) =>
  Object.fromEntries(purses.map(({ id, coins }) => [id, coinsToCopper(coins)]))

// The seed fixes every random choice, so a failing run can be repeated.
test.each([1, 2, 3])('days pass while others deal, and bring and cost what the DM reviewed (seed %i)', (seed) => {
  const chance = new Chance(seed * 104_729)
  const makers = [...randomFinanceCommands, ...randomMoneyCommands]
  let table = randomCampaign()
  let count = 0
  // Gives true if the command went through and false if it was refused, in which case the table
  // stays as it was. Any other error is thrown on and fails the test. The count also rises on
  // refusal, so no two attempts share an id.
  const attempt = (make: () => object) => {
    try {
      count += 1
      table = applyCommand(table, dm, unchecked({ ...make(), id: `c${count}` }), {
        random: () => 1 + chance.below(100),
      })
      return true
    } catch (error) {
      if (error instanceof Refusal) return false
      throw error
    }
  }
  const meddle = (times: number) => {
    for (let time = 0; time < times; time += 1) attempt(() => ({ ...chance.pick(makers)?.(table, chance) }))
  }
  const outcomes = { passed: 0, refused: 0 }
  for (let round = 0; round < 200; round += 1) {
    meddle(5)
    if (!attempt(() => ({ kind: 'downtime-plan' as const, name: 'Some days', days: 1 + chance.below(40) }))) continue
    const reviewed = pendingDowntime(table)
    meddle(chance.below(5))
    // The dealing in between may have cancelled or replaced the plan; such a round has nothing to
    // compare.
    if (!reviewed || pendingDowntime(table)?.id !== reviewed.id) continue
    const before = coinsOf(table)
    // Must be read before applying, while the plan is still pending.
    const shown = preparedDays(table)?.quote.balances.map(({ purseId, after }) => [purseId, after])
    const hasPassed = attempt(() => ({ kind: 'downtime-apply' as const, downtimeId: reviewed.id, endSession: false }))
    // Holds for every purse without exception, also for those that couldn't pay in full.
    if (hasPassed) expect(coinsOf(table)).toEqual(Object.fromEntries(shown ?? []))
    const { downtime, loans } = parseFinance(table.journal.finance)
    const lines = [reviewed, ...downtime.filter(({ id }) => id === reviewed.id)].flatMap(({ quote }) => quote.lines)
    // Held notices name a property, whose purse is looked up below, as it may get other amounts
    // than those reviewed.
    const held = reviewed.quote.propertyOperations?.notices.filter(({ isHeld }) => isHeld) ?? []
    // Whoever can't pay everything pays what there is by now, also to a lender or for a ship.
    const short = [
      ...lines.flatMap(({ id, purseId, unpaid }) =>
        unpaid > 0 ? [purseId, loans.find((loan) => loan.id === id)?.lenderId] : [],
      ),
      ...held.map(({ propertyId }) => table.holdings.find(({ id }) => id === propertyId)?.purseId),
    ]
    // Other deals may have changed a purse since the review, so the reviewed change is added to
    // what it holds now. Reviewed as 100 to 60, a purse that meanwhile has 130 should end with 90.
    const after = { ...before }
    if (hasPassed)
      for (const { purseId, ...copper } of reviewed.quote.balances)
        after[purseId] = (before[purseId] ?? 0) + copper.after - copper.before
    // Purses that fell short are left out only when the days passed. After a refusal all are
    // compared, and none may have changed.
    const others = Object.entries(coinsOf(table)).filter(([id]) => !hasPassed || !short.includes(id))
    expect(after).toMatchObject(Object.fromEntries(others))
    outcomes[hasPassed ? 'passed' : 'refused'] += 1
  }
  // With 5 refusals, at least 101 rounds must have passed; with none, at least one.
  expect(outcomes.passed).toBeGreaterThan(20 * outcomes.refused)
})
