/*
 * Checks that thirty days approved in one go leave a campaign as thirty single days do. A seeded
 * `Chance` makes a table of properties or ships, and `withBusiness`, `withJourney` and
 * `withPilgrim` add debts, a journey and an absent character in turn. Both runs start from that
 * one table and go through `passDays`, and `changedBy` picks out what is compared.
 */
import { describe, expect, test } from 'vitest'
import { coinsToCopper } from '../../base/money/coins.ts'
import { byId } from '../../base/text.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { debtFromLoanRequest } from '../../records/finance/finance-loan.ts'
import type { FinanceRule } from '../../records/finance/finance-rule.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Journey } from '../../records/party/journey.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { journeysOf } from '../../rules/travel/journeys.ts'
import { dm, position, purse } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomEstate } from '../../testing/random/random-estate.ts'
import { randomFleet } from '../../testing/random/random-fleet.ts'

function passDays(table: CampaignTable, days: number): CampaignTable {
  // The day counter makes the id a new one on each call, since the days approved before have moved
  // it on.
  const downtimeId = `days-${table.journal.finance?.day}`
  // Takes the first journey that is under way or still planned. Once there is none, `journeyId` is
  // undefined and the plan gets no such key.
  const [journeyId] = journeysOf(table).flatMap(({ id, status }) =>
    status === 'active' || status === 'planned' ? id : [],
  )
  const plan = { kind: 'downtime-plan', name: 'Some days', days, ...(journeyId && { journeyId }) } as const
  const planned = applyCommand(table, dm, { id: downtimeId, ...plan })
  return applyCommand(planned, dm, { id: `${downtimeId}-go`, kind: 'downtime-apply', downtimeId, endSession: false })
}

