/*
 * Holds the schemas for who shares, who gets the leftover and which outcome was shown.
 */
import { z } from '../../base/schema.ts'
import { copper, id } from '../../records/fields.ts'
import { remainderRules } from '../../records/journal/coin-split.ts'

/** What every command that splits coins carries. */

export const splitRecipients = z.array(id).min(1).max(20)
export const splitRemainder = z.strictObject({ rule: z.enum(remainderRules), purseId: id.optional() })
/**
 * Null stands for a split that leaves nothing over.
 */
export const splitExpectation = z.strictObject({ share: copper.min(1), remainderTo: id.nullable() })
