/*
 * Ships are taken through whole days and session hours, and the tests look at what they pay, where
 * they end up and what the event log says of them. Most scenarios start from a harbour or sea
 * fixture with a few fields changed, let time pass through a planned and applied downtime, and
 * compare the first vessel and first voyage with sums worked out by hand. Some also ask the
 * forecasting functions beforehand, so that a foretold shortage and the real outcome must agree.
 * The later tables and cases cover readiness to sail, a missing payer and a captain's market
 * order.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { copperToCoins, emptyCoins } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { EstateStaff } from '../../records/estates/estate-staff.ts'
import type { ShipFacility } from '../../records/fleet/ship-facility.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { dm, holding, money } from '../../testing/campaign.ts'
import { corner } from '../../testing/fair.ts'
import { gull, harbour, yard } from '../../testing/ship.ts'
import { atSea, pier } from '../../testing/ship-at-sea.ts'
import { manager, project, recipe } from '../../testing/working-mill.ts'
import { awaitsShip } from '../estates/days/manager-order.ts'
import { economyFingerprint } from '../finance/economy-fingerprint.ts'
import { pendingDowntime } from '../finance/pending-downtime.ts'
import { quoteDowntimeFinances } from '../finance/quote-downtime.ts'
import { characterLocationId } from '../party/character-location.ts'
import { voyageShortages, wholeTravelCost } from './voyage-funds.ts'
import { voyageReadiness } from './voyage-readiness.ts'

const plan = (table: CampaignTable, days: number, id = 'p') =>
  applyCommand(table, dm, { id, kind: 'downtime-plan', name: 'Some days', days })
/** The campaign after days that the DM reviewed. */
function pass(table: CampaignTable, days: number): CampaignTable {
  // Taken from the number of downtimes so far, so that passes in a row get ids of their own.
  const id = `p${table.journal.finance?.downtime.length}`
  return applyCommand(plan(table, days, id), dm, {
    id: `${id}-go`,
    kind: 'downtime-apply',
    downtimeId: id,
    endSession: false,
  })
}
const shipOf = ({ journal }: CampaignTable) => journal.fleet?.vessels[0]
const crossingOf = ({ journal }: CampaignTable) => journal.fleet?.voyages[0]
/**
 * Cuts off as many events as there were before, which holds as long as new ones are added at the
 * end. Events of other properties are dropped.
 */
const told = (table: CampaignTable, before: CampaignTable) =>
  table.journal.events.slice(before.journal.events.length).flatMap((e) => (e.propertyId === 'gull' ? e.summary : []))

const noFunds = 'Insufficient voyage funds, budget or captain spending authority.'

describe('a ship in port', () => {
  const quay = holding({ id: 'quay', purseId: 'fund', kind: 'property', name: 'Quay', locationId: 'docks' })
  // The ship lies in a yard and has daily rates of its own, 10 cp docked and 4 cp stored, so each
  // case below changes only what it is about.
  const inPort = (vessel: Partial<Vessel>, facility: Partial<ShipFacility> = {}) =>
    harbour({
      vessel: { dockedCopper: 10, storedCopper: 4, facilityId: 'yard', ...vessel },
      cargo: [quay],
      fleet: { facilities: [{ ...yard, ...facility }] },
    })

  // The last column is the cost of one day in copper: the ship's own rate plus the fee of the
  // berth. Docked that is 10 + 5, in dry storage 4 + 3, in the yard 4 + 8; only the 10 is left
  // where no fee is due.
  test.each<[string, Partial<Vessel>, Partial<ShipFacility>, number]>([
    ['pays for a berth', {}, {}, 15],
    ['pays nothing to its own owner', {}, { propertyId: 'quay' }, 10],
    ['pays less in dry storage', { mode: 'dry-storage' }, {}, 7],
    ['pays for the yard', { mode: 'shipyard' }, {}, 12],
    ['lies at anchor for nothing', { facilityId: null }, {}, 10],
  ])('%s', (_, vessel, facility, perDay) => {
    const before = inPort(vessel, facility)
    const after = pass(before, 3)
    // Three days at 15 cp, for instance, leave 455 of the 500 cp, and the event names the whole 45
    // cp once instead of day by day.
    expect(money(after, 'fund')).toBe(500 - 3 * perDay)
    expect(after.ledger.at(-1)?.summary).toBe('Finance: Gull: maintenance, storage and provisions')
    expect(told(after, before)).toEqual([`Gull: ${formatCopper(3 * perDay)} paid.`])
  })

  test('says what costs nothing: its crew may still be owed their wages', () => {
    const before = harbour({ vessel: { facilityId: null } })
    expect(told(pass(before, 3), before)).toEqual(['Gull: no maintenance due.'])
  })
})

