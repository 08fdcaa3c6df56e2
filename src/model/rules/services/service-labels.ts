import {
  type lessonCategories,
  type ServiceProviderKind,
  serviceProviderKinds,
} from '../../records/places/service-kinds.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'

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

/** Kinds whose services lead to something that isn't there yet: nobody is offered them before it is. */
const awaited: readonly ServiceProviderKind[] = ['hire']

export const offeredServiceKinds = serviceProviderKinds.filter((kind) => !awaited.includes(kind))

/** "Workshop · scribe". */
export function serviceProviderLabel({ kind, specialty }: Pick<ServiceProvider, 'kind' | 'specialty'>): string {
  return specialty ? `${serviceKindLabels[kind]} · ${specialty}` : serviceKindLabels[kind]
}
