import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { voyagesOn } from '#model/rules/maps/map-record-entries.ts'
import { type GroupBadge, groupBadge } from '#model/rules/party/group-badge.ts'
import { groupShipId, partyStandpoints, seatStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlaceLabel } from '#model/rules/party/group-summaries.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { locationAnchor } from '#model/rules/places/location-anchor.ts'
import { mapPlaceKey } from '#model/rules/world/place-keys.ts'
import { groupAtPlace } from '#model/rules/world/zone-travel.ts'
import type { Seat } from '#storage/device/seat.ts'

/** Where a map shows a group: out on its road, else at its place. */
function groupPoint(table: CampaignTable, map: MapRecord, groupId?: string): MapPoint | undefined {
  const { position, locationId } = groupPlace(table, groupId)
  // One that travels on another map is at none of its places.
  const point = position ? position.mapId === map.id && position : locationAnchor(map, table, locationId)
  if (!point || point.x === undefined || point.y === undefined) return undefined
  return { x: point.x, y: point.y }
}

/** Where a map shows the party: with its main group, or where everybody went without it. */
export function partyPoint(table: CampaignTable, map: MapRecord): MapPoint | undefined {
  return groupPoint(table, map, partyStandpoints(table)[0])
}

/** Where a map shows a player's own people, be it on their ship's way: the others may be far off. */
export function ownPoint(
  table: CampaignTable,
  map: MapRecord,
  seat: Pick<Seat, 'role' | 'purseIds'>,
): MapPoint | undefined {
  if (seat.role === 'dm') return undefined
  const points = seatStandpoints(table, seat).flatMap((standpoint) => {
    const shipId = groupShipId(table, standpoint)
    const ship = shipId && voyagesOn(table, map).find((voyage) => voyage.shipId === shipId)
    return (ship ? ship.point : groupPoint(table, map, standpoint)) ?? []
  })
  return points[0]
}

/** Whom the DM means by the party on a map: of a divided one, the group at that place, or else the first. */
export function partyHere(table: CampaignTable, map: MapRecord): string | undefined {
  const standpoints = partyStandpoints(table)
  return groupAtPlace(table, mapPlaceKey(table, map.id), undefined, standpoints) ?? standpoints[0]
}

export interface GroupOnMap extends Pick<GroupBadge, 'id' | 'name' | 'letter' | 'colour'> {
  /** Where it is, in words. */
  readonly where: string
  readonly point: MapPoint
}

/** Each of the party's groups that a map shows. */
export function partyMemberPoints(table: CampaignTable, map: MapRecord): GroupOnMap[] {
  return partyStandpoints(table).flatMap((groupId): GroupOnMap[] => {
    const point = groupPoint(table, map, groupId)
    const { id, name, letter, colour } = groupBadge(table, groupId)
    return point ? [{ id, name, letter, colour, where: groupPlaceLabel(table, groupId), point }] : []
  })
}