test('a ship leaves the days in which it was repaired as good as new', () => {
  // Each part lacks 40 hp, but the work below restores just one of them, so the other two must
  // come out as damaged as they went in.
  const components = gull.stats.components.map((part) => ({ ...part, hp: part.maxHp - 40 }))
  const job = project({ propertyId: 'gull', purseId: 'fund', paidWorkers: 1 })
  const work = {
    jobId: job.id,
    propertyId: 'gull',
    facilityId: 'yard',
    effect: { kind: 'repair', componentId: 'hull', hp: 40 },
    recipeFingerprint: canonicalJson(job.recipe),
    applied: false,
  } as const
  const vessel = { mode: 'shipyard', facilityId: 'yard', stats: { ...gull.stats, components } } as const
  const { journal, ...stores } = harbour({ vessel, fleet: { work: [work] } })
  const operations = journal.propertyOperations && { ...journal.propertyOperations, jobs: [job] }
  const after = pass({ ...stores, journal: { ...journal, ...(operations && { propertyOperations: operations }) } }, 2)
  expect(shipOf(after)?.stats.components).toMatchObject([{ hp: 200 }, { hp: 10 }, { hp: 60 }])
  expect(after.journal.fleet?.work).toMatchObject([{ applied: true }])
})

describe('hours of an evening', () => {
  const sessions = [{ id: 's', name: 'Evening', startedAt: 1, startLedgerIds: [] }]
  const advance = (table: CampaignTable, id: string) =>
    applyCommand(table, dm, {
      id,
      kind: 'session-time',
      before: economyFingerprint(table),
      hours: 6,
      rest: 'none',
      purseIds: [],
      allowDowntime: true,
      note: '',
    })

  test('cost a ship their part of the day, down to the minute, and move it nowhere', () => {
    const start = atSea({ vessel: { sailingCopper: 1 }, journal: { sessions } })
    const first = advance(start, 'h1')
    // Six hours at 1 cp a day are 360 of 1,440 parts of a copper: too little to pay, so it is only
    // carried on and no event is written.
    expect([shipOf(first)?.expenseRemainder, money(first, 'fund'), told(first, start)]).toEqual([360, 500, []])
    const after = ['h2', 'h3', 'h4'].reduce(advance, first)
    // The fourth step fills the 1,440 parts, which turns the remainder into one copper paid and
    // sets it back to zero.
    expect([shipOf(after)?.expenseRemainder, money(after, 'fund')]).toEqual([0, 499])
    expect(after.journal.finance?.day).toBe(1)
    // Session hours cost a ship at sea money but bring it no nearer to its port; only downtime
    // days do that.
    expect(crossingOf(after)).toEqual(crossingOf(start))
  })
})

