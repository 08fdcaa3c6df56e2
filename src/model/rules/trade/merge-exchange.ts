import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'

/**
 * What the DM changed of an exchange, on top of what trade made of it meanwhile. Nothing where both changed the same
 * value, unless it is told which counts.
 */
export function mergedExchange(
  base: TradeExchange,
  mine: TradeExchange,
  theirs: TradeExchange,
  prefer?: 'mine' | 'theirs',
): TradeExchange | undefined {
  const merged = mergeUnlessClashing(byCommodity(base), byCommodity(mine), byCommodity(theirs), prefer)
  return merged && { ...merged, offers: merged.offers.map(({ id: _, ...offer }) => offer) }
}

/** Lists are merged by the ids of their entries. */
function byCommodity({ offers, ...exchange }: TradeExchange) {
  return { ...exchange, offers: offers.map((offer) => ({ id: offer.commodityId, ...offer })) }
}
