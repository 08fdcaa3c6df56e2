import { z } from '../../base/schema.ts'
import { id, timestamp } from '../fields.ts'
import { partyPositionSchema } from './party-position.ts'

export const groupColours = ['green', 'blue', 'amber', 'plum', 'teal', 'red'] as const
export const groupLetters = ['A', 'B', 'C', 'D', 'E', 'F'] as const

/** The id under which the part of the party that nobody split off is known. */
export const mainGroupId = 'main'

const groupName = z.string().trim().min(1).max(60)
const colour = z.enum(groupColours)

/** What the DM answered, and whether the player reads it. */
export const dmReasonSchema = z.strictObject({ text: z.string().trim().max(500), showToPlayer: z.boolean() })

/** A part of the party that went its own way; once merged it stays as history. */
export const partyGroupSchema = z.strictObject({
  id,
  name: groupName,
  colour,
  letter: z.enum(groupLetters).optional(),
  status: z.enum(['active', 'merged']),
  locationId: id.nullable(),
  position: partyPositionSchema.optional(),
  hidden: z.boolean().optional(),
  createdAt: timestamp,
  mergedAt: timestamp.optional(),
  mergedInto: id.optional(),
})

export const mainGroupSchema = z.strictObject({ name: groupName, colour })

export const partyGroupRequestSchema = z.strictObject({
  id,
  groupId: id,
  purseId: id,
  locationId: id,
  message: z.string().trim().max(500).optional(),
  status: z.enum(['pending', 'approved', 'denied', 'withdrawn']),
  reason: dmReasonSchema.optional(),
  createdAt: timestamp,
  decidedAt: timestamp.optional(),
})

export type PartyGroup = z.infer<typeof partyGroupSchema>
export type MainGroup = z.infer<typeof mainGroupSchema>
export type PartyGroupRequest = z.infer<typeof partyGroupRequestSchema>
