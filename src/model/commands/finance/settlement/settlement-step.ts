import type { DowntimeReceipt } from '../../../records/finance/downtime-receipt.ts'
import type { FinanceState } from '../../../records/finance/finance-state.ts'
import type { DaysOutcome } from '../../../rules/finance/downtime/downtime-step.ts'
import type { CommandContext } from '../../command-context.ts'

/** Days that were worked out just now, and happen. */
export interface SettledDays extends Readonly<DaysOutcome> {
  /** Names what is written of them. Hours of an evening bring no day of their own. */
  readonly receipt: Pick<DowntimeReceipt, 'id' | 'name'> & { readonly days?: number }
  /** The finances under change. */
  readonly finance: FinanceState
}

/** Lets one part of a quote happen. */
export type SettlementStep = (context: CommandContext, days: SettledDays) => void
