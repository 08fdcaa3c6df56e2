import { countOf } from '#model/base/text.ts'
import type { TrainingRequest } from '#model/records/finance/downtime-activities.ts'

const hundredths = new Intl.NumberFormat('en', { maximumFractionDigits: 2 })

/** Hours and days of training, as the reader writes numbers. */
export const formatHundredths = (count: number): string => hundredths.format(count)

export const formatHours = (minutes: number): string => formatHundredths(minutes / 60)

/** "1 training day", "1.5 training days". */
export const trainingDaysText = (days: number): string => countOf(formatHundredths(days), 'training day')

export const trainingCategoryLabels: Readonly<Record<TrainingRequest['category'], string>> = {
  martial: 'Martial',
  academic: 'Academic',
  profession: 'Skill / Profession',
}

/** Training is counted in quarters of an hour. */
export const hoursRange = { min: 0.25, max: 87_600, step: 0.25 }

/** The newest approved downtime first. */
export function windowOptions(windows: readonly { id: string; name: string; fromDay: number; days: number }[]) {
  return windows
    .map(({ id, name, fromDay, days }) => ({ value: id, label: `${name} · day ${fromDay} · ${countOf(days, 'day')}` }))
    .toReversed()
}
