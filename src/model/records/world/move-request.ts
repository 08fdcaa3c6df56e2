import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'
import { squarePositionSchema } from './square-position.ts'
import { timeStamp } from './value-kinds.ts'

/** A player's token move that waits for the DM. */
export const moveRequestSchema = z.strictObject({
  id,
  mapId: id,
  purseId: id,
  tokenId: id,
  before: squarePositionSchema,
  after: squarePositionSchema,
  status: z.enum(['pending', 'approved', 'denied', 'withdrawn', 'cancelled']),
  reason: z.string().max(300).optional(),
  createdAt: timeStamp,
  decidedAt: timeStamp.optional(),
})

export type MoveRequest = z.infer<typeof moveRequestSchema>