describe('a voyage', () => {
  // At 1,440 minutes a day this takes one full day and 560 minutes of the next, so the ship
  // arrives in the middle of a day.
  const long = { durationMinutes: 2000, destinationFacilityId: 'pier' }

  test('goes on day by day, and comes to port with everyone aboard', () => {
    const start = atSea({ crossing: long })
    const under = pass(start, 1)
    expect(crossingOf(under)).toMatchObject({ status: 'active', elapsedMinutes: 1440, spentCopper: 30 })
    expect(told(under, start)).toEqual(['Gull: 3 sp paid; 1/1.4 downtime days travelled.'])
    const there = pass(under, 1)
    // 560 minutes at sea for 30 cp a day, and 880 in port for 12 cp and the fee of 5 cp.
    expect(crossingOf(there)).toMatchObject({ status: 'arrived', spentCopper: 41, travelExpenseRemainder: 960 })
    // The ship counts the whole day: 16,800 parts at sea and 880 × 17 = 14,960 in port make
    // 31,760, which is 22 cp and 80 over.
    expect(shipOf(there)).toMatchObject({ mode: 'docked', facilityId: 'pier', arrearsCopper: 0, expenseRemainder: 80 })
    expect(money(there, 'fund')).toBe(500 - 30 - 22)
    // Those aboard move with the ship, while mira, who is ashore, stays at the docks.
    expect(['ana', 'ben', 'mira'].map((id) => characterLocationId(there, { id }))).toEqual(['mill', 'mill', 'docks'])
    expect(there.journal.world?.groups?.[0]?.locationId).toBe('mill')
    expect(there.holdings.find(({ id }) => id === 'gull')?.locationId).toBe('mill')
    expect(told(there, under)).toEqual([
      'Gull: 2 sp, 2 cp paid; Arrived through approved downtime.',
      'Gull arrived at Mill; aboard characters and cargo retained.',
    ])
  })

  test('brings people to where there is work for them on the same day', () => {
    const barn = holding({ id: 'barn', purseId: 'fund', kind: 'property', name: 'Barn', locationId: 'mill' })
    // One minute more than a day, so the ship arrives at the very start of the second day.
    const start = atSea({ crossing: { durationMinutes: 1441 } })
    const operations = start.journal.propertyOperations
    const site = { ...operations?.sites[0], propertyId: 'barn', capacityWeight: null }
    const job = project({
      propertyId: 'barn',
      recipe: recipe({ laborDays: 9 }),
      assignments: [{ purseId: 'ben', share: 100 }],
    })
    const table = {
      ...start,
      holdings: [...start.holdings, barn],
      journal: {
        ...start.journal,
        propertyOperations: { ...operations, sites: [...(operations?.sites ?? []), site], jobs: [job] },
      } as typeof start.journal,
    }
    // Three of the four days count 100 each: the day of arrival is already a day of work. Were
    // people moved only after the day's work, this would be 200.
    expect(pass(table, 4).journal.propertyOperations?.jobs).toMatchObject([{ status: 'active', progress: 300 }])
  })

  test('without money stops, and owes for every further day', () => {
    const start = atSea({ crossing: { payerId: 'cleo' } })
    // Only the payer's purse is emptied; the others keep their coins and must not step in.
    const purses = start.purses.map((each) => (each.id === 'cleo' ? { ...each, coins: emptyCoins() } : each))
    const poor = { ...start, purses }
    const first = pass(poor, 1)
    // The day on which the money fails is charged at the docked rate of 12 cp, not the 30 cp of
    // sailing.
    expect(told(first, poor)).toEqual([`Gull: 1 sp, 2 cp unpaid; ${noFunds}`])
    // This is the whole debt, not that of the last two days: 12 cp from the first day and 30 cp
    // for each of the two after it. Once there are arrears, they are the reason for the halt, and
    // the sailing rate applies again.
    const owing = 'Gull: 7 sp, 2 cp unpaid; Settle ship maintenance arrears before sailing.'
    expect(told(pass(first, 2), first)).toEqual([owing])
    // The same three days in one go give one event for each reason, not one for each day.
    expect(told(pass(poor, 3), poor)).toEqual([...told(first, poor), owing])
    const quote = pendingDowntime(plan(poor, 3))?.quote.propertyOperations
    // The quote has to foretell both halts and the full debt before anything is applied.
    expect(quote?.notices.map(({ isHeld }) => isHeld)).toEqual([true, true])
    expect(quote?.unpaidCopper).toBe(72)
  })

  // Two days at sea cost 60 of these 70 cp; a third would need 90, so the ship must lie still
  // until a new period begins.
  const captain = manager({ id: 'cap', propertyId: 'gull', role: 'Captain', budgetCopper: 70, budgetPeriodDays: 3 })
  // The last two columns are the days that pass and the minutes sailed in them. A budget of 89 cp
  // lasts for two days, as the third would bring the total to 90. The captain's allowance comes
  // back, so there the ship sails on seven days of nine.
  test.each<[string, Partial<Voyage>, EstateStaff[], number, number]>([
    ['for good once its budget is spent', { budgetCopper: 89 }, [], 9, 2 * 1440],
    [
      'until its captain may spend again',
      { captainId: 'cap', crewPurseIds: [], budgetCopper: 900 },
      [captain],
      9,
      7 * 1440,
    ],
  ])('stops %s', (_, fields, staff, days, elapsedMinutes) => {
    // Ten days of sailing, more than pass in either case, so arriving can't be what ends the trip.
    const start = atSea({ crossing: { durationMinutes: 14_400, ...fields }, staff })
    const [vessel, voyage] = [shipOf(start), crossingOf(start)]
    // The shortage is foretold from the starting table, before a day has passed.
    expect(vessel && voyage && voyageShortages(start, vessel, voyage)).toHaveLength(1)
    const after = pass(start, days)
    expect(crossingOf(after)).toMatchObject({ elapsedMinutes })
    // At sea, and in port for as long as it lies still.
    expect(money(after, 'fund')).toBe(500 - (elapsedMinutes / 1440) * 30 - (days - elapsedMinutes / 1440) * 12)
    expect(told(after, start)).toEqual([expect.stringContaining('days travelled.'), expect.stringContaining(noFunds)])
  })

  test('comes to its end with what the way costs; a copper less, and it waits until the DM adds that', () => {
    // 3,000 minutes at 30 cp a day come to 62.5 cp. The budget must cover that rounded up, so 63
    // is enough and 62 is not.
    const after = (budgetCopper: number) => pass(atSea({ crossing: { durationMinutes: 3000, budgetCopper } }), 3)
    expect(crossingOf(after(63))).toMatchObject({ status: 'arrived' })
    const held = after(62)
    const [vessel, before] = [shipOf(held), crossingOf(held)]
    if (!vessel || before?.status !== 'blocked') throw new Error('The ship came to port.')
    expect(voyageShortages(held, vessel, before)).toHaveLength(1)
    const resumed = applyCommand(held, dm, {
      id: 'resume',
      kind: 'ship-voyage',
      before,
      voyage: { ...before, status: 'active', budgetCopper: wholeTravelCost(vessel, before) },
    })
    expect(crossingOf(resumed)).toMatchObject({ budgetCopper: 63, message: expect.not.stringContaining(noFunds) })
    // The voyage ends having spent 62 cp, since the last half copper stays in its remainder and
    // isn't booked as spent.
    expect(crossingOf(pass(resumed, 1))).toMatchObject({ status: 'arrived', spentCopper: 62 })
  })

  // Captain of the second ship, with an allowance far above the cost, so that the payer's coins
  // are the only limit.
  const leader = { ...captain, propertyId: 'tern', budgetCopper: 900 }
  // The second column is what the payer needs for three days. Two at sea cost 60 cp; on the third,
  // 120 minutes at 30 cp and 1,320 in port at 17 cp make 26,040 parts, or 18 cp. That is 78 for
  // one ship and twice that for two.
  test.each([
    // Of its third day it lies two hours less than all in port.
    ['comes into a berth', 78, (table: CampaignTable) => table],
    [
      'sails at the same time as another one',
      78 + 78,
      (table: CampaignTable) => withTern(table, { mode: 'sailing' }, { captainId: 'cap', crewPurseIds: [] }),
    ],
  ])('lacks coins just when that was foretold, as it %s', (_, due, change) => {
    const crossing = { durationMinutes: 3000, budgetCopper: 900, payerId: 'cleo', destinationFacilityId: 'pier' }
    // Two slots let both ships into the same berth, so neither can be held up for lack of room.
    const start = change(atSea({ crossing, staff: [leader], fleet: { facilities: [{ ...pier, slots: 2 }] } }))
    // One copper too few and the exact sum: the limit must lie right between them.
    for (const copper of [due - 1, due]) {
      const purses = start.purses.map((each) => (each.id === 'cleo' ? { ...each, coins: copperToCoins(copper) } : each))
      const held = { ...start, purses }
      const [vessel, voyage] = [shipOf(held), crossingOf(held)]
      if (!vessel || !voyage) throw new Error('There is no ship.')
      const voyages = pass(held, 3).journal.fleet?.voyages
      expect(voyages?.every(({ status }) => status === 'arrived')).toBe(copper === due)
      // The difference is 1 or 0 and serves as the number of shortages expected: one when a copper
      // is missing, none when the sum is there.
      expect(voyageShortages(held, vessel, voyage)).toHaveLength(due - copper)
    }
  })

  test('waits for its berth, and goes on as soon as there is one', () => {
    const start = atSea({ crossing: { ...long, durationMinutes: 1440 } })
    // The other ship is docked at the pier from the start, so the voyage is sailed to its end
    // within a day and then finds no slot.
    const waiting = pass(withTern(start, { facilityId: 'pier' }), 2)
    expect(crossingOf(waiting)).toMatchObject({
      status: 'blocked',
      message: 'This facility has no available berth/storage slots.',
    })
    // Keeps only the first vessel, which takes the other one out of the berth. No command resumes
    // the voyage: the next day has to try again by itself.
    const freed = { ...waiting.journal.fleet, vessels: waiting.journal.fleet?.vessels.slice(0, 1) }
    const after = pass({ ...waiting, journal: { ...waiting.journal, fleet: freed as typeof waiting.journal.fleet } }, 1)
    expect(shipOf(after)).toMatchObject({ mode: 'docked', facilityId: 'pier' })
  })
})

