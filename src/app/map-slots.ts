import type { MapSlots } from '#tabletop/map-slots.ts'
import { lazyPart } from '#ui/lazy-part.tsx'

/** What the application puts beside a map. */
export const mapSlots: MapSlots = {
  Tracker: lazyPart(async () => (await import('#encounters/workspace/encounter-map-editor.tsx')).EncounterMapEditor),
  Services: lazyPart(async () => (await import('./map-services.ts')).ServicesOnMap),
}
