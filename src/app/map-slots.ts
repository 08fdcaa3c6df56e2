import { lazy } from 'react'
import type { MapSlots } from '../tabletop/map-slots.ts'

/** What the application puts beside a map. */
export const mapSlots: MapSlots = {
  Tracker: lazy(async () => ({
    default: (await import('../encounters/workspace/encounter-map-editor.tsx')).EncounterMapEditor,
  })),
  Shop: lazy(async () => ({ default: (await import('./map-shop.tsx')).MapShop })),
  PostOffice: lazy(async () => ({
    default: (await import('../estates/letters/map-postal-service.tsx')).MapPostalService,
  })),
  Person: lazy(async () => ({ default: (await import('../world/people/npc-map-service.tsx')).NpcMapService })),
  Training: lazy(async () => ({
    default: (await import('../world/training/downtime-activities.tsx')).DowntimeActivities,
  })),
  Property: lazy(async () => ({ default: (await import('../estates/owned/property-details.tsx')).PropertyDetails })),
  Listing: lazy(async () => ({
    default: (await import('../estates/register/map-listing-service.tsx')).MapListingService,
  })),
  Exchange: lazy(async () => ({
    default: (await import('../trade/exchanges/map-exchange-service.tsx')).MapExchangeService,
  })),
  Ship: lazy(async () => ({ default: (await import('../estates/ships/ship-management.tsx')).ShipManagement })),
}
