import { z } from '../../base/schema.ts'
import { id, timestamp } from '../fields.ts'

export const zoneKinds = ['district', 'town', 'city', 'dungeon', 'wilderness', 'region', 'custom'] as const
export const splitRuleKinds = ['block', 'session-end', 'vote'] as const

/** A zone, a location or a map, taken as one place. */
export const placeKeySchema = z
  .string()
  .min(3)
  .max(160)
  .regex(/^(?:zone|loc|map):/, 'A place is a zone, a location or a map.')

export const zoneSchema = z.strictObject({
  id,
  name: z.string().trim().min(1).max(80),
  kind: z.enum(zoneKinds),
  parentZoneId: placeKeySchema.optional(),
  mapIds: z.array(id).max(500).default([]),
  locationIds: z.array(id).max(500).default([]),
  derivedFrom: placeKeySchema.optional(),
  settings: z.strictObject({
    travel: z.enum(['free', 'journey']),
    sizeMiles: z.number().min(0).max(5000).optional(),
    adjacent: z.array(placeKeySchema).max(200).optional(),
    notAdjacent: z.array(placeKeySchema).max(200).optional(),
    splitRule: z.enum([...splitRuleKinds, 'allow']).optional(),
  }),
})

const majority = z.enum(['majority', 'unanimous'])

/** What happens when a move would split the party; a vote of 0 minutes stays open. */
export const splitRuleSchema = z.strictObject({
  rule: z.enum(splitRuleKinds),
  majority,
  minutes: z.union([z.literal(0), z.literal(2), z.literal(5), z.literal(15)]),
})

export type SplitRule = z.infer<typeof splitRuleSchema>

export const defaultSplitRule: Readonly<SplitRule> = { rule: 'vote', majority: 'majority', minutes: 5 }

const seat = z.string().max(150)
const vote = z.enum(['yes', 'no']).nullable()
const voteCount = z.int().min(0)
const square = z.int().min(0).max(199)

/** A move to another zone that waits for the party or the DM. */
export const zoneRequestSchema = z.strictObject({
  id,
  purseId: id,
  seatId: seat,
  fromMapId: id.nullable(),
  toMapId: id,
  at: z.strictObject({ column: square, row: square }),
  fromZone: placeKeySchema,
  toZone: placeKeySchema,
  mode: z.enum(['session-end', 'vote']),
  status: z.enum(['open', 'applied', 'declined', 'withdrawn', 'cancelled', 'failed', 'rejected', 'not-needed']),
  reason: z.string().max(300).optional(),
  createdAt: timestamp,
  deadline: timestamp.optional(),
  majority: majority.optional(),
  votes: z
    .array(z.strictObject({ seatId: seat, vote }))
    .max(20)
    .optional(),
  /** What a player's copy tells in place of the votes. */
  tally: z.strictObject({ yes: voteCount, no: voteCount, waiting: voteCount, mine: vote.optional() }).optional(),
  sessionId: seat.optional(),
  decidedAt: timestamp.optional(),
  groupId: seat.optional(),
  tokenAt: z.string().max(300).optional(),
})

export type Zone = z.infer<typeof zoneSchema>
export type ZoneRequest = z.infer<typeof zoneRequestSchema>
