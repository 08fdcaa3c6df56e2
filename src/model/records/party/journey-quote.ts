import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, id } from '../fields.ts'
import { partyPositionSchema } from './party-position.ts'

const minutes = z.int().min(0)

/** What one stretch of a journey costs somebody. */
const journeyCostLineSchema = z.object({
  kind: z.enum(['fare', 'rations', 'mounts']),
  purseId: id,
  quantity: z.int().min(1).max(100_000),
  unitCopper: copper,
  copper,
  /** The payer can't cover it. */
  short: z.boolean(),
  /** What a payer who is short would still have had for it. */
  balance: copper.optional(),
})

export type JourneyCostLine = z.infer<typeof journeyCostLineSchema>

const journeyNoticeSchema = z.object({
  kind: z.enum(['left-behind', 'schedule', 'stays-behind']),
  shopId: id.optional(),
  purseId: id.optional(),
  day: z.int().min(0).optional(),
  text: z.string().max(300),
})

export type JourneyNotice = z.infer<typeof journeyNoticeSchema>

/** The next stretch of a journey: how far it goes, what it costs, and whom it leaves behind. */
export const journeyQuoteSchema = z.object({
  journeyId: id,
  /** Tells the journey that it was worked out on. */
  journeyHash: z.string().max(100),
  fromMinutes: minutes,
  toMinutes: minutes,
  durationMinutes: minutes.min(1),
  arrived: z.boolean(),
  /** Where the travellers stand at its end. */
  position: partyPositionSchema,
  lines: z.array(journeyCostLineSchema),
  notices: z.array(journeyNoticeSchema),
  /** Why the travellers go no further on these days. */
  held: dmOnly(z.string().max(300).optional()),
})

export type JourneyQuote = z.infer<typeof journeyQuoteSchema>
