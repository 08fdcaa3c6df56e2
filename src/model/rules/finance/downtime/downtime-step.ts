import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../../records/finance/downtime-quote.ts'
import type { FinanceState } from '../../../records/finance/finance-state.ts'
import type { EveningHours } from '../../estates/days/estate-day.ts'
import type { EstateOutcome } from '../../estates/days/estate-outcome.ts'
import type { Balances } from '../balances.ts'

/** Days that are worked out, of which nothing has happened yet. */
export interface QuotedDays {
  readonly table: CampaignTable
  readonly finance: FinanceState
  readonly days: number
  /** Hours of an evening end the day. What was ordered waits for days that the DM approves. */
  readonly evening?: EveningHours | undefined
  /** The main journey first. */
  readonly journeyIds: readonly string[]
  /** What the proposal for the next trade season is named, if these days bring one. */
  readonly seasonId?: string | undefined
  /** What the steps before left in every purse: each step pays from it and into it. */
  readonly balances: Balances
}

/** What comes of days: the quote that the DM reviews, and what only those need who let them pass. */
export interface DaysOutcome {
  quote: DowntimeQuote
  estates?: EstateOutcome | undefined
}

type StepOutcome = DowntimeQuote & Pick<DaysOutcome, 'estates'>

/** One thing that goes on while days pass, knowing what the steps before it came to. */
export type DowntimeStep = (days: QuotedDays, soFar: Readonly<StepOutcome>) => Partial<StepOutcome>
