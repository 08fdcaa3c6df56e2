import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { sectionReader } from '../section-reader.ts'
import { commoditySchema } from './commodity.ts'
import { tradeEconomySettingsSchema } from './trade-economy-settings.ts'
import { tradeExchangeSchema } from './trade-exchange.ts'
import { tradeReceiptSchema } from './trade-receipt.ts'

/** What trades change. Seasons stand in sections of their own, or every trade would write all that ever came. */
export const tradeEconomySchema = z.strictObject({
  settings: tradeEconomySettingsSchema.prefault({}),
  /** The number of the current trade season. */
  epoch: z.int().min(0).default(0),
  commodities: z.array(commoditySchema).max(500).default([]),
  exchanges: z.array(tradeExchangeSchema).default([]),
  receipts: z.array(tradeReceiptSchema).default([]),
})

export type TradeEconomy = z.infer<typeof tradeEconomySchema>

const readStoredEconomy = sectionReader(tradeEconomySchema)

/** A trade economy to be written to: switched off, with nothing to trade. */
export function emptyTradeEconomy(): TradeEconomy {
  return tradeEconomySchema.parse({})
}

const noEconomy = deepFreeze(emptyTradeEconomy())

/** The `tradeEconomy` section of the journal; an absent one is switched off. */
export const readTradeEconomy: Reader<TradeEconomy> = (value) => readStoredEconomy(value ?? noEconomy)
