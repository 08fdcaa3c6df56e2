import type { MapCamera, MapPoint } from '../../records/world/map-point.ts'
import type { RecordReference } from '../../records/world/record-reference.ts'

/** The kinds of things on a map, as its layers name them. */
export const mapRecordKinds = [
  'Map',
  'Listing',
  'Exchange',
  'Dock',
  'Journal',
  'Handout',
  'Location',
  'Marker',
  'NPC',
  'Character',
  'Shop',
  'Black market',
  'Property',
  'Post office',
  'Party',
  'Combatant',
  'Ship',
] as const

export type MapRecordKind = (typeof mapRecordKinds)[number]

/** One thing that is drawn at a point of a map. */
export interface MapPlaceRecord {
  readonly id: string
  readonly label: string
  readonly kind: MapRecordKind
  readonly point: MapPoint
  readonly reference?: RecordReference
  readonly description?: string
  /** Entrances: where they lead, and the view with which that map opens. */
  readonly targetMapId?: string
  readonly entry?: MapCamera
  /** Pins of people may show their portrait. */
  readonly style?: 'icon' | 'portrait'
}
