/*
 * Gathers what stands on a map, from markers to tokens, into one flat list of place records,
 * leaving out markers and tokens that a player may not know of. The same list feeds the icons on
 * the map and, handed to searchEntries, the search. Nothing here keeps state, so callers can
 * memoise the results by their inputs.
 */
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { MapPlaceRecord } from '#model/rules/maps/map-record-entries.ts'
import { effectiveMapType } from '#model/rules/maps/place-maps.ts'
import { tokenImagePoint, tokenSquareLabel } from '#model/rules/maps/tokens.ts'
import { isApart } from '#model/rules/party/party-groups.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapSearchResult } from '../frame/map-search.tsx'
import type { MapViewportProps } from './viewport-props.ts'

type Shown = Pick<MapViewportProps, 'map' | 'entities' | 'party' | 'groupPins' | 'tileMode'>

/** Markers and tokens that only the DM knows stay with the DM. */
export const isSeen = (isDm: boolean) => (one: { visibility: 'party' | 'dm' }) => isDm || one.visibility === 'party'

/**
 * A hidden marker gets past the filter for the DM alone, so the "DM only" note can't reach a
 * player. With no description the note stands by itself, without a leading dot.
 */
export function markerRecords({ markers }: MapRecord, isDm: boolean): MapPlaceRecord[] {
  return markers.filter(isSeen(isDm)).map(({ id, label, description, visibility, x, y }) => ({
    id,
    label,
    kind: 'Marker',
    point: { x, y },
    description: visibility === 'dm' ? [description, 'DM only'].filter(Boolean).join(' · ') : description,
  }))
}

/** Everything that stands on a map as an icon, and the tokens for those who search. */
export function mapRecords({ map, entities, party, groupPins, tileMode }: Shown, isDm: boolean): MapPlaceRecord[] {
  const { grid, tokens = [] } = map
  // The prefix keeps a group's id apart from the fixed id "party" and from the ids of other
  // records.
  const groups = groupPins.map(({ id, name, letter, where, point }): MapPlaceRecord => ({
    id: `group:${id}`,
    label: name,
    kind: 'Party',
    point,
    // Whoever is somewhere alone is no group.
    description: isApart(id) ? where : `Group ${letter} · ${where}`,
  }))
  // Stands in for the groups: it is used when there are no group pins, so the party isn't shown
  // twice.
  const whole: MapPlaceRecord[] = party ? [{ id: 'party', label: 'Party', kind: 'Party', point: party }] : []
  // Tokens need the grid to be turned into points on the picture, so without one, or outside tile
  // mode, they are left out. Entities are taken over as they come.
  return [
    ...markerRecords(map, isDm),
    ...entities,
    ...(grid && tileMode ? tokens.filter(isSeen(isDm)).map((token) => tokenRecord(token, grid)) : []),
    ...(groupPins.length > 0 ? groups : whole),
  ]
}

/**
 * Any token that isn't a ship becomes a "Combatant". The surface sorts by these very words:
 * combatants go to the token layer, ships to the icons.
 */
function tokenRecord(token: MapToken, grid: NonNullable<MapRecord['grid']>): MapPlaceRecord {
  const { id, label, kind, visibility } = token
  // Replaces the first "col" and no further one, so "col 3" would read "Column 3".
  const square = tokenSquareLabel(token).replace('col', 'Column')
  return {
    id,
    label,
    kind: kind === 'ship' ? 'Ship' : 'Combatant',
    point: tokenImagePoint(grid, token),
    description: visibility === 'dm' ? `${square} · DM only` : square,
  }
}

/**
 * A hit without a place is a map as a whole; choosing it opens that map without a point to go to.
 */
export interface FoundOnMaps extends MapSearchResult {
  place?: MapPlaceRecord
}

/** What the search looks through: this map first, then what stands on the others. */
export function searchEntries(
  { map, maps, table, searchOtherMaps }: Pick<MapViewportProps, 'map' | 'maps' | 'table' | 'searchOtherMaps'>,
  records: readonly MapPlaceRecord[],
): FoundOnMaps[] {
  // Map and kind are part of the key because an id alone can repeat: "party" may stand on several
  // maps.
  const found = (mapId: string, context: string, place: MapPlaceRecord): FoundOnMaps => ({
    key: `record:${mapId}:${place.kind}:${place.id}`,
    label: place.label,
    kind: place.kind,
    context,
    mapId,
    record: place.id,
    place,
  })
  const kinds = maps.map((each): FoundOnMaps => {
    const kind = effectiveMapType(each, table)
    return { key: `map:${each.id}`, label: each.name, kind: 'Map', context: kind, mapId: each.id }
  })
  // The maps themselves lead the list, before anything that stands on them.
  return [
    ...kinds,
    ...records.map((place) => found(map.id, map.name, place)),
    ...searchOtherMaps().map(({ mapId, context, record }) => found(mapId, context, record)),
  ]
}

/** The place that a map shows, unless somebody fights there, and whether players don't see it. */
export function mapSubtitle({ map, table }: Pick<MapViewportProps, 'map' | 'table'>, isFight: boolean) {
  if (isFight) return 'Combat'
  const place = findById(readMarket(table.journal.market).locations, map.locationId ?? '')?.name
  // Joins what there is: "Harbour · DM only" for a hidden map with a place, one part alone, or an
  // empty text when neither applies.
  return [place, !map.visible && 'DM only'].filter(Boolean).join(' · ')
}
