import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { day, id, periodDays, timestamp } from '../fields.ts'
import { activityEventSchema } from '../journal/activity-event.ts'
import { ledgerLineSchema } from '../ledger/ledger-line.ts'
import { downtimeQuoteSchema } from './downtime-quote.ts'
import { agreementName } from './finance-fields.ts'

/** What days brought, each kind of movement once. The ledger and the history forget it when a session ends. */
const broughtSchema = z.object({
  /** Where it begins, if it also tells of the days before these. */
  fromDay: dmOnly(day.optional()),
  ledger: z.array(ledgerLineSchema),
  events: z.array(activityEventSchema),
})

export type BroughtByDays = z.infer<typeof broughtSchema>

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
  sessionId: dmOnly(id.optional()),
  /** Of the latest days only: players read it when they come back. */
  brought: broughtSchema.optional(),
})

export type DowntimeReceipt = z.infer<typeof downtimeReceiptSchema>
