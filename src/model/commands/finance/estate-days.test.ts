/*
 * Puts work on properties through `downtime-plan` and `downtime-apply`, and checks that coins and
 * timber add up and that approving does what the preview showed. `plan` leaves a pending preview
 * and `approve` applies whichever one is pending, so a test can play other commands in between.
 * The first tests run on random estates from fixed seeds, the later ones on a small mill with one
 * project whose numbers can be followed by hand.
 */
import { describe, expect, test } from 'vitest'
import { coinsToCopper } from '../../base/money/coins.ts'
import { attempt } from '../../base/refusal.ts'
import { byId } from '../../base/text.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertyJob } from '../../records/estates/property-job.ts'
import { jobStages } from '../../rules/estates/job-stages.ts'
import { hourTerms } from '../../rules/finance/day-terms.ts'
import { pendingDowntime } from '../../rules/finance/pending-downtime.ts'
import { campaign, dm } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomEstate } from '../../testing/random/random-estate.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { project, recipe, workingMill } from '../../testing/working-mill.ts'

/**
 * Each plan adds a receipt, so their number gives an id that isn't taken yet.
 */
const plan = (table: CampaignTable, days: number) =>
  applyCommand(table, dm, {
    id: `plan-${table.journal.finance?.downtime.length}`,
    kind: 'downtime-plan',
    name: 'Some days',
    days,
  })
const approve = (table: CampaignTable) => {
  const downtimeId = pendingDowntime(table)?.id
  return applyCommand(
    table,
    dm,
    unchecked({ id: `${downtimeId}-go`, kind: 'downtime-apply', downtimeId, endSession: false }),
  )
}

const coinsOf = ({ purses }: CampaignTable) =>
  Object.fromEntries(purses.map(({ id, coins }) => [id, coinsToCopper(coins)]))
const sum = (numbers: readonly number[]) => numbers.reduce((all, number) => all + number, 0)
const jobsOf = ({ journal }: CampaignTable) => journal.propertyOperations?.jobs ?? []

/** All timber: what lies about, is on its way or still in the shop, and what projects have used up. */
function timber(table: CampaignTable): number {
  // Stages that are done count as used up. For a completed job `slice` ends at `undefined` and
  // keeps them all; a job at stage 2 counts stages 0 and 1.
  const stages = (job: PropertyJob) => jobStages(job).slice(0, job.status === 'completed' ? undefined : job.stage)
  const used = jobsOf(table).flatMap(stages)
  // Stock and used materials are added up without a look at their key, so this sum holds only
  // while timber is all that these estates buy and build with.
  return (
    sum(table.holdings.map(({ materialKey, quantity }) => (materialKey === 'timber' ? quantity : 0))) +
    sum(table.stock.map(({ quantity }) => quantity ?? 0)) +
    sum(used.flatMap(({ materials }) => materials.map(({ quantity }) => quantity)))
  )
}

describe.each([1, 2, 3, 4, 5, 6, 7, 8])('properties of all kinds (seed %i)', (seed) => {
  test('keep every coin and beam, and do what the DM reviewed', () => {
    const chance = new Chance(seed * 7919)
    let table = randomEstate(chance, { copper: chance.below(4000), hasOrders: true })
    for (let round = 0; round < 6; round += 1) {
      const planned = plan(table, 1 + chance.below(12))
      const { quote } = pendingDowntime(planned) ?? {}
      const purchase = {
        id: `buy-${round}`,
        kind: 'buy',
        purseId: 'fund',
        stockId: 'beams',
        quantity: 1,
      } satisfies CommandInput
      // `after` and `beside` both go on from the same planned table, the second with a purchase in
      // between. Only `after` is carried into the next round.
      const after = approve(planned)
      // Who has enough for both buys something meanwhile, and the same is done.
      const beside = attempt(() => approve(applyCommand(planned, dm, purchase)))
      // `attempt` gives the text of a refusal in place of a table. The purchase may fail for want
      // of money or stock, or the approval because finances changed; if both go through, the jobs
      // must come out the same.
      if (typeof beside === 'string')
        expect(beside).toMatch(/^Campaign finances changed after|^Insufficient|^This is sold/)
      else expect(jobsOf(beside)).toEqual(jobsOf(after))
      expect(coinsOf(after)).toEqual(
        Object.fromEntries(quote?.balances.map((balance) => [balance.purseId, balance.after]) ?? []),
      )
      // New lines are told apart by identity, which relies on an approval keeping the older line
      // objects.
      const booked = after.ledger.filter((line) => !table.ledger.includes(line))
      // No coin may move without a line: 100 copper before and new lines of -30 and +10 have to
      // leave 80.
      expect(sum(Object.values(coinsOf(after)))).toBe(
        sum([...Object.values(coinsOf(table)), ...booked.map(({ copper }) => copper)]),
      )
      // Deliveries and work only move timber between shop, holdings and finished stages, so the
      // total stays the same.
      expect(timber(after)).toBe(timber(table))
      for (const shown of quote?.propertyOperations?.jobs ?? [])
        expect(jobsOf(after).find(({ id }) => id === shown.id)).toMatchObject(shown)
      table = after
    }
  })

  test('come as far in 30 days at once as in 30 single ones', () => {
    const start = randomEstate(new Chance(seed * 104_729), { copper: 1_000_000, hasOrders: false })
    let daily = start
    for (let day = 0; day < 30; day += 1) daily = approve(plan(daily, 1))
    const atOnce = approve(plan(start, 30))
    expect(coinsOf(atOnce)).toEqual(coinsOf(daily))
    expect(atOnce.holdings.toSorted(byId)).toEqual(daily.holdings.toSorted(byId))
    expect(atOnce.journal.propertyOperations).toEqual(daily.journal.propertyOperations)
    // The rules are compared too, so that days carried towards the next due date must agree and
    // not just the coins.
    expect(atOnce.journal.finance?.rules).toEqual(daily.journal.finance?.rules)
  })
})

