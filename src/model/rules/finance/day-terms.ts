import { copperToCoins } from '../../base/money/coins.ts'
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
    estates: propertyOperations && { ...propertyOperations, unpaidCopper: undefined, hash: undefined },
    shops: market?.map(({ shopId, closed, lastRestockDay }) => [shopId, closed, lastRestockDay]),
    season: tradeSeason && [tradeSeason.season, tradeSeason.realm],
  }
}

/** Enough for whatever some hours cost, in copper. */
const plenty = 1_000_000_000

/**
 * The same for hours of an evening, and from when on they pass. Work and orders go as far as there is money, and people earn
 * and spend some meanwhile: so it is told as if everybody had plenty, which older devices didn't do (`withOwnCoins`).
 */
export function hourTerms(table: CampaignTable, hours: number, allowDowntime: boolean, withOwnCoins = false): object {
  const rich = { ...table, purses: table.purses.map((purse) => ({ ...purse, coins: copperToCoins(plenty) })) }
  const { fromDay, fromMinute, quote } = quoteSessionTime(withOwnCoins ? table : rich, hours, { allowDowntime })
  return { from: [fromDay, fromMinute], ...dayTerms(quote) }
}
