/*
 * Maps each kind of service on a map to the component that shows it, and hands the whole set to a
 * render function. The imports stand inside functions, so a part's code is asked for separately
 * from this one.
 */
import type { ReactNode } from 'react'
import type { MapServices } from '#tabletop/map-slots.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

/**
 * Built once for the module: a component made anew on each render would be a new type to React,
 * which would drop its state.
 */
const services: MapServices = {
  Shop: lazyPart(async () => (await import('./map-shop.tsx')).MapShop),
  PostOffice: lazyPart(async () => (await import('#estates/letters/map-postal-service.tsx')).MapPostalService),
  Person: lazyPart(async () => (await import('#world/people/npc-map-service.tsx')).NpcMapService),
  Training: lazyPart(async () => (await import('#world/training/downtime-activities.tsx')).DowntimeActivities),
  Property: lazyPart(async () => (await import('#estates/owned/property-details.tsx')).PropertyDetails),
  Listing: lazyPart(async () => (await import('#estates/register/map-listing-service.tsx')).MapListingService),
  Exchange: lazyPart(async () => (await import('#trade/exchanges/map-exchange-service.tsx')).MapExchangeService),
  Ship: lazyPart(async () => (await import('#estates/ships/ship-management.tsx')).ShipManagement),
}

/** What opens at a record on a map, each part with its first use. */
export function ServicesOnMap({ children }: { children: (all: MapServices) => ReactNode }) {
  // `children` is a function here, called with the set; it decides which part to draw.
  return children(services)
}
