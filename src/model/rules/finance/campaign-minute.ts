import type { FinanceState } from '../../records/finance/finance-state.ts'

export const minutesOfDay = 1440

/** The campaign's clock in minutes since the start of day 0. */
export function campaignMinute({ day, minuteOfDay = 0 }: Pick<FinanceState, 'day' | 'minuteOfDay'>): number {
  return day * minutesOfDay + minuteOfDay
}
