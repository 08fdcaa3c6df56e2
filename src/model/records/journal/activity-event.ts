import { z } from '../../base/schema.ts'
import { id, time } from '../fields.ts'

export const activityKinds = ['management', 'prices', 'request', 'session'] as const

export type ActivityKind = (typeof activityKinds)[number]

const plainValues = z.record(z.string(), z.union([z.string(), z.number(), z.boolean(), z.null()])).nullable()

/** What an event changed, told field by field. */
export const activityChangeSchema = z.object({
  entity: z.enum(['stock', 'realm', 'shop', 'holding', 'account']),
  entityId: id.optional(),
  before: plainValues,
  after: plainValues,
})

export type ActivityChange = z.infer<typeof activityChangeSchema>

/** One entry of the campaign's history. */
export const activityEventSchema = z.object({
  id,
  at: time,
  summary: z.string().max(500),
  kind: z.enum(activityKinds),
  dmOnly: z.boolean().optional(),
  purseId: id.optional(),
  propertyId: id.optional(),
  factionId: id.optional(),
  shopId: id.optional(),
  locationId: id.optional(),
  listingId: id.optional(),
  npcId: id.optional(),
  change: activityChangeSchema.optional(),
})

export type ActivityEvent = z.infer<typeof activityEventSchema>