// Three days of labor for 900 copper make 300 a day, and a day is paid in full or not at all. With
// 600 copper two days are paid, with 599 only one. One coin more brings 599 to the second day, and
// 5,000 more pay for all three, 900.
test.each([
  [600, -1, [600, 300]],
  [599, 1, [300, 600]],
  [599, 5000, [300, 900]],
])('with %i cp, work goes as far as there is money, and %i more holds no reviewed days up', (copper, more, paid) => {
  const jobs = [project({ paidWorkers: 1, recipe: recipe({ laborDays: 3, laborCostCopper: 900 }) })]
  const start = workingMill({ jobs, copper })
  const dice = { id: 'm', kind: 'post', purseId: 'ana', copper: more, summary: 'Dice' } satisfies CommandInput
  const planned = plan(start, 3)
  // The same preview is approved twice, without the dice and after them. What gets paid follows
  // the purse at the time of approval, not at the time of planning.
  const played = [planned, applyCommand(planned, dm, dice)]
  expect(played.map((table) => jobsOf(approve(table))[0]?.paidCopper)).toEqual(paid)
})

test('an evening’s hours are the same ones once there is a coin more to pay their work with', () => {
  // The two amounts lie on either side of what a day's work costs, and the terms must not show the
  // difference.
  const [short, enough] = [299, 300].map((copper) => workingMill({ jobs: [project({ paidWorkers: 1 })], copper }))
  expect(short && hourTerms(short, 24, true)).toEqual(enough && hourTerms(enough, 24, true))
})

test('a preview of an earlier version, with all its copies, is made anew', () => {
  const planned = plan(workingMill({ jobs: [project({ paidWorkers: 1 })] }), 3)
  const pending = pendingDowntime(planned)
  const { purses, holdings, stock, journal } = planned
  const copies = { before: '{}', state: journal.propertyOperations, holdings, stock, fleet: {}, world: journal.world }
  const movement = { id: 'barn-labor-1', purseId: 'ana', copper: 300, summary: 'Property work: Barn (A barn), day 1' }
  const old = { ...copies, movements: [movement], notices: [], characterWorkDays: [] }
  // Only the property part takes the older shape, while the rest stays as just planned, so the
  // refusal below is owed to this part.
  const quote = { ...pending?.quote, propertyOperations: old }
  const finance = { ...journal.finance, downtime: [{ ...pending, quote }] }
  const stored = campaign({ purses, holdings, stock, journal: { ...journal, finance: finance as never } })
  expect(() => approve(stored)).toThrow('Recalculate downtime before approving.')
  // The old preview mustn't hold up play: a purchase still goes through, and a new plan takes its
  // place and finishes the work.
  const bought = applyCommand(stored, dm, { id: 'b', kind: 'buy', purseId: 'fund', stockId: 'beams', quantity: 1 })
  expect(jobsOf(approve(plan(bought, 3)))).toMatchObject([{ status: 'completed' }])
})
