import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ConnectedMap, MapLink } from '#model/records/world/connected-map.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { compareNames } from '#model/base/compare-names.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { SearchOptions } from '#ui/controls/search-select.tsx'

/** An entrance that is still being set up, while the DM looks for the view that it opens. */
export type EntranceDraft = Pick<MapLink, 'label' | 'visibility' | 'entry'> & {
  /** The map that it stands on. */
  mapId: string
  point: MapPoint
  /** The map that it leads to. */
  target: string
}

export interface RecordPlacementFormProps {
  map: MapRecord
  table: CampaignTable
  /** Something inside is being talked about. */
  reveal?: boolean
  /** Where the DM tapped the map. */
  point?: MapPoint | undefined
  /** Lets the DM tap the map. */
  begin: () => void
  /** Hears that something was saved. */
  done: () => void
  only?: 'record' | 'entrance'
  entranceDraft?: EntranceDraft | undefined
  /** Lets the DM choose the entrance's view on the map behind it. */
  pickEntry?: (draft: EntranceDraft) => void
}

/** What each of the forms here works on. */
export interface ConnectionFormProps extends Omit<RecordPlacementFormProps, 'reveal'> {
  connected: ConnectedMap
  /** The command that gives the map other connections. */
  save: (connected: ConnectedMap) => DeviceCommand
}

/** The campaign's other maps, for a choice; the first option chooses none. */
export function otherMaps(table: CampaignTable, map: MapRecord, none: string): SearchOptions {
  const others = readWorld(table.journal.world).maps.filter(({ id }) => id !== map.id)
  return [{ value: '', label: none }, ...others.toSorted((a, b) => compareNames(a.name, b.name))]
}

export function percents({ x, y }: MapPoint): string {
  return `${Math.round(x * 100)}%, ${Math.round(y * 100)}%`
}
