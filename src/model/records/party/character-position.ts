import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

const campaignMinute = z.int().min(0)

/** A timed absence, and where the character goes afterwards. */
export const characterDowntimeSchema = z.strictObject({
  id,
  name: z.string().trim().min(1).max(200),
  startedMinute: campaignMinute,
  finishMinute: campaignMinute,
  returnInParty: z.boolean(),
  returnLocationId: id.nullable(),
  returnGroupId: id.optional(),
})

/** Where one character is. One without an entry travels with the party, unless the account is marked non-party. */
export const characterPositionSchema = z.strictObject({
  purseId: id,
  /** Filled in while the character is aboard a ship; never stored. */
  shipId: id.optional(),
  shipReturnInParty: z.boolean().optional(),
  inParty: z.boolean(),
  locationId: id.nullable(),
  visible: z.boolean(),
  sheetVisible: z.boolean(),
  groupId: id.optional(),
  downtime: characterDowntimeSchema.optional(),
})

export type CharacterPosition = z.infer<typeof characterPositionSchema>
export type CharacterDowntime = z.infer<typeof characterDowntimeSchema>