/** The same with another ship. */
function withTern(table: CampaignTable, vessel: Partial<Vessel>, crossing?: Partial<Voyage>): CampaignTable {
  // All three are needed to build the second ship, so a table without them fails here and not
  // later in some comparison.
  const { fleet, propertyOperations: operations } = table.journal
  const [first] = fleet?.vessels ?? []
  if (!fleet || !first || !operations) throw new Error('There is no ship.')
  // A full copy of the first ship, docked unless the caller says otherwise; fields passed in come
  // last and win.
  const tern = { ...first, propertyId: 'tern', mode: 'docked', ...vessel } as const
  const ship = holding({ id: 'tern', purseId: 'ana', kind: 'property', name: 'Tern' })
  // The id and property come last, so the caller's fields can't make the copied voyage clash with
  // the first one.
  const voyages = fleet.voyages.map((each) => ({ ...each, ...crossing, id: 'second', propertyId: 'tern' }))
  return {
    ...table,
    holdings: [...table.holdings, tern.mode === 'sailing' ? ship : { ...ship, locationId: 'mill' }],
    journal: {
      ...table.journal,
      fleet: {
        ...fleet,
        vessels: [...fleet.vessels, tern],
        voyages: [...fleet.voyages, ...(crossing ? voyages : [])],
      },
      propertyOperations: {
        ...operations,
        sites: operations.sites.flatMap((site) => [site, { ...site, propertyId: 'tern' }]),
      },
    },
  }
}

