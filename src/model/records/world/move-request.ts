import { z } from '../../base/schema.ts'
import { id, timestamp } from '../fields.ts'
import { squarePositionSchema } from './square-position.ts'

/** A player's token move that waits for the DM. */
export const moveRequestSchema = z.strictObject({
  id,
  mapId: id,
  purseId: id,
  tokenId: id,
  before: squarePositionSchema,
  after: squarePositionSchema,
  /** The other map on which it then stands, if it leaves this one. */
  toMapId: id.optional(),
  status: z.enum(['pending', 'approved', 'denied', 'withdrawn', 'cancelled']),
  reason: z.string().max(300).optional(),
  createdAt: timestamp,
  decidedAt: timestamp.optional(),
})

export type MoveRequest = z.infer<typeof moveRequestSchema>
