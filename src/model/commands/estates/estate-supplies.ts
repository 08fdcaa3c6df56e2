/*
 * Handles a property's supplies in three commands: the terms with a supplier, the order of a
 * delivery, and what becomes of a shipment. Supplier terms tie a shop's stock line to a material
 * the property records already define. An order passes its checks on place, authority and shown
 * price before purchaseDelivery carries it out. A shipment that is still open can then be put back
 * in transit or handed to its owner, which closes it.
 */
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { deliveryDays } from '../../records/estates/estate-fields.ts'
import { propertySupplierSchema } from '../../records/estates/estate-post.ts'
import { copper, id, key, quantity } from '../../records/fields.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { isAtProperty } from '../../rules/estates/property-storage.ts'
import { deliveryText, type DeliveryOrder, purchaseDelivery } from '../../rules/estates/purchase-delivery.ts'
import { quotePurchase } from '../../rules/market/quote-purchase.ts'
import { negotiatorFor } from '../../rules/prices/negotiator.ts'
import type { CommandContext } from '../command-context.ts'
import { assertPriceShown } from '../money/shop-trade.ts'
import { latestOf } from '../terms.ts'
import {
  assertMayRule,
  assertOwnAccount,
  defineEstateCommand,
  existingProperty,
  isOpenProperty,
  putRecord,
  usableProperty,
} from './define-estate-command.ts'

const supplierChanged = 'Supplier terms changed. Reload before saving.'

/** The DM agrees to what a property gets from a shop, as which material and on which terms, or ends that. */
export const estateSupplier = defineEstateCommand({
  kind: 'estate-supplier',
  schema: z.object({ supplier: propertySupplierSchema.nullable(), before: propertySupplierSchema.nullable() }),
  // When terms are ended, supplier is null and before tells which property is meant.
  propertyOf: ({ supplier, before }) => (supplier ?? before)?.propertyId,
  describe: () => 'Change a supplier’s terms',
  terms: supplierChanged,
  saves: 'supplier',
  run(work, { supplier, before }) {
    const { context, operations, stored } = work
    // With both records null there is nothing to identify, and the command is refused.
    const { id: supplierId, propertyId } = supplier ?? before ?? refuse(supplierChanged)
    existingProperty(work, propertyId)
    const known = findById(stored.suppliers, supplierId)
    // Ending the terms filters by id, so a supplier that is already gone leaves the list as it was
    // and undefined is returned.
    if (!supplier) {
      operations.suppliers = operations.suppliers.filter((other) => other.id !== supplierId)
      return known
    }
    // Only new or changed terms are checked like this; terms can be ended after their stock line
    // or material has gone.
    must(
      findById(context.before.stock, supplier.stockId) &&
        operations.materials.some((material) => material.key === supplier.materialKey),
      'Choose existing stock and a reviewed material definition.',
    )
    putRecord(operations.suppliers, supplier)
    return known
  },
})

/** The DM buys something for a property that arrives days later. */
export const estateDelivery = defineEstateCommand({
  kind: 'estate-delivery',
  // No player may in the end, but each reads first what to do instead.
  forPlayers: true,
  ringsCoins: true,
  schema: z.object({
    propertyId: id,
    purseId: id,
    stockId: id,
    quantity,
    materialKey: key,
    deliveryDays,
    deliveryCopper: copper,
  }),
  propertyOf: ({ propertyId }) => propertyId,
  describe: () => 'Order supplies for a property',
  // An earlier purchase is alike when the same purse paid for it and its ledger summary equals the
  // text this order would get. The command's own entry is left out.
  alike({ ledger, stock, holdings }, { id: commandId, propertyId, purseId, stockId, quantity: units }) {
    const line = findById(stock, stockId)
    const property = findById(holdings, propertyId)
    const text = line && property && deliveryText(units, line, property)
    return latestOf(ledger, (paid) => paid.id !== commandId && paid.purseId === purseId && paid.summary === text)
  },
  run(work, { id: commandId, kind: _, ...order }) {
    const { context } = work
    const property = usableProperty(work, order.propertyId)
    assertOwnAccount(work, order.purseId)
    // This stands before assertMayRule so that a player elsewhere reads about going there or
    // writing to the manager. A player at the property gets past it and meets the next check.
    must(
      context.actor.role === 'dm' || isAtProperty(context.before, property, undefined, context.actor),
      'Place delivery orders at the property, or send a pre-approved supply order to its manager by post.',
    )
    assertMayRule(work)
    assertDeliveryPriceShown(context, order)
    purchaseDelivery(work, order, commandId)
  },
})

/**
 * Quotes the price for this purse's negotiator from the state before the command and holds it
 * against the price that was shown.
 */
function assertDeliveryPriceShown(context: CommandContext, { stockId, purseId }: DeliveryOrder): void {
  const { before } = context
  const line = findById(before.stock, stockId)
  const shop = line && findById(before.shops, line.shopId)
  const purse = findById(before.purses, purseId)
  // Without a stock line, shop or purse there is no price to compare, so the order goes on to
  // purchaseDelivery unchecked here.
  if (!shop || !purse) return
  const offer = { line, shop, negotiator: negotiatorFor(purse, before.sheets) }
  assertPriceShown(context, offer, quotePurchase(before, offer))
}

/** What couldn't be delivered is sent once more, or taken back by whoever owns it. */
export const estateShipment = defineEstateCommand({
  kind: 'estate-shipment',
  forPlayers: true,
  schema: z.object({ shipmentId: id, action: z.enum(['retry', 'return']), override: z.boolean().default(false) }),
  // The command carries no property id, so it is looked up through the shipment; an unknown
  // shipment gives undefined.
  propertyOf: ({ shipmentId }, { propertyOperations }) =>
    findById(propertyOperations?.shipments ?? [], shipmentId)?.propertyId,
  describe: ({ action }) => (action === 'retry' ? 'Send property supplies again' : 'Return property supplies'),
  run(work, { shipmentId, action, override }) {
    const { context, operations, goods, day } = work
    const shipment = operations.shipments.find((candidate) => candidate.id === shipmentId)
    if (!shipment || !isOpenRecord('shipments', shipment) || !isOpenProperty(work, shipment.propertyId))
      refuse('This shipment is closed.')
    const property = existingProperty(work, shipment.propertyId)
    // A return without override needs no ruling, but it has to pass the ownership and location
    // checks further down.
    if (override || action === 'retry') assertMayRule(work)
    if (action === 'retry') {
      const message = 'Delivery will be retried during the next approved downtime.'
      // A retry on day 12 sets the due day to 12, with no new delivery time added. Goods and coins
      // are not touched.
      Object.assign(shipment, { status: 'in-transit', dueDay: day, message })
      return
    }
    assertOwnAccount(work, shipment.ownerId)
    must(
      override || isAtProperty(context.before, property, undefined, context.actor),
      'Retrieve a failed delivery at its destination, or ask the DM for an override.',
    )
    const lot = goods.find(shipment.holdingId) ?? refuse('The shipment goods are missing.')
    // Without custody the lot is no longer held for the delivery. Its purseId is not changed here,
    // so ownership stays as it was.
    delete lot.custody
    Object.assign(shipment, {
      status: 'cancelled',
      message: 'Goods retrieved; purchase and postage are not refunded.',
    })
  },
})
