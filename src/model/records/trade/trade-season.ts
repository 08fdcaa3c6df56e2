import { z } from '../../base/schema.ts'
import { id, key } from '../fields.ts'
import { realmConditionsSchema } from '../realm.ts'
import { tradeModes } from './trade-economy-settings.ts'
import { tradeExchangeSchema, tradeUnits } from './trade-exchange.ts'

/** A d100 rolled for a season; its key names what it decides. */
export const seasonDrawSchema = z.strictObject({
  epoch: z.int().min(1),
  key: z.string().min(1).max(400),
  roll: z.int().min(1).max(100),
  source: z.enum(['server', 'local']),
})

export type SeasonDraw = z.infer<typeof seasonDrawSchema>

/** What was traded of one good at one exchange since the last season came. */
export const seasonFeedbackSchema = z.strictObject({
  exchangeId: id,
  commodityId: key,
  bought: tradeUnits,
  sold: tradeUnits,
})

/** What the next season would bring, for the DM to approve. */
export const seasonQuoteSchema = z.strictObject({
  id,
  /** The `tradeEconomyFingerprint` of the campaign that it was planned on. */
  before: z.string(),
  fromEpoch: z.int().min(0),
  season: z.int().min(0).max(4),
  mode: z.enum(tradeModes),
  realm: realmConditionsSchema,
  exchanges: z.array(tradeExchangeSchema),
  draws: z.array(seasonDrawSchema),
  hardship: z.string().max(1000),
  feedback: z.array(seasonFeedbackSchema),
})

export type SeasonQuote = z.infer<typeof seasonQuoteSchema>
