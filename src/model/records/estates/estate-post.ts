import { z } from '../../base/schema.ts'
import { copper, day, id, key, weight } from '../fields.ts'
import { deliveryDays } from './estate-fields.ts'
import { managerOrderSchema } from './manager-order.ts'

const deliveryStatus = z.enum(['in-transit', 'delivered', 'blocked', 'cancelled'])

/** A letter with an order to a property's manager. */
export const estateLetterSchema = z.strictObject({
  id,
  propertyId: id,
  senderId: id,
  ownerId: id,
  managerId: id,
  /** Where the sender was. */
  originId: id,
  sentDay: day,
  dueDay: day,
  /** The postage. */
  feeCopper: copper,
  /** The money sent along. */
  budgetCopper: copper,
  order: managerOrderSchema,
  status: deliveryStatus,
  receipt: z.string().max(2000),
})

export type EstateLetter = z.infer<typeof estateLetterSchema>

/** Goods on their way to a property. */
export const shipmentSchema = z.strictObject({
  id,
  propertyId: id,
  ownerId: id,
  holdingId: id,
  sentDay: day,
  dueDay: day,
  status: deliveryStatus,
  message: z.string().max(1000),
})

export type Shipment = z.infer<typeof shipmentSchema>

/** A shop's stock line from which a property gets a material. */
export const propertySupplierSchema = z.strictObject({
  id,
  propertyId: id,
  stockId: id,
  materialKey: key,
  deliveryDays,
  deliveryCopper: copper,
  weight,
})

export type PropertySupplier = z.infer<typeof propertySupplierSchema>

export const postalSettingsSchema = z.strictObject({
  feeCopper: copper,
  deliveryDays,
  /** Shops that serve as post offices; `allowTown`: also from a town, not only from a city. */
  offices: z.array(z.strictObject({ shopId: id, allowTown: z.boolean() })).max(500),
})
