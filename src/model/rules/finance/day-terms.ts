import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { quoteSessionTime } from './quote-session-time.ts'

/**
 * What the DM agrees to before days pass: what they bring, and what falls due. People go on playing meanwhile. So what a
 * purse holds is none of it, nor how much it can pay, what was ordered from smiths and others, or what shops have left, and
 * a season's prices follow what is traded until it comes.
 */
export function dayTerms({ journey, journeys, lines, market, tradeSeason, propertyOperations }: DowntimeQuote): object {
  return {
    journeys: [journey, journeys],
    agreements: lines.flatMap(({ id, periods }) => (periods > 0 ? [[id, periods]] : [])),
    estates: propertyOperations && { ...propertyOperations, hash: undefined },
    shops: market?.map(({ shopId, closed, lastRestockDay }) => [shopId, closed, lastRestockDay]),
    season: tradeSeason && [tradeSeason.season, tradeSeason.realm],
  }
}

/** The same for hours of an evening, and from when on they pass. */
export function hourTerms(table: CampaignTable, hours: number, allowDowntime: boolean): object {
  const { fromDay, fromMinute, quote } = quoteSessionTime(table, hours, { allowDowntime })
  return { from: [fromDay, fromMinute], ...dayTerms(quote) }
}
