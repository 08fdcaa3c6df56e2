/*
 * Turns standing on a map into a place for a group. A location is preferred, first the map's own
 * and then the one found through the map's place key; only when both are lacking is a position on
 * the map itself returned, with a null location.
 */
import { clamp } from '../../base/clamp.ts'
import { cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PartyPosition } from '../../records/party/party-position.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { GroupPlace } from '../party/party-groups.ts'
import { mapPlaceKey, placeLocationId } from '../world/place-keys.ts'
import { gridSquareCentre, type GridSquare } from './measure.ts'

/** Where somebody is who stands on a map: at the location that it shows; where there is none, just there. */
export function placeOnMap(table: CampaignTable, map: MapRecord, at: GridSquare | undefined): GroupPlace {
  const locationId = map.locationId ?? placeLocationId(table, mapPlaceKey(table, map.id))
  if (locationId !== undefined) return { locationId }
  // Without a grid or a square the middle of the map is taken. Clamping keeps the point on the
  // map: an x of 1.02 would become 1.
  const { x, y } = map.grid && at ? gridSquareCentre(map.grid, at) : { x: 0.5, y: 0.5 }
  const position: PartyPosition = {
    mapId: map.id,
    x: clamp(x, 0, 1),
    y: clamp(y, 0, 1),
    environment: 'Other',
    description: cutText(map.name, 200),
  }
  return { locationId: null, position }
}
