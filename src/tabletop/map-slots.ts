import type { ComponentType, ReactNode } from 'react'
import type { Holding } from '#model/records/items/holding.ts'

/** What other parts of the application put beside a map; without its part, a place stays empty. */
export interface MapSlots {
  /** Where the DM runs an encounter. */
  Tracker?: ComponentType<{ id: string }>
  /** Hands over what records on the map offer, once somebody opens one: the map itself loads none of it. */
  Services?: ComponentType<{ children: (services: MapServices) => ReactNode }>
}

/** The screens that open at a record of each kind. */
export interface MapServices {
  Shop: ComponentType<{ shopId: string; onRemoved: () => void }>
  PostOffice: ComponentType
  Person: ComponentType<{ npcId: string; onFarewell: () => void }>
  /** Lessons for somebody who was met. */
  Training: ComponentType<{ initialNpcId?: string }>
  Property: ComponentType<{ propertyId?: string }>
  Listing: ComponentType<{ listingId: string }>
  Exchange: ComponentType<{ exchangeId: string }>
  Ship: ComponentType<{ holding: Holding }>
}
