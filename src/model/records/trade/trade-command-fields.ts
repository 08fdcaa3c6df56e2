/*
 * Gives, by kind, the schema of what a trade command brings along; being strict, each refuses a
 * key that it doesn't name. Settings, a commodity or an exchange come with the whole earlier
 * record in `before`, while an import, a stock link, a purchase, a sale and a season plan carry a
 * string there. Funding tells the earlier amount as `beforeCopper`. Cancelling and approving a
 * season have no `before`: they point to a preview by its id.
 */
import { z } from '../../base/schema.ts'
import { copper, id, key, name, quantity, trimmed } from '../fields.ts'
import { realmConditionsSchema } from '../realm.ts'
import { commoditySchema } from './commodity.ts'
import { tradeEconomySettingsSchema } from './trade-economy-settings.ts'
import { tradeExchangeSchema } from './trade-exchange.ts'

/**
 * Required in each command that names it. Binding, linking, buying, selling, planning and
 * cancelling don't, so they refuse a reason instead of ignoring it.
 */
const reason = trimmed(1, 2000)

/** What the user saw when deciding: a record or its fingerprint. Another state refuses the command. */
const before = z.string()

/** What each trade command carries besides its id and kind. */
export const tradeCommandFields = {
  'trade-settings': z.strictObject({
    before: tradeEconomySettingsSchema,
    settings: tradeEconomySettingsSchema,
    reason,
  }),
  'trade-commodity': z.strictObject({ before: commoditySchema.nullable(), commodity: commoditySchema, reason }),
  'trade-commodity-import': z.strictObject({
    before,
    commodities: z.array(commoditySchema).min(1).max(500),
    reason,
  }),
  'trade-exchange': z.strictObject({
    before: tradeExchangeSchema.nullable(),
    exchange: tradeExchangeSchema,
    /** The purse to open for a new exchange. */
    treasury: z.strictObject({ name, copper }).optional(),
    reason,
  }),
  'trade-funding': z.strictObject({ exchangeId: id, beforeCopper: copper, copper, reason }),
  'trade-bind': z.strictObject({ holdingId: id, before: key.nullable(), commodityId: key }),
  'trade-stock-link': z.strictObject({
    stockId: id,
    before,
    exchangeId: id.nullable(),
    commodityId: key.nullable(),
  }),
  'trade-buy': z.strictObject({
    exchangeId: id,
    commodityId: key,
    purseId: id,
    quantity,
    before,
    propertyId: id.optional(),
    overrideLocation: z.boolean().optional(),
  }),
  'trade-sell': z.strictObject({
    exchangeId: id,
    commodityId: key,
    holdingId: id,
    quantity,
    before,
    overrideLocation: z.boolean().optional(),
  }),
  'trade-season-plan': z.strictObject({ before, season: z.int().min(0).max(4).optional() }),
  'trade-season-cancel': z.strictObject({ previewId: id }),
  'trade-season-approve': z.strictObject({
    previewId: id,
    reason,
    exchanges: z.array(tradeExchangeSchema).max(100).optional(),
    realm: realmConditionsSchema.optional(),
  }),
} as const
