import { must } from '../base/refusal.ts'
import { emptyFinance, type FinanceState } from '../records/finance/finance-state.ts'
import { hasPendingDowntime } from '../rules/finance/pending-downtime.ts'
import type { CommandContext } from './command-context.ts'

/** The finances under change; not while prepared days build on them. */
export function financeForEdit(context: CommandContext): FinanceState {
  must(!hasPendingDowntime(context.before), 'Cancel the pending downtime before changing finance agreements.')
  return (context.draft.journal.finance ??= emptyFinance())
}
