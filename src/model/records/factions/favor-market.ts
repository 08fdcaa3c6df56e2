import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { between, id, time, trimmed } from '../fields.ts'
import { uniqueList } from '../unique-list.ts'

export const mostFavor = 1_000_000
export const favor = between(0, mostFavor)

const favorKinds = ['favor', 'item', 'secret', 'service', 'other'] as const

export const mostFavorEntries = 50
/** Requests of every status: they stay as history. */
export const mostFavorRequests = 300

const offer = {
  id,
  name: trimmed(1, 80),
  kind: z.enum(favorKinds),
  cost: favor,
  /** Told to the character's player once the DM agrees. */
  secret: z.string().max(2000).optional(),
}

/** Something that a faction gives to those whom it owes. */
export const favorMarketEntrySchema = z.strictObject({
  ...offer,
  secret: dmOnly(offer.secret),
  description: z.string().max(1000),
  /** Players may ask for it. */
  available: z.boolean(),
  hidden: z.boolean(),
  note: dmOnly(z.string().max(1000).optional()),
})

export type FavorMarketEntry = z.infer<typeof favorMarketEntrySchema>

export const favorMarketSchema = uniqueList(
  favorMarketEntrySchema,
  'id',
  'Each favor market entry needs its own ID.',
).max(mostFavorEntries)

/** What a character asked a faction for. It keeps the offer's name and cost, whatever becomes of the offer. */
export const favorRequestSchema = z.strictObject({
  ...offer,
  entryId: id,
  characterId: id,
  at: time,
  status: z.enum(['pending', 'approved', 'declined', 'withdrawn']),
  note: z.string().max(500).optional(),
  reply: z.string().max(500).optional(),
  decidedAt: time.optional(),
  /** The DM recorded it without being asked. */
  direct: z.literal(true).optional(),
})

export type FavorRequest = z.infer<typeof favorRequestSchema>
