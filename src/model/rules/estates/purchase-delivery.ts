/*
 * Buys shop goods that reach a property days later. purchaseDelivery finds the property, the stock
 * line and the shop, settles which commodity the goods count as, and prices the order; then it
 * takes the payment and writes the goods, the shipment and the trade receipt into the draft. The
 * order's id ties these records together. The refusals in its helpers come before the payment, so
 * what they check must stay ahead of payFromAccount.
 */
import { derivedId } from '../../base/derived-id.ts'
import { maxCopper } from '../../base/money/coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PropertySupplier } from '../../records/estates/estate-post.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isLocationWithin } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { creditMerchantPurse } from '../market/merchant-purse.ts'
import { isServiceHolding, stockCategory } from '../market/merchant-buys.ts'
import { quotePurchase } from '../market/quote-purchase.ts'
import { shopTradeObstacle } from '../party/reach.ts'
import { negotiatorFor } from '../prices/negotiator.ts'
import { recordShopTradeReceipt } from '../trade/shop-trade-receipt.ts'
import type { EstateWork } from './estate-work.ts'
import { addInPlaceOfClosed } from './list-room.ts'
import { payFromAccount } from './pay-from-account.ts'
import { canStore } from './property-storage.ts'
import { remedied } from './remedies.ts'

/**
 * The supplier fields are the terms of the order, and reviewedSupplier compares them one by one.
 * The purse both pays and becomes the owner of the goods.
 */
export interface DeliveryOrder extends Pick<
  PropertySupplier,
  'propertyId' | 'stockId' | 'materialKey' | 'deliveryDays' | 'deliveryCopper'
> {
  purseId: string
  quantity: number
}

/** The commodity as which delivered goods count, if they are one; a supplier whose links contradict each other is refused. */
function supplierCommodity(
  { draft, operations }: Pick<EstateWork, 'draft' | 'operations'>,
  line: Pick<StockLine, 'commodityId' | 'tradeExchangeId'>,
  materialKey: string,
): string | undefined {
  const material = operations.materials.find(({ key }) => key === materialKey)
  if (!material) refuse('Choose a DM-reviewed material definition.')
  const { commodities = [], exchanges = [] } = draft.journal.tradeEconomy ?? {}
  // Taking the first two matches is enough to tell none, one and several apart: a second one makes
  // the material's identity ambiguous, and the order is refused.
  const [linked, another] = commodities.filter((commodity) => commodity.materialKey === materialKey)
  must(!another, 'The supplied material has more than one commodity identity. Ask the DM to review its links.')
  // Comparing the two as booleans lets a line have both links or neither; one without the other is
  // refused.
  must(
    Boolean(line.commodityId) === Boolean(line.tradeExchangeId),
    'Supplier activity needs both a reviewed commodity and an exchange.',
  )
  // The commodity named by the stock line goes first, and the one linked to the material stands in
  // if the line names none. With neither, the goods count as no commodity, which is allowed.
  const commodity = line.commodityId ? commodities.find(({ id }) => id === line.commodityId) : linked
  must(commodity || !line.commodityId, "The supplier's reviewed commodity no longer exists.")
  must(
    !line.tradeExchangeId || exchanges.some(({ id }) => id === line.tradeExchangeId),
    "The supplier's reviewed exchange no longer exists.",
  )
  // A commodity has to share the material's unit and may not belong to another material. If the
  // line names commodity A, which has no material, while the material is linked to B, the last
  // condition refuses it.
  const fits =
    !commodity ||
    (commodity.unit === material.unit &&
      (!commodity.materialKey || commodity.materialKey === materialKey) &&
      (!linked || linked.id === commodity.id))
  must(fits, 'The supplier commodity conflicts with the reviewed material or physical unit.')
  return commodity?.id
}

interface Supply {
  line: StockLine
  shop: Shop
}

/** The supplier whose terms the DM reviewed, if these are such terms to the letter. */
export function reviewedSupplier(
  { suppliers }: Pick<EstateWork['operations'], 'suppliers'>,
  order: DeliveryOrder,
): PropertySupplier | undefined {
  // The match is exact, so a delivery charge that differs by one copper finds no supplier, and the
  // goods then go without a reviewed weight.
  const terms = ['propertyId', 'stockId', 'materialKey', 'deliveryDays', 'deliveryCopper'] as const
  return suppliers.find((supplier) => terms.every((term) => supplier[term] === order[term]))
}

