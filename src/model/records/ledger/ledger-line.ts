import { z } from '../../base/schema.ts'
import { told } from '../who-reads.ts'
import { copper, id, quantity, storedId } from '../fields.ts'
import { holdingSchema } from '../items/holding.ts'

const transactionTypes = ['transfer', 'purchase', 'sale', 'loan', 'payment', 'adjustment', 'void'] as const

/** The receipt of a market trade that a line books, and whose money the line moves. */
const tradeLegSchema = z.strictObject({
  receiptId: z.string().min(1).max(300),
  leg: z.enum(['owner', 'treasury']),
})

const units = z.int().min(1)

/** What coins are booked as that nobody had before. */
export const foundCoins = 'Found coins'

/** What begins the line of coins that went with a purse as it was removed: nobody spent them. */
export const leftWith = 'Left the campaign with '

/** What begins the line of a payment that a player asked the DM for. */
export const approvedPayment = 'Payment approved: '

/** One movement of one purse's money. Lines are never edited: a wrong one is reversed by a `void` line. */
export const ledgerLineSchema = z.object({
  id: storedId,
  purseId: storedId,
  shopId: z.string().nullable(),
  summary: z.string(),
  /** Positive is received, negative is paid. */
  copper: z.int(),
  at: z.number(),
  transactionType: z.enum(transactionTypes).optional(),
  reversalOf: storedId.optional(),
  /** Who gave what to whom: the summary of a gift only says which way it went. */
  gift: told(z.string().optional()),
  /** It is a gift of the DM, and no player's. */
  byHand: told(z.literal(true).optional()),
  /** Who did it with the coins of a fund that several players spend. */
  by: told(z.string().optional()),
  /** The schedule or ship whose arrears it paid: others may have the same name. */
  owedFor: told(storedId.optional()),
  trade: tradeLegSchema.optional(),
  /** What a purchase brought, so that it can be undone; no holding for a service. */
  purchase: z.object({ stockId: storedId, quantity: units, holding: holdingSchema.nullable() }).optional(),
  listingPurchase: z.object({ listingId: storedId, quantity: units, holding: holdingSchema }).optional(),
  split: z
    .strictObject({
      id: storedId,
      role: z.enum(['source', 'share', 'remainder']),
      keptShare: z.int().min(0).optional(),
    })
    .optional(),
  loot: z
    .strictObject({
      id,
      holdingId: id,
      role: z.enum(['award', 'added']),
      choice: z.enum(['need', 'greed', 'pass', 'dm']).optional(),
      quantity,
      unitCopper: copper,
    })
    .optional(),
  award: z
    .strictObject({
      receiptId: id,
      role: z.enum(['coins', 'item']),
      quantity: quantity.optional(),
      unitCopper: copper.optional(),
      holdingId: id.optional(),
    })
    .optional(),
  /** The trading character could not have reached this shop: other players read "a merchant". */
  hiddenShop: z.literal(true).optional(),
})

export type LedgerLine = z.infer<typeof ledgerLineSchema>
