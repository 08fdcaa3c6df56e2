/*
 * Puts provider kinds, lesson categories and wages into the words that people read.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { periodText } from '../../base/text.ts'
import type { lessonCategories, ServiceProviderKind } from '../../records/places/service-kinds.ts'
import type { HireRole, ServiceProvider } from '../../records/places/service-provider.ts'

/**
 * The `Record` type demands a label for each kind. `serviceUnavailableReason` puts these in lower
 * case within a sentence, so a label has to read well that way too.
 */
export const serviceKindLabels: Readonly<Record<ServiceProviderKind, string>> = {
  temple: 'Temple',
  workshop: 'Workshop',
  inn: 'Inn',
  trainer: 'Trainer',
  stable: 'Stable',
  courier: 'Courier',
  sage: 'Sage',
  fence: 'Fence',
  bank: 'Bank',
  hire: 'Hire',
}

export const lessonCategoryLabels: Readonly<Record<(typeof lessonCategories)[number], string>> = {
  martial: 'Martial',
  academic: 'Academic',
  profession: 'Skill or Profession',
}

/** "Workshop · scribe". */
export function serviceProviderLabel({ kind, specialty }: Pick<ServiceProvider, 'kind' | 'specialty'>): string {
  // An empty specialty counts as none, which avoids a dangling separator.
  return specialty ? `${serviceKindLabels[kind]} · ${specialty}` : serviceKindLabels[kind]
}

/** "2 gp / day", "5 sp / 7 days". */
export function wageLabel({ wageCopper, periodDays }: HireRole, per = ' / '): string {
  // `per` lets a caller join the two in other words, such as " every ".
  return `${formatCopper(wageCopper)}${per}${periodText(periodDays)}`
}
