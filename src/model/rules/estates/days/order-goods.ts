/*
 * Deals in goods for an owner: tradeStoredGoods buys or sells at an exchange at once,
 * orderSupplies buys at a shop for a later delivery. Both look up the terms first, then hold the
 * cost against the order's budget and the manager's, and only then make the change inside tryOut.
 * The cost is added to the manager's budgetSpentCopper last, so a refusal on the way leaves that
 * sum as it was. What they return is the receipt for the owner.
 */
import { derivedId } from '../../../base/derived-id.ts'
import { findById } from '../../../base/index-of-id.ts'
import { must, refuse } from '../../../base/refusal.ts'
import type { EstateStaff } from '../../../records/estates/estate-staff.ts'
import type { ManagerOrder } from '../../../records/estates/manager-order.ts'
import type { Holding } from '../../../records/items/holding.ts'
import { toldHolding } from '../../items/told-holding.ts'
import { offerOf, unitsText } from '../../trade/exchange-offer.ts'
import { applyExchangeTrade } from '../../trade/exchange-trade.ts'
import { isTradeGoods } from '../../trade/trade-goods.ts'
import { deliveryCost, purchaseDelivery, reviewedSupplier } from '../purchase-delivery.ts'
import { assertWithinBudget, type EstateDay, siteOf } from './estate-day.ts'
import { tryOut } from './try-out.ts'
import { remedied } from '../remedies.ts'

/** What a manager acts on for the owner of a property. */
export interface Mandate {
  today: EstateDay
  property: Holding
  /**
   * Has to be the day's own record and not a copy, as what is spent is counted up on it.
   */
  manager: EstateStaff
  /** What the order itself may cost. */
  budgetCopper: number
  /** Names what comes of it. */
  operationId: string
}

/** Buys into a property's store at an exchange, or sells out of it. */
export function tradeStoredGoods(mandate: Mandate, order: Extract<ManagerOrder, { kind: 'market' }>): string {
  const { today, property, manager, budgetCopper, operationId } = mandate
  const { exchangeId, commodityId, direction, quantity, limitCopper } = order
  const economy = today.draft.journal.tradeEconomy
  // A campaign without a trade economy searches an empty list and ends in the same refusal as an
  // unknown id.
  const exchange = findById(economy?.exchanges ?? [], exchangeId)
  const commodity = findById(economy?.commodities ?? [], commodityId)
  const offer = exchange && offerOf(exchange, commodityId)
  if (!economy || !commodity || !offer) refuse("This manager order's reviewed exchange or commodity is missing.")
  const isPurchase = direction === 'buy'
  // The owner's limit is the highest price for buying and the lowest for selling. At an ask of 30,
  // a limit of 30 buys and one of 29 is refused.
  const price = isPurchase ? offer.askCopper : offer.bidCopper
  must(
    isPurchase ? price <= limitCopper : price >= limitCopper,
    remedied("The seasonal price is outside the owner's authorized limit."),
  )
  // Only a purchase costs anything: 3 units at 30 make 90, while a sale goes through the budget
  // checks with 0.
  const copper = isPurchase ? price * quantity : 0
  const overBudget = remedied('The market order exceeds its authorized spending budget.')
  must(copper <= budgetCopper, overBudget)
  assertWithinBudget(manager, today.day, copper, overBudget)

  const terms = { exchangeId, commodityId, purseId: property.purseId, operationId }
  // A sale names the holding it takes from, so it may need several trades; a purchase is one trade
  // into the property.
  const lots = isPurchase ? [{ propertyId: property.id, quantity }] : lotsToSell(mandate, commodityId, quantity)
  const trader = {
    actor: { role: 'dm', purseIds: [property.purseId] },
    at: today.at,
    manager: { locationId: property.locationId ?? null },
  } as const
  // All lots share one attempt, so a refusal at the second lot ends the whole order and not just
  // that lot.
  tryOut(today, property.id, [property.purseId, exchange.purseId, exchange.id], ({ draft }) => {
    for (const [turn, lot] of lots.entries()) {
      // Every lot needs an id of its own, as each leaves its own receipt; the turn, counted from
      // 0, tells them apart.
      const id = derivedId(operationId, `-trade-${turn}`)
      applyExchangeTrade(asItStands(today, property), draft, { ...terms, ...lot, id }, trader)
    }
  })
  // A sale adds 0 here: what it earns doesn't give the manager more to spend.
  manager.budgetSpentCopper += copper
  return `${isPurchase ? 'Bought' : 'Sold'} ${unitsText(quantity, commodity.unit)} of ${commodity.name} at ${price} cp per unit.`
}

