import { z } from '../../base/schema.ts'
import { day, storedCopper } from '../fields.ts'
import { openRecord } from '../open-record.ts'

const identity = z.string().min(1).max(200)

/** Proof of ownership that a bought property carries. */
export const deedSchema = openRecord({
  id: identity,
  /** The purchase command. */
  transactionId: identity,
  listingId: identity,
  propertyName: z.string(),
  /** Where the property lay when it was bought. */
  location: z.string(),
  buyerId: identity,
  buyerName: z.string(),
  /** The registered holder: always the purse that holds the property. */
  ownerId: identity,
  ownerName: z.string(),
  /** Up to the last moment that a date can tell. */
  purchasedAt: z.number().min(0).max(8_640_000_000_000_000),
  campaignDay: day,
  unitCopper: storedCopper,
  totalCopper: storedCopper,
  purchasedQuantity: z.int().min(1),
  previousDeedId: identity.optional(),
  transferredAt: z.number().optional(),
  transferId: identity.optional(),
})

export type Deed = z.infer<typeof deedSchema>

/** The deed as it passes to a new owner; who first bought the property, and when, stays on it. */
export function transferDeed(deed: Deed, owner: { id: string; name: string }, transferId: string, at: number): Deed {
  return {
    ...deed,
    id: `${transferId}-deed`,
    previousDeedId: deed.id,
    ownerId: owner.id,
    ownerName: owner.name,
    transferredAt: at,
    transferId,
  }
}
