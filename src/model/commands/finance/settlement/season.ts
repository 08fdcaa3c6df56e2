/*
 * Applies a quoted trade season, dated by adding the receipt's days to `finance.day`, which
 * therefore must not have moved yet; hours without `days` add nothing.
 */
import { tableAfterTrades } from '../../../rules/estates/days/estate-outcome.ts'
import { applyTradeSeason } from '../../trade/season/apply-season.ts'
import type { SettlementStep } from './settlement-step.ts'

export const settleSeason: SettlementStep = (context, { quote: { tradeSeason }, estates, receipt, finance }) => {
  if (!tradeSeason) return
  const day = finance.day + (receipt.days ?? 0)
  const approval = { day, source: 'downtime', reason: `Approved downtime: ${receipt.name}` } as const
  applyTradeSeason(context, tradeSeason, approval, tableAfterTrades(context.before, estates))
}
