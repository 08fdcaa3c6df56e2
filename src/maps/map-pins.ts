import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapRecordName } from '#model/rules/maps/placed-records.ts'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

export interface MapPin extends MapPoint {
  key: string
  label: string
  emblem: NavigationIcon
  /** The map that it leads to. */
  targetMapId?: string
  /** Only the DM has it. */
  hidden?: boolean
}

const emblems: Record<RecordReference['kind'], NavigationIcon> = {
  location: 'Place',
  shop: 'store',
  npc: 'users',
  character: 'Character',
  property: 'Place',
  listing: 'scroll',
  exchange: 'coins',
  facility: 'Place',
  entry: 'book',
  handout: 'Handouts',
}

/** Everything that stands on a map, as far as the campaign still has it. */
export function mapPins(table: CampaignTable, map: MapRecord): MapPin[] {
  const { maps, partyPosition } = readWorld(table.journal.world)
  const { locations } = readMarket(table.journal.market)
  const { placements = [], links = [] } = map.connected ?? {}
  const pins: (MapPin | false | undefined)[] = [
    ...map.anchors.map(({ x, y, locationId }) => {
      const place = findById(locations, locationId)
      return place && { key: `anchor:${locationId}`, x, y, label: place.name, emblem: 'Place' as const }
    }),
    ...map.markers.map(({ id, x, y, label, visibility }) => ({
      key: `marker:${id}`,
      x,
      y,
      label,
      emblem: 'Marker' as const,
      hidden: visibility === 'dm',
    })),
    ...placements.map(({ id, x, y, label, record, visibility }) => {
      const name = label ?? mapRecordName(table, record)
      return (
        name !== undefined && { key: id, x, y, label: name, emblem: emblems[record.kind], hidden: visibility === 'dm' }
      )
    }),
    ...links.map(({ id, x, y, label, targetMapId, visibility }) => {
      const isOpen = maps.some((other) => other.id === targetMapId)
      return isOpen && { key: id, x, y, label, emblem: 'Entrance' as const, targetMapId, hidden: visibility === 'dm' }
    }),
  ]
  const { x, y, mapId } = partyPosition ?? {}
  if (mapId === map.id && x !== undefined && y !== undefined)
    pins.push({ key: 'party', x, y, label: 'Party', emblem: 'Party' })
  return pins.filter((pin) => pin !== undefined && pin !== false)
}
