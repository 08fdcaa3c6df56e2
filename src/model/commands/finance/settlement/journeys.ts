/*
 * Applies the quoted journeys under one receipt, the single one first and further ones with their
 * journey's id as suffix.
 */
import { applyJourneyQuote } from '../../travel/apply-journey-quote.ts'
import type { SettlementStep } from './settlement-step.ts'

export const travelOn: SettlementStep = (context, { quote: { journey, journeys = [] }, receipt }) => {
  if (journey) applyJourneyQuote(context, journey, receipt)
  for (const further of journeys) applyJourneyQuote(context, further, receipt, `:${further.journeyId}`)
}
