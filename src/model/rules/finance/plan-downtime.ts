import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { allDistinct } from '../../records/fields.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import type { Journey } from '../../records/party/journey.ts'
import { journeysOf } from '../travel/journeys.ts'
import { withReviewedJourneys } from '../travel/review-journey.ts'
import { quoteDowntimeFinances } from './quote-downtime.ts'

interface DowntimePlan {
  /** All journeys, those among them that were reviewed just now. */
  journeys?: Journey[]
  quote: DowntimeQuote
}

/** Works out some days, on which these journeys go on and perhaps a new trade season comes. */
export function planDowntime(
  table: CampaignTable,
  days: number,
  journeyIds: readonly string[],
  seasonId?: string,
): DowntimePlan {
  must(allDistinct(journeyIds), 'Choose each journey once.')
  const reviewed = withReviewedJourneys(table, journeyIds)
  const quote = quoteDowntimeFinances(reviewed, days, { journeyIds, seasonId })
  return { ...(reviewed !== table && { journeys: [...journeysOf(reviewed)] }), quote }
}
