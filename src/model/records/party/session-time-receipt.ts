import { z } from '../../base/schema.ts'
import { id, minuteOfDay, timestamp } from '../fields.ts'

/** One advance of the campaign's clock by time played. */
export const sessionTimeReceiptSchema = z.strictObject({
  id,
  sessionId: id,
  fromDay: z.int().min(0),
  fromMinute: minuteOfDay,
  hours: z.int().min(1).max(24),
  rest: z.enum(['none', 'short', 'long']),
  /** The characters that rested. */
  purseIds: z.array(id),
  allowDowntime: z.boolean(),
  note: z.string().max(1000),
  at: timestamp,
})

export type SessionTimeReceipt = z.infer<typeof sessionTimeReceiptSchema>
