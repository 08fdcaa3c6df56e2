import { z } from '../../base/schema.ts'
import { id, quantity } from '../fields.ts'
import { claimedBy, lootChoice } from './loot-claims.ts'

export const shownItemName = z.string().max(200)

/** What the event of a claim tells. */
export const lootClaimNoteSchema = z.strictObject({
  holdingId: id,
  purseId: id,
  name: shownItemName,
  choice: lootChoice,
  previous: lootChoice.nullable(),
  by: claimedBy,
})

/** What the event tells when an item goes into the pool or leaves it. */
export const lootPoolNoteSchema = z.strictObject({
  holdingId: id,
  name: shownItemName,
  quantity,
  pooled: z.boolean(),
  source: z.enum(['encounter', 'add-loot', 'dm']).optional(),
  /** The award that brought it. */
  receiptId: id.optional(),
})
