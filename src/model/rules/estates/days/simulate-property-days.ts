import { derivedId } from '../../../base/derived-id.ts'
import { copperToCoins } from '../../../base/money/coins.ts'
import { attempt } from '../../../base/refusal.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { type PropertyOperationsState, readPropertyOperations } from '../../../records/estates/property-operations.ts'
import type { FinanceState } from '../../../records/finance/finance-state.ts'
import type { Balances } from '../../finance/balances.ts'
import { syncEstateFinanceRules } from '../estate-schedules.ts'
import { isAtProperty } from '../property-storage.ts'
import type { EstateDay, EveningHours } from './estate-day.ts'
import { type EstateOutcome, estateOutcome } from './estate-outcome.ts'
import { executeManagerOrder, type SentOrder } from './manager-order.ts'
import { receiveShipment } from './receive-shipment.ts'
import { StoredGoods } from './stored-goods.ts'
import { workOnProject } from './work-on-project.ts'

export interface PropertyDays {
  table: CampaignTable
  /** As the agreements of these days leave them. */
  finance: FinanceState
  /** None for hours within a day. */
  days: number
  /** What is left to spend; what properties take and bring goes off it and into it. */
  balances: Balances
  evening?: EveningHours | undefined
}

/**
 * What some days, or the hours of an evening, make of the campaign's properties: projects, deliveries, letters and
 * standing orders. The same campaign always comes to the same. Nothing where nothing goes on.
 */
export function simulatePropertyDays({
  table,
  finance,
  days,
  balances,
  evening,
}: PropertyDays): EstateOutcome | undefined {
  const stored = readPropertyOperations(table.journal.propertyOperations)
  if (!goesOn(stored, finance.day, days)) return undefined
  const { journal } = table
  const operations = copyOperations(stored)
  const draft: EstateDay['draft'] = {
    purses: table.purses.map((purse) => ({ ...purse, coins: copperToCoins(balances.of(purse.id)) })),
    shops: table.shops.map((shop) => ({ ...shop })),
    stock: table.stock.map((line) => ({ ...line })),
    ledger: [],
    journal: { ...journal, finance: { ...finance, rules: finance.rules.map((rule) => ({ ...rule })) } },
  }
  const run = {
    draft,
    operations,
    goods: new StoredGoods(table.holdings),
    at: 0,
    evening,
    isAt: presenceIn(table),
    notices: [],
    workDays: new Map<string, number>(),
  }
  for (let passed = Math.min(days, 1); passed <= days; passed += 1) {
    const day = finance.day + passed
    passDay({ ...run, day, table: onDay(table, finance, day) }, days > 0)
  }
  syncEstateFinanceRules({ ...run, day: finance.day + days, table }, { mayRefuse: false })
  return estateOutcome(table, stored, run, balances)
}

/** Whether there is anything that these days could move on. */
function goesOn(operations: PropertyOperationsState, today: number, days: number): boolean {
  const { jobs, shipments, letters, standingOrders } = operations
  const isDue = (day: number) => days > 0 && day <= today + days
  return (
    jobs.some(isWorkedOn) ||
    [...shipments, ...letters].some(({ status, dueDay }) => status === 'in-transit' && isDue(dueDay)) ||
    standingOrders.some(({ active, nextDay }) => active && isDue(nextDay))
  )
}

/** What is blocked is tried again every day. */
const isWorkedOn = ({ status }: { status: string }) => status === 'active' || status === 'blocked'

/** Copies of what days change; templates, materials and the like stay the very same. */
function copyOperations(stored: PropertyOperationsState): PropertyOperationsState {
  const copyAll = <T extends object>(records: readonly T[]): T[] => records.map((record) => ({ ...record }))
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

/** The campaign on a later day: prices go by its events. */
function onDay(table: CampaignTable, finance: FinanceState, day: number): CampaignTable {
  return Object.freeze({ ...table, journal: Object.freeze({ ...table.journal, finance: { ...finance, day } }) })
}

/** Who is where, which properties don't change: asked again for every project and day. */
function presenceIn(table: CampaignTable): EstateDay['isAt'] {
  const known = new Map<string, boolean>()
  return (propertyId, purseId) => {
    const question = `${propertyId} ${purseId ?? ''}`
    let answer = known.get(question)
    if (answer === undefined) {
      const property = table.holdings.find(({ id }) => id === propertyId)
      answer = property !== undefined && isAtProperty(table, property, purseId)
      known.set(question, answer)
    }
    return answer
  }
}

function passDay(today: EstateDay, isWhole: boolean): void {
  const { operations, day } = today
  for (const job of operations.jobs.filter(isWorkedOn)) workOnProject(today, job)
  if (!isWhole) return
  const isDue = ({ status, dueDay }: { status: string; dueDay: number }) => status === 'in-transit' && dueDay <= day
  for (const shipment of operations.shipments.filter(isDue)) receiveShipment(today, shipment)
  for (const letter of operations.letters.filter(isDue)) {
    const { id: operationId, propertyId } = letter
    const { isDone, receipt } = carryOut(today, { ...letter, operationId })
    Object.assign(letter, { status: isDone ? 'delivered' : 'blocked', receipt })
    today.notices.push({ propertyId, summary: `Letter: ${receipt}`, ...(!isDone && { isHeld: true }) })
  }
  for (const order of operations.standingOrders.filter(({ active, nextDay }) => active && nextDay <= day)) {
    const { id, propertyId, periodDays } = order
    const ownerId = today.goods.find(propertyId)?.purseId
    const { isDone, receipt } = carryOut(today, { ...order, ownerId, operationId: derivedId(id, `-day-${day}`) })
    Object.assign(order, { active: isDone, receipt, nextDay: day + periodDays })
    if (!isDone) today.notices.push({ propertyId, summary: `Standing order paused: ${receipt}`, isHeld: true })
  }
}

/** What the owner reads of an order: a message comes back whole, and would be too long with its address. */
function carryOut(today: EstateDay, order: SentOrder): { isDone: boolean; receipt: string } {
  const outcome = attempt(() => ({ text: executeManagerOrder(today, order) }))
  const isDone = typeof outcome !== 'string'
  return { isDone, receipt: cutText(isDone ? outcome.text : outcome, 2000) }
}
