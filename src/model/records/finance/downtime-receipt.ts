import { z } from '../../base/schema.ts'
import { day, id, periodDays, timestamp } from '../fields.ts'
import { downtimeQuoteSchema } from './downtime-quote.ts'
import { agreementName } from './finance-fields.ts'

/** Campaign days that were prepared, and then applied or cancelled. */
export const downtimeReceiptSchema = z.object({
  id,
  days: periodDays,
  fromDay: day,
  name: agreementName,
  status: z.enum(['pending', 'applied', 'cancelled']),
  quote: downtimeQuoteSchema,
  at: timestamp,
  appliedAt: timestamp.optional(),
  sessionId: id.optional(),
})

export type DowntimeReceipt = z.infer<typeof downtimeReceiptSchema>
