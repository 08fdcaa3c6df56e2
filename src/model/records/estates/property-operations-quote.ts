import { maxCopper } from '../../base/money/coins.ts'
import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, id } from '../fields.ts'
import { propertyJobSchema } from './property-job.ts'

const { status, stage, progress, paidCopper, message } = propertyJobSchema.shape

/**
 * What some days would make of all properties, as the DM reviews it. Previews of older versions also held the whole
 * campaign as it would be: nothing reads that any more.
 */
export const propertyOperationsQuoteSchema = z.object({
  /** The projects that the days move on, or that rest or stay held up, as they leave them. */
  jobs: z.array(z.object({ id, status, stage, progress, paidCopper, message })).default([]),
  /** What is paid and received, each kind of movement once. */
  movements: z.array(
    z.object({
      purseId: id,
      /** Positive is paid, negative is received. */
      copper: z.int().min(-maxCopper).max(maxCopper),
      summary: z.string().max(500),
      times: z.int().min(1).default(1),
    }),
  ),
  notices: z.array(
    z.object({
      propertyId: id,
      summary: z.string().max(1000),
      /** Something didn't work, and waits for the DM. */
      isHeld: z.literal(true).optional(),
    }),
  ),
  /** The days that characters spend on projects. */
  characterWorkDays: z.array(z.object({ purseId: id, days: z.number().min(0).max(3650) })).optional(),
  /** What ships owe in the end, which no agreement tells. */
  unpaidCopper: dmOnly(copper.optional()),
  /** Tells all that the days change: older clients approve none without it. */
  hash: z.string().max(100).default(''),
})

export type PropertyOperationsQuote = z.infer<typeof propertyOperationsQuoteSchema>
