import { readNumber } from '#model/base/money/read-number.ts'
import { allDistinct } from '#model/records/fields.ts'
import type { ShopSchedule } from '#model/records/shops/shop-schedule.ts'

/** A schedule as it is typed; opening days count from 0, separated by commas. */
export interface ScheduleDraft {
  cycle: string
  days: string
  interval: string
  quantity: string
}

export function draftFromSchedule(schedule: ShopSchedule | undefined): ScheduleDraft {
  const { cycleDays = 7, openDays = [0, 1, 2, 3, 4], restockEveryDays = 0, restockQuantity = 5 } = schedule ?? {}
  return {
    cycle: `${cycleDays}`,
    days: openDays.join(','),
    interval: `${restockEveryDays}`,
    quantity: `${restockQuantity}`,
  }
}

/** What is no number stays in the list as such: nothing typed is passed over. */
export function readDays(days: string): number[] {
  if (days.trim() === '') return []
  return days.split(/[,،、，]/).map((day) => readNumber(day).number ?? Number.NaN)
}

/** The days of the cycle; none while its length can't be one. */
export function readCycle(cycle: string): number {
  return readNumber(cycle, { min: 1, max: 30 }).number ?? 0
}

/** Opening days that a cycle of this length doesn't have. */
export const excludedDays = (days: readonly number[], cycle: number) => days.filter((day) => day >= cycle)

export function isValidSchedule({ cycle, days }: Pick<ScheduleDraft, 'cycle' | 'days'>): boolean {
  const [length, open] = [readCycle(cycle), readDays(days)]
  return length > 0 && allDistinct(open) && open.every((day) => Number.isInteger(day) && day >= 0 && day < length)
}

/** The next campaign day, from this one on, on which the shop opens; none without opening days. */
export function nextOpening(draft: Pick<ScheduleDraft, 'cycle' | 'days'>, today: number): number | undefined {
  if (!isValidSchedule(draft)) return undefined
  const cycle = readCycle(draft.cycle)
  const waits = readDays(draft.days).map((day) => (((day - today) % cycle) + cycle) % cycle)
  return waits.length > 0 ? today + Math.min(...waits) : undefined
}
