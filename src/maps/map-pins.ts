/*
 * Turns the different things that stand on a map into one flat list of pins for `MapView` to draw.
 * Names and link targets are looked up in the campaign table when the list is built, so a renamed
 * location shows its new name on the next call. Whatever can't be resolved becomes false or
 * undefined on the way and is dropped at the end.
 */
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { type RecordReference, recordReferenceKey } from '#model/records/world/record-reference.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapRecordName } from '#model/rules/maps/placed-records.ts'
import { recordHrefs } from '#shell/palette/record-entries.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

/**
 * Takes x and y from `MapPoint` as fractions of the map's width and height, from 0 to 1. `key`
 * serves as the React key in `MapView`, so it has to tell pins of different origin apart.
 */
export interface MapPin extends MapPoint {
  key: string
  label: string
  emblem: NavigationIcon
  /** What it opens: another map, or the screen of a record. */
  href?: string | undefined
  /** Only the DM has it. */
  hidden?: boolean
}

/**
 * Typed over every kind of record reference, so a new kind doesn't compile until it has an icon
 * here.
 */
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
export function mapPins(table: CampaignTable, map: MapRecord, seat: Seat): MapPin[] {
  const { maps, partyPosition } = readWorld(table.journal.world)
  const { locations } = readMarket(table.journal.market)
  const { placements = [], links = [] } = map.connected ?? {}
  const hrefs = recordHrefs(table, seat)
  const pins: (MapPin | false | undefined)[] = [
    ...map.anchors.map(({ x, y, locationId }) => {
      // An anchor whose location is gone yields undefined here and gets no pin.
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
      // The placement's own label wins over the record's name; a placement with neither is left
      // out.
      const name = label ?? mapRecordName(table, record)
      const href = hrefs.get(recordReferenceKey(record))
      const emblem = emblems[record.kind]
      return name !== undefined && { key: id, x, y, label: name, emblem, href, hidden: visibility === 'dm' }
    }),
    ...links.map(({ id, x, y, label, targetMapId, visibility }) => {
      // A link is kept only while its target is among the world's maps, so no entrance leads to a
      // deleted one.
      const isOpen = maps.some((other) => other.id === targetMapId)
      const href = `/maps?map=${encodeURIComponent(targetMapId)}`
      return isOpen && { key: id, x, y, label, emblem: 'Entrance' as const, href, hidden: visibility === 'dm' }
    }),
  ]
  // Compared with undefined rather than by truthiness, because 0 is a real position: a party at x
  // 0, y 0.4 stands on the left edge and must still get its pin.
  const { x, y, mapId } = partyPosition ?? {}
  if (mapId === map.id && x !== undefined && y !== undefined)
    pins.push({ key: 'party', x, y, label: 'Party', emblem: 'Party' })
  return pins.filter((pin) => pin !== undefined && pin !== false)
}
