import type { ReactNode } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapCamera, MapPoint } from '#model/records/world/map-point.ts'
import type { MapMarker, MapRecord } from '#model/records/world/map-record.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import type { MapSlots } from '../map-slots.ts'
import type { ViewScope } from '../camera/view-memory.ts'
import type { GroupOnMap } from './party-on-map.ts'

/** What a tap on the map places. */
export type PlacementKind = 'party' | 'marker' | 'anchor' | 'record' | 'token' | 'place'

/** The DM's tools that put something on the map, or set up how it is played on. */
export type SetupTool = 'party' | 'marker' | 'entrance' | 'record' | 'anchor' | 'token' | 'grid'

/** The DM's setup tools, where there are any. */
export interface MapSetup {
  tool: SetupTool | undefined
  /** With a marker, that one is changed instead of a new one made. */
  arm: (tool: SetupTool, point?: MapPoint, marker?: MapMarker) => void
  panel: ReactNode
  closePanel: () => void
}

/** What happens once, each time with another nonce. */
interface Request {
  mapId: string
  nonce: string
}

/** The workspace knows the campaign and which map is shown; the viewport shows it and takes the input. */
export interface MapViewportProps {
  map: MapRecord
  /** The DM brought the player's view there. */
  isLed: boolean
  /** The maps that this seat may open. */
  maps: readonly MapRecord[]
  table: CampaignTable
  viewScope: ViewScope
  slots: MapSlots
  /** Everything that stands on this map, but for markers, tokens and the party. */
  entities: readonly MapPlaceRecord[]
  /** What stands on the other maps, looked up when somebody searches. */
  searchOtherMaps: () => readonly { mapId: string; context: string; record: MapPlaceRecord }[]

  /** Back, the maps around this one, and all of them. */
  navigation: (close: () => void) => ReactNode
  parentMap: MapRecord | undefined
  goParent: () => void
  selectMap: (mapId: string, view?: MapCamera) => void
  /** Opens the map of a place, if it has one that opens by itself. */
  openLocation: (locationId: string) => boolean

  /** Contents of the settings drawer. */
  settings: { thisMap: ReactNode; places: ReactNode; players: ReactNode; connected?: ReactNode; combat?: ReactNode }

  /** The map's squares are shown and tokens stand on them. */
  tileMode: boolean
  toggleGrid: () => void
  /** A fight decides about the squares. */
  gridLocked: boolean

  /** Where the party stands on this map. */
  party: MapPoint | undefined
  /** Where its groups stand, while it is divided. */
  groupPins: readonly GroupOnMap[]

  placementKind: PlacementKind | undefined
  point: MapPoint | undefined
  onPlace: (point: MapPoint) => void
  stopPlacing: () => void
  /** While the DM pins a record to its exact spot. */
  placeBar: ReactNode
  setup: MapSetup | undefined
  /** While the view is chosen with which another map opens behind an entrance. */
  entryPick: { label: string; use: (view: MapCamera) => void; cancel: () => void } | undefined

  /** A view to open with. */
  entryCamera: (Request & { view: MapCamera }) | undefined
  /** A record to show. */
  openRecord: (Request & { reference: RecordReference }) | undefined
  onRecordMissing: () => void

  /** The journey, or the planner, that an address asks for. */
  plan: string | undefined
  onPlanOpened: () => void

  /** The quest that an address asks for. */
  questId: string | undefined

  selectedToken: string
  onTokenSelect: (tokenId: string) => void
  notice: string
  dismissNotice: () => void
}
