import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { id, timestamp, trimmed } from '../fields.ts'
import { partyPositionSchema } from './party-position.ts'

export const groupColours = ['green', 'blue', 'amber', 'plum', 'teal', 'red'] as const
export const groupLetters = ['A', 'B', 'C', 'D', 'E', 'F'] as const

/** The id of the group that the others split off from. It has no record of its own. */
export const mainGroupId = 'main'

export const mainGroupLetter = 'A'
export const mainGroupColour = 'green'

/** The main group included. */
export const mostGroups = 6

export type GroupColour = (typeof groupColours)[number]
/** A group that has split off from the party. Merged groups stay as history. */
export const partyGroupSchema = z.strictObject({
  id,
  name: trimmed(1, 60),
  colour: z.enum(groupColours),
  letter: z.enum(groupLetters).optional(),
  status: z.enum(['active', 'merged']),
  locationId: id.nullable(),
  position: partyPositionSchema.optional(),
  hidden: z.boolean().optional(),
  createdAt: timestamp,
  mergedAt: dmOnly(timestamp.optional()),
  mergedInto: dmOnly(id.optional()),
})

export type PartyGroup = z.infer<typeof partyGroupSchema>

/** What the main group is called while the party is split. */
export const mainGroupSchema = z.strictObject({ name: trimmed(1, 60), colour: z.enum(groupColours) })
