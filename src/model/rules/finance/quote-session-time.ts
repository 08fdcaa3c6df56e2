/*
 * Turns a few hours into a span on the campaign clock and has `workOutHours` tell what that span
 * brings. The checks come first, so a refused request works out no outcome. Start and end are
 * returned beside the outcome as day and minute.
 */
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { campaignMinute, minutesOfDay } from './campaign-minute.ts'
import type { DaysOutcome } from './downtime/downtime-step.ts'
import { hasPendingDowntime } from './pending-downtime.ts'
import { workOutHours } from './quote-downtime.ts'

const lastDay = 1_000_000_000

/** What the hours bring, and the day that begins meanwhile. */
export interface SessionTimeQuote extends DaysOutcome {
  fromDay: number
  fromMinute: number
  toDay: number
  toMinute: number
}

/** What some hours of an evening would bring. Nothing changes by it. */
export function quoteSessionTime(
  table: CampaignTable,
  hours: number,
  { allowDowntime = false, receiptId = 'session-time' } = {},
): SessionTimeQuote {
  must(Number.isInteger(hours) && hours >= 1 && hours <= 24, 'Advance between 1 and 24 hours at a time.')
  must(!hasPendingDowntime(table), 'Approve or cancel the pending downtime before advancing session time.')
  const finance = parseFinance(table.journal.finance)
  const end = campaignMinute(finance) + hours * 60
  // From day 3, minute 1,380, two hours end at 3 × 1,440 + 1,380 + 120 = 5,820: day 4, minute 60.
  const toDay = Math.floor(end / minutesOfDay)
  must(toDay <= lastDay, 'The campaign clock has reached its supported limit.')
  const { day: fromDay, minuteOfDay: fromMinute = 0 } = finance
  // The difference is 0 until midnight is passed, so the minutes go along separately.
  const outcome = workOutHours(table, toDay - fromDay, { minutes: hours * 60, allowDowntime, receiptId })
  return { fromDay, fromMinute, toDay, toMinute: end % minutesOfDay, ...outcome }
}
