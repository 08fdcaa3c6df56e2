import { z } from '../../base/schema.ts'
import { copper, id } from '../fields.ts'

/** Who gets the coppers that don't divide evenly. */
export const remainderRules = ['party-fund', 'source', 'recipient', 'rotate'] as const

export type RemainderRule = (typeof remainderRules)[number]

/** How the campaign usually splits coins. */
export const coinSplitSettingsSchema = z.strictObject({
  remainderRule: z.enum(remainderRules).optional(),
  partyFundId: id.optional(),
  /** Who last got the rest while it goes round. */
  rotation: z.strictObject({ lastPurseId: id }).optional(),
})

export type CoinSplitSettings = z.infer<typeof coinSplitSettingsSchema>

/** How coins were split, as the event of the split tells it. */
export const splitRecordSchema = z.strictObject({
  /** The command that split them. */
  id,
  sourceId: id,
  copper: copper.min(1),
  share: copper.min(1),
  /** The number of recipients; the rest is always smaller. */
  n: z.int().min(1).max(20),
  remainder: z.int().min(0).max(19),
  remainderTo: id.nullable(),
  rule: z.enum(remainderRules),
  recipientIds: z.array(id).min(1).max(20),
})

export type SplitRecord = z.infer<typeof splitRecordSchema>
