import { applyTradeSeason } from '../../trade/season/apply-season.ts'
import type { SettlementStep } from './settlement-step.ts'

export const settleSeason: SettlementStep = (context, { quote: { tradeSeason }, receipt, finance }) => {
  if (!tradeSeason) return
  const day = finance.day + (receipt.days ?? 0)
  applyTradeSeason(context, tradeSeason, { day, source: 'downtime', reason: `Approved downtime: ${receipt.name}` })
}
