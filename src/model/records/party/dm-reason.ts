import { z } from '../../base/schema.ts'
import { trimmed } from '../fields.ts'

/** Why the DM decided so, and whether the player reads it. */
export const dmReasonSchema = z.strictObject({ text: trimmed(0, 500), showToPlayer: z.boolean() })

export type DmReason = z.infer<typeof dmReasonSchema>
