import type { CommandContext } from '../../command-context.ts'
import { settleAgreements } from './agreements.ts'
import { settleEstates } from './estates.ts'
import { finishCommissions } from './forges.ts'
import { recordHours } from './hours.ts'
import { travelOn } from './journeys.ts'
import { finishServices } from './services.ts'
import { moveCoins } from './payments.ts'
import { settleSeason } from './season.ts'
import type { SettledDays, SettlementStep } from './settlement-step.ts'
import { restockShops } from './shops.ts'

/** In the order in which the days were worked out, or a purse would be short that wasn't. */
const steps: readonly SettlementStep[] = [
  moveCoins,
  settleAgreements,
  restockShops,
  settleEstates,
  finishCommissions,
  finishServices,
  recordHours,
  travelOn,
  settleSeason,
]

/** Lets days happen that were worked out just now. */
export function applyDowntimeQuote(context: CommandContext, days: SettledDays): void {
  for (const step of steps) step(context, days)
}
