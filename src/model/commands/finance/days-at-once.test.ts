import { describe, expect, test } from 'vitest'
import { coinsToCopper } from '../../base/money/coins.ts'
import { byId } from '../../base/text.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { debtFromLoanRequest } from '../../records/finance/finance-loan.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { dm, purse } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomEstate } from '../../testing/random/random-estate.ts'
import { randomFleet } from '../../testing/random/random-fleet.ts'

function passDays(table: CampaignTable, days: number): CampaignTable {
  const downtimeId = `days-${table.journal.finance?.day}`
  const planned = applyCommand(table, dm, { id: downtimeId, kind: 'downtime-plan', name: 'Some days', days })
  return applyCommand(planned, dm, { id: `${downtimeId}-go`, kind: 'downtime-apply', downtimeId, endSession: false })
}

/** Schedules and debts of people who run short, and a shop that opens and restocks on its own days. */
function withBusiness(table: CampaignTable, chance: Chance): CampaignTable {
  const who = ['ana', 'ben', 'fund'] as const
  const pick = () => chance.pick(who) ?? 'ana'
  const schedules = Array.from({ length: 6 }, (_, index): FinanceRule => ({
    id: `schedule-${index}`,
    name: `Schedule ${index}`,
    purseId: pick(),
    kind: index % 2 ? 'income' : 'expense',
    copper: 1 + chance.below(300),
    periodDays: 1 + chance.below(20),
    holdingId: '',
    active: true,
    carryDays: 0,
    arrears: index % 2 ? 0 : chance.below(200),
  }))
  const loans = Array.from({ length: 3 }, (_, index) => ({
    ...debtFromLoanRequest({ id: `${index}`, purseId: pick(), copper: 1 + chance.below(3000), note: 'A debt' }),
    rateBps: chance.below(900),
    periodDays: 1 + chance.below(15),
    payment: chance.below(300),
    compound: chance.below(2) === 0,
  }))
  const { propertyOperations: operations, finance = emptyFinance() } = table.journal
  const [holdingId = ''] = operations?.sites.map(({ propertyId }) => propertyId) ?? []
  const [incomeCopper, upkeepCopper, periodDays] = [1 + chance.below(300), 1 + chance.below(60), 1 + chance.below(20)]
  const terms = { tenant: 'Mira', occupied: true, active: true, incomeCopper, upkeepCopper, periodDays, notes: '' }
  const purseId = table.holdings.find(({ id }) => id === holdingId)?.purseId ?? ''
  const tenancy = { name: 'The house', purseId, periodDays, holdingId, active: true, carryDays: 0, arrears: 0 } as const
  const rent = { id: `estate-income-${holdingId}`, kind: 'income', estateOperation: 'rent' } as const
  const upkeep = { id: `estate-expense-${holdingId}`, kind: 'expense', estateOperation: 'upkeep' } as const
  const rules = [
    { ...tenancy, ...rent, copper: incomeCopper },
    { ...tenancy, ...upkeep, copper: upkeepCopper },
  ]
  const schedule = {
    cycleDays: 6,
    openDays: [0, 1, 2, 3, 4],
    restockEveryDays: 4,
    restockQuantity: 9,
    lastRestockDay: 0,
  }
  return {
    ...table,
    purses: table.purses.map((each) => (each.id === 'ben' ? purse({ id: 'ben', copper: chance.below(500) }) : each)),
    shops: table.shops.map((each) => ({ ...each, schedule, merchantPurse: 5, merchantPurseRefill: 60 })),
    stock: table.stock.map((each) => ({ ...each, quantity: 12 })),
    journal: {
      ...table.journal,
      finance: { ...finance, rules: [...finance.rules, ...rules, ...schedules], loans },
      ...(operations && {
        propertyOperations: { ...operations, rentals: [{ propertyId: holdingId, ...terms }] },
      }),
    },
  }
}

/** All that days change, without how they are told. */
function changedBy({ purses, holdings, stock, shops, journal }: CampaignTable) {
  const { finance, propertyOperations, fleet } = journal
  return {
    coins: purses.map(({ id, coins }) => [id, coinsToCopper(coins)]),
    holdings: holdings.toSorted(byId),
    stock,
    shops,
    propertyOperations,
    fleet,
    rules: finance?.rules,
    // Of a loan that is paid back, days count for nothing.
    loans: finance?.loans.map((loan) => (loan.principal + loan.interest > 0 ? loan : { ...loan, carryDays: 0 })),
  }
}

describe.each(Array.from({ length: 12 }, (_, index) => index))('thirty days at once (seed %i)', (seed) => {
  test.each([
    ['properties', (chance: Chance) => randomEstate(chance, { copper: chance.below(20_000), hasOrders: true })],
    ['ships', (chance: Chance) => randomFleet(chance)],
  ])('bring what single ones do: %s', (_, make) => {
    const chance = new Chance(seed * 104_729)
    const start = withBusiness(make(chance), chance)
    let daily = start
    for (let day = 0; day < 30; day += 1) daily = passDays(daily, 1)
    expect(changedBy(passDays(start, 30))).toEqual(changedBy(daily))
  })
})
