import { z } from '../../base/schema.ts'
import { dmOnly } from '../who-reads.ts'
import { copper, id, quantity, timestamp } from '../fields.ts'

/** What one side of a barter gives. */
export const tradeSideSchema = z.strictObject({
  purseId: id,
  copper,
  items: z
    .array(
      z.strictObject({
        holdingId: id,
        quantity,
        /** The holding in canonical JSON, as its side saw it when offering. */
        before: z.string().max(6_000_000),
      }),
    )
    .max(20),
})

export type TradeSide = z.infer<typeof tradeSideSchema>

/** An offer between two characters. */
export const barterTradeSchema = z.strictObject({
  id,
  /** Raised by each counteroffer and by the decision. */
  revision: z.int().min(0),
  left: tradeSideSchema,
  right: tradeSideSchema,
  /** Whose answer is awaited. */
  awaitingId: id,
  /** Nobody played them when they were asked: the DM answers. */
  asksDm: dmOnly(z.literal(true).optional()),
  /** The character whose player made it for a fund, or for one of the world's people. */
  askedBy: dmOnly(id.optional()),
  status: z.enum(['pending', 'accepted', 'declined', 'cancelled']),
  note: z.string().max(1000),
  at: timestamp,
  decidedAt: timestamp.optional(),
})

export type BarterTrade = z.infer<typeof barterTradeSchema>
