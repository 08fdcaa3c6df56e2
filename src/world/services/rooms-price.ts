import { formatCopper } from '#model/base/money/money-text.ts'
import type { InnTier } from '#model/records/places/service-offer.ts'

/** "from 7 cp/night", for the cheapest of these rooms. */
export function roomsPrice(tiers: readonly InnTier[]): string {
  return `from ${formatCopper(Math.min(...tiers.map(({ nightCopper }) => nightCopper)))}/night`
}
