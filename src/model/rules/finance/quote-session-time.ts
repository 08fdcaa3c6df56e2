import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { assertDaysCanPass } from './assert-days-can-pass.ts'
import { campaignMinute, minutesOfDay } from './campaign-minute.ts'
import { hasPendingDowntime } from './pending-downtime.ts'
import { quoteDowntimeFinances } from './quote-downtime.ts'

const lastDay = 1_000_000_000

export interface SessionTimeQuote {
  fromDay: number
  fromMinute: number
  toDay: number
  toMinute: number
  /** What the day settles that begins meanwhile. */
  quote: DowntimeQuote
}

/** What some hours of an evening would bring. Nothing changes by it. */
export function quoteSessionTime(table: CampaignTable, hours: number): SessionTimeQuote {
  must(Number.isInteger(hours) && hours >= 1 && hours <= 24, 'Advance between 1 and 24 hours at a time.')
  must(!hasPendingDowntime(table), 'Approve or cancel the pending downtime before advancing session time.')
  const finance = parseFinance(table.journal.finance)
  const end = campaignMinute(finance) + hours * 60
  const toDay = Math.floor(end / minutesOfDay)
  must(toDay <= lastDay, 'The campaign clock has reached its supported limit.')
  const { day: fromDay, minuteOfDay: fromMinute = 0 } = finance
  return { fromDay, fromMinute, toDay, toMinute: end % minutesOfDay, quote: quoteDays(table, toDay - fromDay) }
}

function quoteDays(table: CampaignTable, days: number): DowntimeQuote {
  if (days > 0) return quoteDowntimeFinances(table, days, { isEvening: true })
  assertDaysCanPass(table, days)
  const { loans, rules } = parseFinance(table.journal.finance)
  return { loans, rules, lines: [], balances: [] }
}
