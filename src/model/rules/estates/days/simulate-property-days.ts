import { derivedId } from '../../../base/derived-id.ts'
import { createDraft, finishDraft } from '../../../base/draft.ts'
import { copperToCoins } from '../../../base/money/coins.ts'
import { groupBy } from '../../../base/group-by.ts'
import { findById } from '../../../base/index-of-id.ts'
import { attempt } from '../../../base/refusal.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable, TableDraft } from '../../../records/campaign-table.ts'
import { isUnderWork } from '../../../records/estates/property-job.ts'
import { type PropertyOperationsState, readPropertyOperations } from '../../../records/estates/property-operations.ts'
import type { ShopRestockQuote } from '../../../records/finance/downtime-quote.ts'
import type { FinanceState } from '../../../records/finance/finance-state.ts'
import { type FleetState, readFleet } from '../../../records/fleet/fleet-state.ts'
import type { Holding } from '../../../records/items/holding.ts'
import type { Agreements } from '../../finance/agreements.ts'
import type { Balances } from '../../finance/balances.ts'
import { campaignMinute } from '../../finance/campaign-minute.ts'
import { passShopDay } from '../../market/plan-shop-schedules.ts'
import { runShipDay } from '../../fleet/run-ship-day.ts'
import { dueCharacterDowntimes } from '../../party/due-character-downtimes.ts'
import { placementAfterDowntime } from '../../party/placement-after-downtime.ts'
import { storePlacement } from '../../party/store-placement.ts'
import { onTheRoad } from '../../travel/journeys.ts'
import { syncEstateFinanceRules } from '../estate-schedules.ts'
import { isAtProperty } from '../property-storage.ts'
import type { EstateDay, EveningHours, ShipReport } from './estate-day.ts'
import { type EstateOutcome, estateOutcome } from './estate-outcome.ts'
import { awaitsShip, executeManagerOrder, isAwaited, type SentOrder } from './manager-order.ts'
import { receiveShipment } from './receive-shipment.ts'
import { StoredGoods } from './stored-goods.ts'
import { copyAll } from './try-out.ts'
import { workOnProject } from './work-on-project.ts'

interface PropertyDays {
  table: CampaignTable
  finance: FinanceState
  /** None for hours within a day. */
  days: number
  /** What is left to spend; what properties take and bring goes off it and into it. */
  balances: Balances
  evening?: EveningHours | undefined
  /** They are settled each morning. */
  agreements: Agreements
  /** Who departs on the first day works at no property on the others. */
  journeyIds: readonly string[]
  /** What shops restock over these days by themselves. */
  market: readonly ShopRestockQuote[]
}

/**
 * What some days, or the hours of an evening, make of the campaign's properties: ships, projects, deliveries, letters and
 * standing orders. The same campaign always comes to the same. Nothing where nothing goes on. What can't go on says why in
 * its record: one that refused would hold up the days of the whole campaign.
 */
export function simulatePropertyDays({
  table,
  finance,
  days,
  balances,
  evening,
  agreements,
  journeyIds,
  market,
}: PropertyDays): EstateOutcome | undefined {
  const stored = readPropertyOperations(table.journal.propertyOperations)
  const { vessels } = readFleet(table.journal.fleet)
  if (vessels.length === 0 && !goesOn(stored, finance.day, days)) return undefined
  const { journal } = table
  const operations = copyOperations(stored)
  const goods = new StoredGoods(table.holdings)
  const draft: EstateDay['draft'] = {
    purses: table.purses.map((purse) => ({ ...purse, coins: copperToCoins(balances.of(purse.id)) })),
    shops: table.shops.map((shop) => ({ ...shop })),
    stock: table.stock.map((line) => ({ ...line })),
    ledger: [],
    journal: {
      ...journal,
      finance: { ...finance, rules: agreements.rules },
      ...(journal.fleet && { fleet: copyFleet(readFleet(journal.fleet)) }),
    },
  }
  const run = {
    draft,
    operations,
    goods,
    at: 0,
    evening,
    notices: [],
    workDays: new Map<string, number>(),
    shipReports: new Map<string, ShipReport>(),
  }
  const shelves = groupBy(draft.stock, ({ shopId }) => shopId)
  const grounds = { operations, find: (id: string) => goods.find(id) ?? looseGoods(table, id) }
  let [known, isAt] = [table, presenceIn(table, goods)]
  for (let passed = Math.min(days, 1); passed <= days; passed += 1) {
    const day = finance.day + passed
    if (days > 0) {
      balances.takeFrom(draft.purses)
      agreements.passDay(grounds)
      balances.giveTo(draft.purses)
      passShopDay(draft.shops, shelves, day)
    }
    const morning = { ...run, day, table: onDay(known, finance, day), isAt }
    known = runShipDay(morning)
    // Ships brought people somewhere else.
    if (known !== morning.table) isAt = presenceIn(known, goods)
    if (passDay({ ...morning, table: known, isAt }, days > 0)) agreements.lookAgain()
    if (passed === 1 && journeyIds.length > 0) {
      known = onTheRoad(known, journeyIds)
      isAt = presenceIn(known, goods)
    }
    const back = withReturned(known, campaignMinute({ ...finance, day }))
    if (back !== known) isAt = presenceIn(back, goods)
    known = back
  }
  syncEstateFinanceRules({ ...run, day: finance.day + days, table })
  return estateOutcome(table, stored, run, { balances, market })
}

