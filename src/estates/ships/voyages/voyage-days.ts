/*
 * Turns voyage minutes into day figures for display, as a fraction or as a counted day.
 */
import type { Voyage } from '#model/records/fleet/voyage.ts'
import { minutesOfDay } from '#model/rules/finance/campaign-minute.ts'

/** Minutes at sea as days, such as 2.5. */
export function voyageDays(minutes: number): number {
  return Number((minutes / minutesOfDay).toFixed(2))
}

/** "day 3 of 6" */
export function voyageDay({
  elapsedMinutes,
  durationMinutes,
}: Pick<Voyage, 'elapsedMinutes' | 'durationMinutes'>): string {
  const days = Math.ceil(durationMinutes / minutesOfDay)
  // Counting starts at 1 and stops at the last day: a finished voyage of 6 days reads 6 of 6, not
  // 7.
  return `day ${Math.min(days, Math.floor(elapsedMinutes / minutesOfDay) + 1)} of ${days}`
}
