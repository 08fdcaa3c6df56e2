import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { id, trimmed } from '../fields.ts'
import { laterField } from '../later-field.ts'

/** A timed absence from the party. Its minutes count from the start of day 0. */
const characterDowntimeSchema = z.strictObject({
  id,
  name: trimmed(1, 200),
  startedMinute: z.int().min(0),
  finishMinute: z.int().min(0),
  returnInParty: z.boolean(),
  returnLocationId: id.nullable(),
  returnGroupId: id.optional(),
})

export type CharacterDowntime = z.infer<typeof characterDowntimeSchema>

export const characterPositionSchema = z.strictObject({
  purseId: id,
  /** The ship the character is aboard, and whether it goes back to the party: readers fill these in, nobody stores them. */
  shipId: id.optional(),
  shipReturnInParty: z.boolean().optional(),
  inParty: z.boolean(),
  locationId: id.nullable(),
  /** Players see the character; a hidden one's sheet is closed to them. */
  visible: z.boolean(),
  /** Players may open the sheet of a character that the DM runs. */
  sheetVisible: z.boolean(),
  /** The group split off from the party that the character travels with. */
  groupId: id.optional(),
  downtime: dmOnly(characterDowntimeSchema.optional()),
  /** Only in a player's copy: the character can be met nowhere. */
  away: z.literal(true).optional(),
  /** Only in a player's copy: the ship that an own character is aboard, which may be somebody else's. */
  shipName: laterField(z.string().optional()),
})

export type CharacterPosition = z.infer<typeof characterPositionSchema>
