import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { copper, id, time } from '../fields.ts'

/** A player's wish for money from the DM. */
export const paymentRequestSchema = z.object({
  id,
  purseId: id,
  /** Who asks, where several players spend from the purse. */
  askedBy: told(id.optional()),
  note: z.string().min(1).max(1000),
  copper: copper.min(1),
  at: time,
  status: z.enum(['pending', 'approved', 'denied']),
})

export type PaymentRequest = z.infer<typeof paymentRequestSchema>
