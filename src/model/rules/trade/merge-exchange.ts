import { mergeByKeys } from '../../base/merge-changes.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'

/**
 * What the DM changed of an exchange, on top of what trade made of it meanwhile. Nothing where both changed the same
 * value, unless it is told which counts.
 */
export const mergedExchange = mergeByKeys<TradeExchange>({ offers: 'commodityId' })
