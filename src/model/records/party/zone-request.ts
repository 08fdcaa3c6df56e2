import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { id, timestamp } from '../fields.ts'
import { squareIndex } from '../world/square-position.ts'
import { voteMajorities } from './split-rule.ts'
import { placeKeySchema } from './zone.ts'

const seatId = z.string().max(150)
/** Null: not yet cast. */
const vote = z.enum(['yes', 'no']).nullable()
const count = z.int()

/** A move to another zone that waits for the party's vote or the DM. */
export const zoneRequestSchema = z.strictObject({
  id,
  purseId: id,
  seatId,
  fromMapId: id.nullable(),
  toMapId: id,
  /** The square asked for. */
  at: z.strictObject({ column: squareIndex, row: squareIndex }),
  fromZone: placeKeySchema,
  toZone: placeKeySchema,
  mode: z.enum(['session-end', 'vote']),
  status: z.enum(['open', 'applied', 'declined', 'withdrawn', 'cancelled', 'failed', 'rejected', 'not-needed']),
  reason: z.string().max(300).optional(),
  createdAt: timestamp,
  deadline: timestamp.optional(),
  majority: z.enum(voteMajorities).optional(),
  votes: z.array(z.strictObject({ seatId, vote })).max(20).optional(),
  /** The count that a player's copy shows in place of the votes. */
  tally: z.strictObject({ yes: count, no: count, waiting: count, mine: vote.optional() }).optional(),
  sessionId: z.string().max(150).optional(),
  decidedAt: timestamp.optional(),
  groupId: dmOnly(z.string().max(150).optional()),
  /** Where the token stood when the player asked. */
  tokenAt: dmOnly(z.string().max(300).optional()),
})

export type ZoneRequest = z.infer<typeof zoneRequestSchema>
