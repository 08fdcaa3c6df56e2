/*
 * Describes a player's request to move a group together with its outcome: `reason` and `decidedAt`
 * may be absent, and the strict object refuses keys it doesn't name.
 */
import { z } from '../../base/schema.ts'
import { id, timestamp, trimmed } from '../fields.ts'
import { dmReasonSchema } from './dm-reason.ts'

/** A player asks to move a group to a location. */
export const partyGroupRequestSchema = z.strictObject({
  id,
  groupId: id,
  purseId: id,
  locationId: id,
  message: trimmed(0, 500).optional(),
  status: z.enum(['pending', 'approved', 'denied', 'withdrawn']),
  reason: dmReasonSchema.optional(),
  createdAt: timestamp,
  decidedAt: timestamp.optional(),
})

export type PartyGroupRequest = z.infer<typeof partyGroupRequestSchema>
