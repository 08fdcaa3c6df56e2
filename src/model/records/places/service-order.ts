import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { copper, day, id, key, minuteOfDay, name, timestamp, trimmed } from '../fields.ts'
import { serviceOrderRequestSchema } from './service-order-request.ts'
import { serviceOrderTermsSchema } from './service-order-terms.ts'

const serviceOrderStatuses = [
  'requested',
  'active',
  'paused',
  'ready',
  'claimed',
  'completed',
  'denied',
  'cancelled',
] as const

type ServiceOrderStatus = (typeof serviceOrderStatuses)[number]

const openStatuses: readonly ServiceOrderStatus[] = ['requested', 'active', 'paused', 'ready']

/** Something is still to come of an order, or of a commission. */
export function isOpenOrder(order: { readonly status: ServiceOrderStatus }): boolean {
  return openStatuses.includes(order.status)
}

/** One lesson that a pupil took. */
const lessonSessionSchema = z.strictObject({
  requestId: id,
  minutes: z.int().min(1).max(1_000_000_000_000),
  trainingHoursPerDay: z.int().min(1).max(24),
  feeCopper: copper,
  approvedAt: timestamp,
  day,
})

/** What the DM's answer tells about an item. */
export const serviceRevealSchema = z.strictObject({
  text: trimmed(1, 2000),
  appendToNotes: z.boolean(),
  rename: name.optional(),
})

export type ServiceReveal = z.infer<typeof serviceRevealSchema>

export const serviceOrderSchema = z.strictObject({
  id,
  providerId: id,
  offerKey: key,
  /** The character who pays. */
  purseId: id,
  /** Who ordered it with the party's money where only a hidden group is: nobody else hears of it. */
  askedBy: told(id.optional()),
  request: serviceOrderRequestSchema,
  terms: serviceOrderTermsSchema,
  orderedDay: day,
  orderedMinute: minuteOfDay,
  progressDays: z.int().min(0).max(3650),
  status: z.enum(serviceOrderStatuses),
  paidDay: day.optional(),
  paidMinute: minuteOfDay.optional(),
  completedDay: day.optional(),
  completedMinute: minuteOfDay.optional(),
  claimedDay: day.optional(),
  message: z.string().max(1000),
  /** What the DM wrote to the player on approving it. */
  answer: told(z.string().max(1000).optional()),
  sessions: z.array(lessonSessionSchema).max(1000).optional(),
  reveal: serviceRevealSchema.optional(),
  history: z
    .array(z.strictObject({ at: z.int().min(0), status: z.enum(serviceOrderStatuses), note: z.string().max(1000) }))
    .max(50),
})

export type ServiceOrder = z.infer<typeof serviceOrderSchema>