/** Whether there is anything that these days could move on. */
function goesOn(operations: PropertyOperationsState, today: number, days: number): boolean {
  const { jobs, shipments, letters, standingOrders } = operations
  const isDue = (day: number) => days > 0 && day <= today + days
  return (
    jobs.some(isUnderWork) ||
    [...shipments, ...letters].some(({ status, dueDay }) => status === 'in-transit' && isDue(dueDay)) ||
    standingOrders.some(({ active, nextDay }) => active && isDue(nextDay))
  )
}

/** Copies of what days change; templates, materials and the like stay the very same. */
function copyOperations(stored: PropertyOperationsState): PropertyOperationsState {
  return {
    ...stored,
    sites: copyAll(stored.sites),
    jobs: copyAll(stored.jobs),
    staff: copyAll(stored.staff),
    rentals: copyAll(stored.rentals),
    letters: copyAll(stored.letters),
    shipments: copyAll(stored.shipments),
    standingOrders: copyAll(stored.standingOrders),
  }
}

function copyFleet(stored: FleetState): FleetState {
  const { vessels, voyages, work } = stored
  return { ...stored, vessels: copyAll(vessels), voyages: copyAll(voyages), work: copyAll(work) }
}

/** The campaign on a later day: prices go by its events. */
function onDay(table: CampaignTable, finance: FinanceState, day: number): CampaignTable {
  return Object.freeze({ ...table, journal: Object.freeze({ ...table.journal, finance: { ...finance, day } }) })
}

/** The campaign with those in their places again whose time away is over: they work there on the days that are left. */
function withReturned(table: CampaignTable, minute: number): CampaignTable {
  const due = dueCharacterDowntimes(table, minute)
  if (due.length === 0) return table
  const draft = createDraft(table) as TableDraft
  for (const position of due) storePlacement({ draft }, placementAfterDowntime(table, position))
  return finishDraft(draft) as CampaignTable
}

/** Something that lies at no property, and that no day changes. */
function looseGoods({ holdings }: CampaignTable, holdingId: string): Holding | undefined {
  const holding = findById(holdings, holdingId)
  return holding?.custody ? undefined : holding
}

/** Who is where, which only ships change: asked again for every project and day. */
function presenceIn(table: CampaignTable, goods: StoredGoods): EstateDay['isAt'] {
  const known = new Map<string, boolean>()
  return (propertyId, purseId) => {
    const question = `${propertyId} ${purseId ?? ''}`
    let answer = known.get(question)
    if (answer === undefined) {
      const property = goods.find(propertyId)
      answer = property !== undefined && isAtProperty(table, property, purseId)
      known.set(question, answer)
    }
    return answer
  }
}

/** Tells whether contracts, or the property itself, may be others by it. */
function passDay(today: EstateDay, isWhole: boolean): boolean {
  const { operations, day } = today
  const jobs = operations.jobs.filter(isUnderWork)
  for (const job of jobs) workOnProject(today, job)
  const isFinished = jobs.some(({ status }) => status === 'completed')
  if (!isWhole) return isFinished
  const isDue = ({ status, dueDay }: { status: string; dueDay: number }) => status === 'in-transit' && dueDay <= day
  for (const shipment of operations.shipments.filter(isDue)) receiveShipment(today, shipment)
  const letters = operations.letters.filter(isDue)
  for (const letter of letters) {
    const { id: operationId, propertyId } = letter
    const { isDone, receipt } = carryOut(today, { ...letter, operationId })
    Object.assign(letter, { status: isDone ? 'delivered' : 'blocked', receipt })
    today.notices.push({ propertyId, summary: `Letter: ${receipt}`, ...(!isDone && { isHeld: true }) })
  }
  const orders = operations.standingOrders.filter(({ active, nextDay }) => active && nextDay <= day)
  for (const order of orders) {
    const { id, propertyId, periodDays } = order
    if (isAwaited(today, order)) {
      order.receipt = awaitsShip
      continue
    }
    const ownerId = today.goods.find(propertyId)?.purseId
    const { isDone, receipt } = carryOut(today, { ...order, ownerId, operationId: derivedId(id, `-day-${day}`) })
    Object.assign(order, { active: isDone, receipt, nextDay: day + periodDays, ...(!isDone && { held: true }) })
    if (!isDone) today.notices.push({ propertyId, summary: `Standing order paused: ${receipt}`, isHeld: true })
  }
  return isFinished || letters.length > 0 || orders.length > 0
}

/** What the owner reads of an order: a message comes back whole, and would be too long with its address. */
function carryOut(today: EstateDay, order: SentOrder): { isDone: boolean; receipt: string } {
  const outcome = attempt(() => ({ text: executeManagerOrder(today, order) }))
  const isDone = typeof outcome !== 'string'
  return { isDone, receipt: cutText(isDone ? outcome.text : outcome, 2000) }
}
