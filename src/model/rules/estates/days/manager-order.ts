/*
 * Carries out what an owner ordered of a property's manager, and turns it into the text the owner
 * reads. executeManagerOrder checks ownership, site, manager, duty and budget, then packs them
 * into a Mandate for the handler of the order's kind. Trades and supplies go on to order-goods.ts;
 * the other kinds are answered here, by changing the day's own records in place or by only reading
 * them. An order that can't be done ends in refuse or must, so a handler has to finish its checks
 * before its first assignment.
 */
import { must, refuse } from '../../../base/refusal.ts'
import { findById } from '../../../base/index-of-id.ts'
import { countOf } from '../../../base/text.ts'
import { dutyFor, type ManagerOrder } from '../../../records/estates/manager-order.ts'
import { isUnderWork } from '../../../records/estates/property-job.ts'
import { readMarket } from '../../../records/places/market-state.ts'
import { exchangeServes } from '../../trade/exchange-reach.ts'
import { assertWithinBudget, type EstateDay, isActingManager, runsByItself, siteOf } from './estate-day.ts'
import { type Mandate, orderSupplies, tradeStoredGoods } from './order-goods.ts'
import { remedied } from '../remedies.ts'

/**
 * Narrows the union to the one order of that kind, just as the switch in executeManagerOrder does
 * before it calls a handler.
 */
type OrderOf<Kind extends ManagerOrder['kind']> = Extract<ManagerOrder, { kind: Kind }>

/** An order on its way to a manager. */
export interface SentOrder {
  propertyId: string
  managerId: string
  order: ManagerOrder
  /**
   * Limits this order alone; the manager's own budget is held against the cost besides.
   */
  budgetCopper: number
  /** Whose property it was when the order was given. */
  ownerId: string | undefined
  /** Names what comes of it. */
  operationId: string
}

/** Of a ship's order to trade where it isn't. */
export const awaitsShip = 'Waits until the ship is there.'

/** Whether a ship is somewhere else than where its captain is to trade: it comes by again. */
export function isAwaited(today: EstateDay, { propertyId, order }: Pick<SentOrder, 'propertyId' | 'order'>): boolean {
  const { market, fleet, tradeEconomy } = today.draft.journal
  if (order.kind !== 'market' || !fleet?.vessels.some((vessel) => vessel.propertyId === propertyId)) return false
  // An exchange that doesn't exist gives false in the end, not a wait without end: the order then
  // goes on to tradeStoredGoods, which refuses it for the missing exchange.
  const exchange = findById(tradeEconomy?.exchanges ?? [], order.exchangeId)
  const place = today.goods.find(propertyId)?.locationId ?? null
  return exchange !== undefined && !exchangeServes(readMarket(market), exchange, place)
}

/** Lets a property's manager carry out an order, whole or not at all. Gives back what the owner reads of it. */
export function executeManagerOrder(today: EstateDay, sent: SentOrder): string {
  const { propertyId, managerId, order, budgetCopper, ownerId, operationId } = sent
  const property = today.goods.find(propertyId)
  const site = siteOf(today, propertyId)
  const manager = today.operations.staff.find((member) => member.id === managerId && member.propertyId === propertyId)
  // The purse that has the property now must be the one that gave the order, so an order lapses
  // once the property changes hands. Kept as a const, the condition also tells TypeScript that the
  // property is there after the refusal.
  const isReady = property && property.purseId === ownerId && site?.enabled && runsByItself(today, site)
  if (!isReady || !manager || !isActingManager(today, manager))
    refuse(remedied('Current ownership, manager or wage requirements block this order.'))
  must(manager.duties.includes(dutyFor[order.kind]), remedied('The manager is not authorized for this duty.'))
  // Asked with a cost of 0 for orders of every kind; the goods orders ask again once they know
  // their real cost.
  assertWithinBudget(manager, today.day, 0, '')
  const mandate = { today, property, manager, budgetCopper, operationId }
  switch (order.kind) {
    case 'market':
      return tradeStoredGoods(mandate, order)
    case 'supply':
      return orderSupplies(mandate, order)
    case 'project':
      return switchProject(mandate, order)
    case 'staff':
      return switchStaff(mandate, order)
    case 'rent':
      return switchRent(mandate, order)
    case 'message':
      // Changes nothing: the text only comes back in the receipt, at its full length.
      return `Delivered to ${manager.name}: ${order.text}`
    case 'report':
      return report(mandate)
  }
}

function switchProject({ today: { operations }, property }: Mandate, order: OrderOf<'project'>): string {
  const job = operations.jobs.find(({ id, propertyId }) => id === order.jobId && propertyId === property.id)
  if (!job || !(isUnderWork(job) || job.status === 'paused'))
    refuse('Only already approved projects may be managed by letter.')
  // Looks at the jobs of all properties, since a worker has one day to share among them. Paused
  // jobs take none of it, except the one being switched, which is counted as if it ran. With 10
  // for Ana on a running barn, resuming a roof with 91 makes 101 and is refused.
  const booked = operations.jobs.flatMap((other) => (other === job || isUnderWork(other) ? other.assignments : []))
  const bookedShare = (purseId: string) =>
    booked.reduce((sum, each) => (each.purseId === purseId ? sum + each.share : sum), 0)
  // Pausing only frees time and so skips the count; a sum of exactly 100 still fits.
  must(
    !order.active || job.assignments.every(({ purseId }) => bookedShare(purseId) <= 100),
    'The worker is already booked for a full downtime day.',
  )
  job.status = order.active ? 'active' : 'paused'
  delete job.held
  return `${job.name}: ${job.status}.`
}

function switchStaff({ today: { operations }, property }: Mandate, order: OrderOf<'staff'>): string {
  const member = operations.staff.find(({ id, propertyId }) => id === order.staffId && propertyId === property.id)
  // A member who isn't found has an undefined status, which is neither of the two, and so meets
  // the same refusal.
  if (member?.status !== 'active' && member?.status !== 'paused')
    refuse('Only reviewed existing contracts may be activated or paused.')
  // Managers may pause themselves by this: whether they can act was settled before the order came
  // here.
  member.status = order.active ? 'active' : 'paused'
  return `${member.name}: ${member.status}; wage changes take effect after this downtime receipt.`
}

function switchRent({ today: { operations }, property }: Mandate, order: OrderOf<'rent'>): string {
  const rental = operations.rentals.find(({ propertyId }) => propertyId === property.id)
  // Terms are never made up here; an order can only switch a rental that exists.
  if (!rental) refuse('The DM must approve tenancy terms first.')
  rental.active = order.active
  return `Rental management ${order.active ? 'enabled' : 'paused'}; financial schedules update for the next approved period.`
}

function report({ today: { operations, goods }, property }: Mandate): string {
  const isHere = ({ propertyId }: { propertyId: string }) => propertyId === property.id
  // Adds up quantities, not lots: a single lot of 8 timber is told as 8 stored items.
  const stored = goods.at(property.id).reduce((sum, { quantity }) => sum + quantity, 0)
  const ongoing = operations.jobs.filter((job) => isHere(job) && isUnderWork(job)).length
  const staff = operations.staff.filter((member) => isHere(member) && member.status === 'active').length
  return `${property.name}: ${countOf(stored, 'stored item')}; ${countOf(ongoing, 'ongoing project')}; ${staff} active staff.`
}
