import { isAsSeen } from '../../base/as-seen.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper, copperToCoins } from '../../base/money/coins.ts'
import { attempt } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import { dayTerms } from './day-terms.ts'
import type { DaysOutcome } from './downtime/downtime-step.ts'
import { pendingDowntime, quotedJourneys } from './pending-downtime.ts'
import { workOutDays } from './quote-downtime.ts'

/** Prepared days, worked out as things stand by now. */
export function workOutAgain(table: CampaignTable, { days, quote }: DowntimeReceipt): DaysOutcome {
  const journeyIds = quotedJourneys(quote).map(({ journeyId }) => journeyId)
  return workOutDays(table, days, { journeyIds, seasonId: quote.tradeSeason?.id })
}

/**
 * What the days would bring if every purse still held what it did when they were reviewed. Work and orders go as far as there
 * is money for them: what others paid or got since is no other plan.
 */
export function termsWithSameCoins(table: CampaignTable, reviewed: DowntimeReceipt): object {
  const held = new Map(reviewed.quote.balances.map(({ purseId, before }) => [purseId, copperToCoins(before)]))
  const purses = table.purses.map((purse) => ({ ...purse, coins: held.get(purse.id) ?? purse.coins }))
  return dayTerms(workOutAgain({ ...table, purses }, reviewed).quote)
}

/**
 * The prepared days for the DM to decide on, with the amounts that would move now: people go on buying and selling
 * meanwhile. Where more than money changed, they stay as they were reviewed, and the decision asks for another look.
 */
export const preparedDays = remembered((table: CampaignTable): DowntimeReceipt | undefined => {
  const reviewed = pendingDowntime(table)
  if (!reviewed || hasSameCoins(table, reviewed)) return reviewed
  const now = attempt(() => {
    const { quote } = workOutAgain(table, reviewed)
    const seen = dayTerms(reviewed.quote)
    const isSamePlan = isAsSeen(dayTerms(quote), seen) || isAsSeen(termsWithSameCoins(table, reviewed), seen)
    return isSamePlan ? { ...reviewed, quote } : reviewed
  })
  return typeof now === 'string' ? reviewed : now
})

function hasSameCoins({ purses }: CampaignTable, { quote }: DowntimeReceipt): boolean {
  return quote.balances.every(({ purseId, before }) => {
    const purse = findById(purses, purseId)
    return purse !== undefined && coinsToCopper(purse.coins) === before
  })
}
