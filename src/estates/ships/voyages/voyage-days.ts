import { minutesOfDay } from '#model/rules/finance/campaign-minute.ts'

/** Minutes at sea as days, such as 2.5. */
export function voyageDays(minutes: number): number {
  return Number((minutes / minutesOfDay).toFixed(2))
}
