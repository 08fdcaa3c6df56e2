/*
 * Quotes each journey in the order of the ids, all against the same balances, and sets the first
 * apart as the main one.
 */
import { quoteJourney } from '../../travel/quote-journey.ts'
import type { DowntimeStep } from './downtime-step.ts'

/** Groups travel on. */
export const travel: DowntimeStep = ({ table, finance, days, journeyIds, balances }) => {
  const [journey, ...journeys] = journeyIds.map((id) => quoteJourney(table, { day: finance.day, days }, id, balances))
  return { ...(journey && { journey }), ...(journeys.length > 0 && { journeys }) }
}
