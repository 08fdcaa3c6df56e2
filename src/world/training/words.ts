import { countOf } from '#model/base/text.ts'
import type { TrainingRequest } from '#model/records/finance/downtime-activities.ts'

const hundredths = new Intl.NumberFormat(undefined, { maximumFractionDigits: 2 })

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

/** Hours as somebody typed them; none while there is no number. */
export function typedMinutes(hours: string): number {
  const minutes = Math.round(Number(hours) * 60)
  return Number.isSafeInteger(minutes) && minutes > 0 ? minutes : 0
}

/** The newest approved downtime first. */
export function windowOptions(windows: readonly { id: string; name: string; fromDay: number; days: number }[]) {
  return windows
    .map(({ id, name, fromDay, days }) => ({ value: id, label: `${name} · day ${fromDay} · ${countOf(days, 'day')}` }))
    .toReversed()
}
