import { must } from '../base/refusal.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { emptyFinance, type FinanceState } from '../records/finance/finance-state.ts'
import type { CommandContext } from './command-context.ts'

/** Whether campaign days are prepared that the DM hasn't applied or cancelled yet: they were quoted as things stand. */
export function hasPendingDowntime({ journal }: Pick<CampaignTable, 'journal'>): boolean {
  return journal.finance?.downtime.some((receipt) => receipt.status === 'pending') ?? false
}

/** The finances under change. Only the DM changes agreements, and not while prepared days build on them. */
export function financeForEdit(context: CommandContext): FinanceState {
  context.assertDm()
  must(!hasPendingDowntime(context.before), 'Cancel the pending downtime before changing finance agreements.')
  context.draft.journal.finance ??= emptyFinance()
  return context.draft.journal.finance
}