/** Buys something at a shop that gets delivered to a property later. Gives back what it cost. */
export function purchaseDelivery(work: EstateWork, order: DeliveryOrder, id: string): number {
  const { draft, goods, operations, day, at } = work
  const { propertyId, purseId, quantity, materialKey, deliveryDays } = order
  const property = goods.find(propertyId)
  if (property?.kind !== 'property' || property.quantity < 1) refuse('This property no longer exists.')
  const { line, shop } = findSupply(work, order, property)
  const commodityId = supplierCommodity(work, line, materialKey)
  // A quantity of null means stock without a limit, which is neither checked here nor lowered
  // below.
  must(line.quantity === null || line.quantity >= quantity, remedied('The supplier no longer has that quantity.'))
  must(deliversTo(work.table, shop, property), "Choose a supplier serving the property's location.")
  const { unit, cost } = deliveryCost(work, order, { line, shop })

  const summary = deliveryText(quantity, line, property)
  const booked = payFromAccount(work, { id, purseId, copper: cost, summary, shopId: shop.id })
  creditMerchantPurse(shop, cost)
  if (line.quantity !== null) line.quantity -= quantity
  // The terms are optional: an order that matches no reviewed supplier still goes through. What a
  // match adds is the weight, and assertStorageCapacity refuses goods of unknown weight where
  // storage is limited.
  const terms = reviewedSupplier(operations, order)
  const holdingId = derivedId(id, '-goods')
  // Custody of kind `transit` keeps the goods out of storageLoad, yet they already name the
  // property, so assertPropertyTransferable counts them as stored goods. The shipment points back
  // to them by holdingId.
  goods.add({
    id: holdingId,
    purseId,
    kind: 'item',
    category: stockCategory(line, shop),
    name: line.name,
    notes: line.notes,
    quantity,
    unitCopper: unit,
    materialKey,
    ...(commodityId && { commodityId }),
    ...(terms && { weight: terms.weight }),
    custody: { kind: 'transit', propertyId, shipmentId: id },
  })
  addInPlaceOfClosed(operations, 'shipments', {
    id,
    propertyId,
    ownerId: purseId,
    holdingId,
    sentDay: day,
    dueDay: day + deliveryDays,
    status: 'in-transit',
    message: 'Purchased goods awaiting delivery; usable only after receipt.',
  })

  // The receipt tells of the goods alone, without the delivery charge: 4 pieces at 250 copper with
  // 50 for delivery cost the purse 1050, while the receipt says 1000.
  const activity = { id, at, line, purseId, direction: 'buy', quantity, copper: unit * quantity } as const
  const receipt = recordShopTradeReceipt(draft, { ...activity, propertyId, operationId: id })
  // Payment and receipt may each be absent, so the ledger line is linked to the receipt if both
  // exist.
  if (booked && receipt) booked.trade = { receiptId: receipt.id, leg: 'owner' }
  return cost
}

/** How the ledger tells of a delivery. */
export const deliveryText = (quantity: number, line: { name: string }, property: { name: string }): string =>
  `Property materials: ${quantity} ${line.name}; delivery to ${property.name}`

/**
 * Line and shop come from the draft, so that lowering the stock and crediting the shop change the
 * draft itself. A missing line leaves the shop undefined too, and both end in the same refusal.
 */
function findSupply({ table, draft, operations }: EstateWork, order: DeliveryOrder, property: Holding): Supply {
  const site = operations.sites.find((candidate) => candidate.propertyId === property.id)
  must(
    site?.enabled && canStore(operations, site),
    'The destination needs active storage or a construction staging site.',
  )
  const line = draft.stock.find(({ id }) => id === order.stockId)
  const shop = draft.shops.find(({ id }) => id === line?.shopId)
  if (!line || !shop || shopTradeObstacle(shop, table) || isServiceHolding(line))
    refuse(remedied('Choose stocked physical goods from an open shop.'))
  return { line, shop }
}

/** Whether a shop sends its carts to a property: one at its own location, or inside it. */
export function deliversTo(
  { journal }: Pick<CampaignTable, 'journal'>,
  shop: Pick<Shop, 'locationId'>,
  { locationId }: Pick<Holding, 'locationId'>,
): boolean {
  // The order of the two locations matters: a shop in a city serves a house in one of its
  // districts, but a shop in the district doesn't serve the whole city. If either has no location,
  // the answer is false.
  return Boolean(
    locationId && shop.locationId && isLocationWithin(readMarket(journal.market), locationId, shop.locationId),
  )
}

/** What a delivery costs whoever pays for it, and what one piece of it does. */
export function deliveryCost(
  { table }: Pick<EstateWork, 'table'>,
  { purseId, quantity, deliveryCopper }: Pick<DeliveryOrder, 'purseId' | 'quantity' | 'deliveryCopper'>,
  { line, shop }: Supply,
): { unit: number; cost: number } {
  // The unit price depends on who negotiates for the paying purse, so the same order can cost two
  // purses different amounts.
  const purse = findById(table.purses, purseId) ?? refuse('The paying account no longer exists.')
  const { unit } = quotePurchase(table, { line, shop, negotiator: negotiatorFor(purse, table.sheets) })
  const cost = unit * quantity + deliveryCopper
  // The charge for delivery is added once, whatever the quantity. The safe integer check also
  // stops fractions and NaN before they reach an account.
  must(Number.isSafeInteger(cost) && cost <= maxCopper, 'This delivery exceeds the supported cost.')
  return { unit, cost }
}
