import { lazy, type ReactNode } from 'react'
import type { MapServices } from '#tabletop/map-slots.ts'

const services: MapServices = {
  Shop: lazy(async () => ({ default: (await import('./map-shop.tsx')).MapShop })),
  PostOffice: lazy(async () => ({
    default: (await import('#estates/letters/map-postal-service.tsx')).MapPostalService,
  })),
  Person: lazy(async () => ({ default: (await import('#world/people/npc-map-service.tsx')).NpcMapService })),
  Training: lazy(async () => ({
    default: (await import('#world/training/downtime-activities.tsx')).DowntimeActivities,
  })),
  Property: lazy(async () => ({ default: (await import('#estates/owned/property-details.tsx')).PropertyDetails })),
  Listing: lazy(async () => ({
    default: (await import('#estates/register/map-listing-service.tsx')).MapListingService,
  })),
  Exchange: lazy(async () => ({
    default: (await import('#trade/exchanges/map-exchange-service.tsx')).MapExchangeService,
  })),
  Ship: lazy(async () => ({ default: (await import('#estates/ships/ship-management.tsx')).ShipManagement })),
}

/** What opens at a record on a map, each part with its first use. */
export function ServicesOnMap({ children }: { children: (all: MapServices) => ReactNode }) {
  return children(services)
}
