import type { DowntimeQuote } from '../../../records/finance/downtime-quote.ts'
import type { DowntimeReceipt } from '../../../records/finance/downtime-receipt.ts'
import type { FinanceState } from '../../../records/finance/finance-state.ts'
import type { CommandContext } from '../../command-context.ts'

/** Days that were worked out just now, and happen. */
export interface SettledDays {
  readonly quote: DowntimeQuote
  /** Names what is written of them. Hours of an evening bring no day of their own. */
  readonly receipt: Pick<DowntimeReceipt, 'id' | 'name'> & { readonly days?: number }
  /** The finances under change. */
  readonly finance: FinanceState
}

/** Lets one part of a quote happen. */
export type SettlementStep = (context: CommandContext, days: SettledDays) => void
