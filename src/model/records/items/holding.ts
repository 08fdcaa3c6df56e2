import { z } from '../../base/schema.ts'
import { checkedLater, id, image, key, storedCopper, storedId, time, weight } from '../fields.ts'
import { deedSchema } from '../property/deed.ts'
import { propertyParticularsSchema } from '../property/property-particulars.ts'
import type { ItemUses } from './item-uses.ts'
import { unidentifiedCoverSchema } from './unidentified-cover.ts'

/** The goods lie in a property's storage, or are on their way. */
const custodySchema = z.strictObject({
  kind: z.enum(['property', 'transit']),
  propertyId: storedId,
  shipmentId: storedId.optional(),
})

/** The item lies in the treasure pool. */
const poolMarkSchema = z.strictObject({
  at: time,
  source: z.enum(['encounter', 'add-loot', 'dm']),
  encounterId: id.optional(),
  receiptId: id.optional(),
})

/** An item or a property that one purse holds. */
export const holdingSchema = z.object({
  id: storedId,
  purseId: storedId,
  name: z.string(),
  kind: z.enum(['item', 'property']),
  quantity: z.int().min(0),
  unitCopper: storedCopper,
  notes: z.string(),
  category: z.string().max(80).optional(),
  weight: weight.optional(),
  equipped: z.boolean().optional(),
  image: image.optional(),
  service: z.boolean().optional(),
  /** A player entered the value and the DM has not confirmed it: barter does not trust it. */
  valueSource: z.literal('player').optional(),
  commodityId: key.optional(),
  materialKey: key.optional(),
  custody: custodySchema.optional(),
  reservedFor: id.optional(),
  locationId: id.optional(),
  property: propertyParticularsSchema.optional(),
  deed: deedSchema.optional(),
  pool: poolMarkSchema.optional(),
  unidentified: unidentifiedCoverSchema.optional(),
  requiresAttunement: checkedLater<string>(),
  attuned: checkedLater<true>(),
  uses: checkedLater<ItemUses>(),
})

export type Holding = z.infer<typeof holdingSchema>
export type Custody = z.infer<typeof custodySchema>
