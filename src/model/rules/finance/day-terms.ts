import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { quoteSessionTime } from './quote-session-time.ts'

/**
 * What the DM agrees to before days pass: what they bring, and what they cost whom. People go on playing meanwhile. So what
 * else a purse holds is none of it, nor what shops have left, and a season's prices follow what is traded until it comes.
 */
export function dayTerms({ balances, market, tradeSeason, propertyOperations, ...quote }: DowntimeQuote): object {
  return {
    ...quote,
    estates: propertyOperations && { ...propertyOperations, hash: undefined },
    coins: balances.flatMap(({ purseId, before, after }) => (after === before ? [] : [[purseId, after - before]])),
    shops: market?.map(({ shopId, closed, lastRestockDay }) => [shopId, closed, lastRestockDay]),
    season: tradeSeason && [tradeSeason.season, tradeSeason.realm],
  }
}

/** The same for hours of an evening, and from when on they pass. */
export function hourTerms(table: CampaignTable, hours: number, allowDowntime: boolean): object {
  const { fromDay, fromMinute, quote } = quoteSessionTime(table, hours, { allowDowntime })
  return { from: [fromDay, fromMinute], ...dayTerms(quote) }
}