function lotsToSell({ today: { goods }, property }: Mandate, commodityId: string, quantity: number) {
  let missing = quantity
  // Goes through the lots in the order they are stored. For 3 out of two lots of 2, the first
  // gives 2 and leaves 1 missing, and the second gives 1. Once nothing is missing, the smaller
  // number is 0 and later lots drop out.
  const lots = goods.at(property.id).flatMap((lot) => {
    // Goods of another purse may lie in the same store and aren't the owner's to sell.
    const isOffered = lot.purseId === property.purseId && isTradeGoods(lot)
    const sold = isOffered && toldHolding(lot).commodityId === commodityId ? Math.min(lot.quantity, missing) : 0
    missing -= sold
    return sold > 0 ? { holdingId: lot.id, quantity: sold } : []
  })
  must(missing === 0, remedied('The property has insufficient unreserved commodity goods.'))
  return lots
}

/** The campaign for a trade, with the property as the days before left it: a barn may have been built meanwhile. */
function asItStands(today: EstateDay, property: Holding): EstateDay['table'] {
  const { table, operations } = today
  const site = siteOf(today, property.id)
  const { templates } = operations
  // Only this property's site goes in, or none. The stored section may be absent, which leaves its
  // other fields uncertain to TypeScript; hence the cast below.
  const propertyOperations = { ...table.journal.propertyOperations, templates, sites: site ? [site] : [] }
  return {
    ...table,
    holdings: [property],
    journal: { ...table.journal, propertyOperations: propertyOperations as typeof operations },
  }
}

/** Buys materials at a shop that knows the property, to be delivered there. */
export function orderSupplies(mandate: Mandate, order: Extract<ManagerOrder, { kind: 'supply' }>): string {
  const { today, property, manager, budgetCopper, operationId } = mandate
  const { kind: _, ...terms } = order
  // The property and its purse come after the order's terms, so they hold whatever the order says.
  const delivery = { ...terms, propertyId: property.id, purseId: property.purseId }
  must(
    reviewedSupplier(today.operations, delivery),
    'The DM must review this supplier, material and delivery terms before remote orders can execute.',
  )
  // Taken from the draft, so what these days have already bought is gone from the shelf.
  const { stock, shops } = today.draft
  const line = findById(stock, order.stockId) ?? refuse('The selected supply stock is missing.')
  const shop = findById(shops, line.shopId) ?? refuse('The selected supply vendor is missing.')
  // Includes the cart: 4 beams at 30 cp and 25 cp for delivery cost 145 cp.
  const { cost } = deliveryCost(today, delivery, { line, shop })
  const overBudget = remedied('The order exceeds its authorized spending budget.')
  must(cost <= budgetCopper, overBudget)
  assertWithinBudget(manager, today.day, cost, overBudget)

  // The purchase is handed the trial and not today, which keeps its changes within the attempt.
  tryOut(today, property.id, [property.purseId, shop.id, line.id], (trial) =>
    purchaseDelivery(trial, delivery, operationId),
  )
  manager.budgetSpentCopper += cost
  return `Purchased ${order.quantity} ${line.name} for ${cost} cp; delivery due day ${today.day + order.deliveryDays}.`
}
