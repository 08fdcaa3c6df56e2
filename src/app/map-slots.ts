import { lazy } from 'react'
import type { MapSlots } from '#tabletop/map-slots.ts'

/** What the application puts beside a map. */
export const mapSlots: MapSlots = {
  Tracker: lazy(async () => ({
    default: (await import('#encounters/workspace/encounter-map-editor.tsx')).EncounterMapEditor,
  })),
  Services: lazy(async () => ({ default: (await import('./map-services.ts')).ServicesOnMap })),
}