const broken = gull.stats.components.map((part) => (part.kind === 'helm' ? { ...part, hp: 0 } : part))
const sailor = (fields: Partial<EstateStaff>) =>
  manager({ id: 'jo', propertyId: 'gull', role: 'Sailor', manager: false, ...fields })
/**
 * One more than the single hand the fixture provides, so each staff case shows whether that person
 * counts as the second.
 */
const twoHands = { stats: { ...gull.stats, minimumCrew: 2 } }
const tooFew = 'The ship needs its minimum paid crew or assigned aboard characters.'
const noCaptain = 'An unattended voyage needs an active, paid captain with manager authority.'
const steward = sailor({ manager: true, role: 'Steward' })
/**
 * Takes all characters off the crew, so that sailing depends on the captain alone.
 */
const alone = { crewPurseIds: [], captainId: 'jo' }

// Each row changes one thing about a voyage that is otherwise ready, and gives the exact answer
// expected. A hand counts by role, must be aboard and is counted once: a first mate doesn't count,
// nor does mira, who is ashore, nor ana, who is crew already.
test.each<[string, Parameters<typeof atSea>[0], string]>([
  ['a crew of one', {}, ''],
  ['a ship in port', { vessel: { mode: 'docked' } }, 'Launch the ship before travel.'],
  [
    'a ship that doesn’t move',
    { vessel: { stats: { ...gull.stats, milesPerDay: 0 } } },
    'The ship needs a positive travel pace.',
  ],
  ['a ship that owes', { vessel: { arrearsCopper: 1 } }, 'Settle ship maintenance arrears before sailing.'],
  [
    'a broken helm',
    { vessel: { stats: { ...gull.stats, components: broken } } },
    'Repair disabled hull, helm or movement components first.',
  ],
  ['crew ashore', { crossing: { crewPurseIds: ['ana', 'mira'] } }, 'Assigned crew characters must remain aboard.'],
  ['one hand too few', { vessel: twoHands }, tooFew],
  ['a sailor', { vessel: twoHands, staff: [sailor({})] }, ''],
  ['a crewman', { vessel: twoHands, staff: [sailor({ role: 'Crewman' })] }, ''],
  ['a first mate', { vessel: twoHands, staff: [sailor({ role: 'First Mate' })] }, tooFew],
  ['a sailor ashore', { vessel: twoHands, staff: [sailor({ npcId: 'mira' })] }, tooFew],
  ['a sailor who is crew already', { vessel: twoHands, staff: [sailor({ npcId: 'ana' })] }, tooFew],
  [
    'nobody but a steward',
    { vessel: { stats: { ...gull.stats, minimumCrew: 0 } }, crossing: alone, staff: [steward] },
    noCaptain,
  ],
  ['nobody but a captain', { crossing: alone, staff: [{ ...steward, role: 'Ship’s Captain' }] }, ''],
  ['a berth that is gone', { crossing: { destinationFacilityId: 'x' } }, 'The destination berth is missing.'],
  ['a berth elsewhere', { crossing: { destinationFacilityId: 'yard' } }, "Travel to the facility's location first."],
  [
    'a private berth',
    { crossing: { destinationFacilityId: 'pier' }, fleet: { facilities: [{ ...pier, public: false }] } },
    'This shipyard is private.',
  ],
])('with %s, a voyage is ready or says why not', (_, fields, reason) => {
  const table = atSea(fields)
  const { fleet, propertyOperations: operations } = table.journal
  const [vessel, crossing] = [fleet?.vessels[0], fleet?.voyages[0]]
  if (!vessel || !crossing || !operations) throw new Error('There is no voyage.')
  expect(voyageReadiness({ table, draft: table as TableDraft, operations }, vessel, crossing)).toBe(reason)
})

