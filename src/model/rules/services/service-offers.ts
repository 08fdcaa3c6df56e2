import { ceilCopper, Exact } from '../../base/money/exact.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isLinkProviderKind, type ServiceProviderKind } from '../../records/places/service-kinds.ts'
import type { ServiceOffer, ServiceTime } from '../../records/places/service-offer.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import type { CoachRoute } from '../../records/places/service-routes.ts'
import type { ServiceRumour } from '../../records/places/service-rumour.ts'

/** How the time of an offer counts where the kind of provider leaves no choice. */
export const serviceTimeByKind: Readonly<Partial<Record<ServiceProviderKind, ServiceTime['kind']>>> = {
  temple: 'instant',
  workshop: 'downtime-days',
  inn: 'per-night',
  sage: 'instant',
  trainer: 'training',
  courier: 'delivery',
}

/** What can be ordered. */
export function approvedOffers({ offers }: Pick<ServiceProvider, 'offers'>): ServiceOffer[] {
  return offers.filter((offer) => offer.approved)
}

/** Whether players find anything at a provider. */
export function providerHasOffers(provider: Pick<ServiceProvider, 'kind' | 'offers'>): boolean {
  return isLinkProviderKind(provider.kind) || provider.offers.some((offer) => offer.approved)
}

/** Where a coach goes; its way is worked out for each customer. */
export function routeAsOffered({ key, toLocationId, paceMilesPerDay }: CoachRoute): CoachRoute {
  return { key, toLocationId, paceMilesPerDay }
}

export function rumourAsOffered({ id, teaser, priceCopper, once }: ServiceRumour) {
  return { id, teaser, priceCopper, once }
}

/** The most nights, days, letters or items of one order. */
export function maxServiceUnits({ time, maxDays = 250, maxUnits = 1 }: ServiceOffer): number {
  if (time.kind === 'coach') return 1
  if (time.kind === 'per-night') return time.maxNights
  return time.kind === 'training' ? maxDays : maxUnits
}

/** For how many characters one order may be. */
export function serviceBeneficiaryBounds(
  kind: ServiceProviderKind,
  { target }: Pick<ServiceOffer, 'target'>,
): { min: number; max: number } {
  if (target) return { min: 0, max: 0 }
  if (kind === 'inn') return { min: 1, max: 20 }
  return kind === 'temple' || kind === 'trainer' ? { min: 1, max: 1 } : { min: 0, max: 0 }
}

const outOfRange = 'Service price exceeds the supported copper range.'

export function servicePriceCopper(amount: number | Exact): number {
  return ceilCopper(amount, outOfRange)
}

/** The fee of a lesson: its share of a day of training, rounded up. */
export function lessonFeeCopper(minutes: number, dayCopper: number, trainingHoursPerDay: number): number {
  const fee = Exact.of(dayCopper)
    .times(minutes)
    .over(trainingHoursPerDay * 60)
  return ceilCopper(fee, 'Lesson fee exceeds the supported copper range.')
}

/** Whether a holding, as players see it, is of the material that an offer needs. */
export function matchesMaterial(
  holding: Pick<Holding, 'materialKey' | 'name'>,
  materialKey: string | undefined,
): boolean {
  if (materialKey === undefined || holding.materialKey === materialKey) return true
  return !holding.materialKey && holding.name.toLowerCase().includes(materialKey.replaceAll(/[-_.]/g, ' '))
}
