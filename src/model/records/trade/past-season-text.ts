import { columnsSchema } from '../../base/columns.ts'
import { z } from '../../base/schema.ts'
import { realmConditionsSchema } from '../realm.ts'
import { commoditySchema } from './commodity.ts'
import { tradeExchangeSchema } from './trade-exchange.ts'
import { seasonQuoteSchema } from './trade-season.ts'

/** Exchanges, and apart from them what all of them offer. */
const marketTextSchema = z.strictObject({
  exchanges: z.array(tradeExchangeSchema.extend({ offers: z.int().min(0) })),
  offers: columnsSchema,
})

export type MarketText = z.infer<typeof marketTextSchema>

/** What the text of a past season holds. What a season leaves alone is written once. */
export const pastSeasonTextSchema = z.strictObject({
  ...seasonQuoteSchema.pick({ mode: true, season: true, hardship: true, realm: true }).shape,
  baseline: z
    .strictObject({ commodities: z.array(commoditySchema), realm: realmConditionsSchema, market: marketTextSchema })
    .optional(),
  proposed: marketTextSchema,
  /** Missing where the DM approved the proposal as it was. */
  applied: marketTextSchema.optional(),
  appliedRealm: realmConditionsSchema.optional(),
  draws: columnsSchema,
  feedback: columnsSchema,
})

export type PastSeasonText = z.infer<typeof pastSeasonTextSchema>