/** Schedules and debts of people who run short, and a shop that opens and restocks on its own days. */
function withBusiness(table: CampaignTable, chance: Chance): CampaignTable {
  const who = ['ana', 'ben', 'fund'] as const
  const pick = () => chance.pick(who) ?? 'ana'
  // Schedules with an odd index are income and start without arrears. The even ones are expenses,
  // which may already be behind when the days begin.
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
  // A rate or a payment can come out as 0, and a loan may compound or not, so the seeds reach
  // these edge cases as well.
  const loans = Array.from({ length: 3 }, (_, index) => ({
    ...debtFromLoanRequest({ id: `${index}`, purseId: pick(), copper: 1 + chance.below(3000), note: 'A debt' }),
    rateBps: chance.below(900),
    periodDays: 1 + chance.below(15),
    payment: chance.below(300),
    compound: chance.below(2) === 0,
  }))
  const { propertyOperations: operations, finance = emptyFinance() } = table.journal
  // A table without `operations` gets the fallback id here, and no rentals are added to it below.
  const [holdingId = ''] = operations?.sites.map(({ propertyId }) => propertyId) ?? []
  // Drawn once, so that the rental and its two schedules carry the same amounts and the same
  // period.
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
  // Closed on one day of six and restocked every fourth, so the two rhythms shift against each
  // other and meet in the same way only every twelve days. Thirty days hold that round twice and
  // half of a third.
  const schedule = {
    cycleDays: 6,
    openDays: [0, 1, 2, 3, 4],
    restockEveryDays: 4,
    restockQuantity: 9,
    lastRestockDay: 0,
  }
  // Ben starts with less than 500 copper, so that he can run short of what his schedules and loans
  // ask.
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

/**
 * A party that is on the road, or departs on the first day. Who pays for it pays for nothing else: what a journey costs
 * comes after all else of the same days, so that ships and debts of the last of them would leave less for its first.
 */
function withJourney(table: CampaignTable, chance: Chance): CampaignTable {
  // This one draw settles several things that belong together. A party on the road has frozen
  // terms, no current location and a guide who may run out of money; one that has yet to depart
  // has no frozen terms and a guide with 100,000 copper.
  const isAway = chance.below(2) === 0
  // A mile has 5,280 feet, so a tile is 12 miles wide and the ten columns make 120 miles.
  const grid = mapGridSchema.parse({ columns: 10, rows: 10, feetPerTile: 12 * 5280 })
  const land = { id: 'land', name: 'The land', image: '/art/land.webp', locationId: null, visible: true, grid }
  // At 1,440 minutes a day, 60,000 are a little under 42 days: a frozen journey may end within the
  // thirty days or outlast them.
  const durationMinutes = 1 + chance.below(60_000)
  const journey: Journey = {
    id: 'way',
    status: isAway ? 'active' : 'planned',
    requestedBy: 'dm',
    message: '',
    mapId: 'land',
    points: [0.05, 0.95].map((x) => ({ x, y: 0.05 })),
    legs: [{ environment: 'Roads' }],
    originLocationId: null,
    destinationLocationId: null,
    pace: { preset: 'custom', milesPerDay: 1 + chance.below(30) },
    forcedMarchHours: 0,
    costs: { rations: true, mounts: false, payerId: 'guide', mountHoldingIds: [] },
    ...(isAway && {
      frozen: { durationMinutes, travellerIds: ['ana'], unitCopper: { rations: 1 + chance.below(9), mounts: 0 } },
    }),
    elapsedMinutes: 0,
    decidedAt: 1,
    downtimeIds: [],
    createdAt: 1,
  }
  const { world = emptyWorld(), market = emptyMarket() } = table.journal
  const maps = [{ ...land, anchors: [], markers: [] }]
  return {
    ...table,
    // Nobody departs without the money for the whole way.
    purses: [...table.purses, purse({ id: 'guide', copper: isAway ? chance.below(200) : 100_000 })],
    journal: {
      ...table.journal,
      world: { ...world, maps, journeys: [journey] },
      ...(isAway && { market: { ...market, currentLocationId: null } }),
    },
  }
}

/** Ana is somewhere else for some of the days, or comes to work only for these. */
function withPilgrim(table: CampaignTable, chance: Chance): CampaignTable {
  const { world = emptyWorld() } = table.journal
  const [there, back] = chance.below(2) ? ['mill', 'port'] : ['port', 'mill']
  // The stay lasts 1 to 20 whole days, shorter than the thirty that pass, so her return falls
  // among them.
  const finishMinute = (1 + chance.below(20)) * 1440
  const downtime = { id: 'away', name: 'Away', startedMinute: 0, finishMinute, returnInParty: false }
  const ana = position({ inParty: false, locationId: there, downtime: { ...downtime, returnLocationId: back } })
  // Ana's former position is taken out first, so that the list doesn't hold two of them.
  const characterPositions = [...world.characterPositions.filter(({ purseId }) => purseId !== 'ana'), ana]
  return { ...table, journal: { ...table.journal, world: { ...world, characterPositions } } }
}

/** All that days change, without how they are told. */
function changedBy({ purses, holdings, stock, shops, journal }: CampaignTable) {
  const { finance, propertyOperations, fleet, world } = journal
  // Receipts, ledger and events stay out, because thirty approvals write more of them than one.
  // Coins are compared by their worth in copper, whichever coins make it up, and holdings are
  // sorted so that their order doesn't count. A journey's `downtimeIds` are dropped, as the two
  // runs plan under different ids.
  return {
    coins: purses.map(({ id, coins }) => [id, coinsToCopper(coins)]),
    holdings: holdings.toSorted(byId),
    stock,
    shops,
    propertyOperations,
    fleet,
    way: journeysOf({ journal }).map(({ downtimeIds: _, ...journey }) => journey),
    partyPosition: world?.partyPosition,
    places: world?.characterPositions,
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
    // The maker and all three helpers draw from this one `Chance`, so the order of their calls is
    // part of what a seed stands for. A draw added early on changes all the later ones.
    const chance = new Chance(seed * 104_729)
    const start = withPilgrim(withJourney(withBusiness(make(chance), chance), chance), chance)
    let daily = start
    // Each day is planned on the table that the day before left, so carried days, arrears and part
    // payments have to last from one approval to the next.
    for (let day = 0; day < 30; day += 1) daily = passDays(daily, 1)
    expect(changedBy(passDays(start, 30))).toEqual(changedBy(daily))
  })
})