test('a ship without a payer is named: of a whole fleet, nobody would find it', () => {
  // The error has to come from the quote itself, before any downtime is planned, and begin with
  // the ship's name.
  expect(() => quoteDowntimeFinances(atSea({ crossing: { payerId: 'gone' } }), 3)).toThrow(
    'Gull: Ship expense payer is missing.',
  )
})

test('a captain buys where the ship comes to, and waits for it until then', () => {
  const order = {
    id: 'order',
    propertyId: 'gull',
    managerId: 'greta',
    order: {
      kind: 'market',
      exchangeId: 'corner',
      commodityId: 'wheat',
      direction: 'buy',
      quantity: 2,
      limitCopper: 30,
    },
    budgetCopper: 60,
    periodDays: 7,
    nextDay: 1,
    active: true,
    receipt: '',
  } as const
  const staff = [manager({ propertyId: 'gull', role: 'Captain' })]
  const { journal, ...stores } = atSea({ staff, crossing: { durationMinutes: 2000 } })
  const { propertyOperations, tradeEconomy } = journal
  // Frozen all the way down, so that passing days must build new records: writing to these would
  // throw.
  const sailing = deepFreeze({
    ...stores,
    journal: {
      ...journal,
      ...(tradeEconomy && { tradeEconomy: { ...tradeEconomy, exchanges: [{ ...corner, locationId: 'mill' }] } }),
      ...(propertyOperations && { propertyOperations: { ...propertyOperations, standingOrders: [order] } }),
    },
  })
  const ordersOf = (table: CampaignTable) => table.journal.propertyOperations?.standingOrders
  const out = pass(sailing, 1)
  // Waiting uses up nothing: the order stays active and due on day 1, so it is tried again the
  // next day.
  expect(ordersOf(out)).toMatchObject([{ active: true, nextDay: 1, receipt: awaitsShip }])
  expect(ordersOf(pass(out, 1))).toMatchObject([
    { active: true, nextDay: 9, receipt: expect.stringMatching(/^Bought/) },
  ])
})
