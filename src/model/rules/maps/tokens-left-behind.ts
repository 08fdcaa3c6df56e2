/*
 * Finds characters whose group has moved on while their token still stands on another map. For
 * each purse it compares the place of the group with the maps that hold the token, then looks for
 * a map to go to. Tokens that share both maps end up in one entry.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { groupPlace, standpointOf } from '../party/party-groups.ts'
import { locationPlaceKey, mapPlaceKey, mapsAtPlace } from '../world/place-keys.ts'
import { mapsForLocation } from './place-maps.ts'
import { tokenOf } from './token-squares.ts'

/** Tokens on the map of a place that their characters have left, and the map of where they are now. */
export interface LeftBehind {
  from: MapRecord
  to: MapRecord
  tokens: MapToken[]
}

/** Of these characters, whose tokens didn't go along with them. */
export function tokensLeftBehind(table: CampaignTable, purseIds: readonly string[]): LeftBehind[] {
  const { maps } = readWorld(table.journal.world)
  const found: LeftBehind[] = []
  for (const purseId of purseIds) {
    const { locationId, position } = groupPlace(table, standpointOf(table, purseId))
    // A group with a position of its own gets no place here, and is passed over below.
    const place = position ? undefined : locationPlaceKey(table, locationId)
    const standing = maps.filter((map) => map.grid && tokenOf(map, purseId))
    const from = standing[0]
    // One token at the right place is enough to skip the character, even if others stand
    // elsewhere.
    if (place === undefined || !from || standing.some(({ id }) => mapPlaceKey(table, id) === place)) continue
    const there = [...mapsForLocation(maps, locationId), ...mapsAtPlace(table, place)]
    // Maps of the location itself come first; one without a grid or hidden from players won't do.
    const to = there.find(({ grid, visible }) => grid && visible)
    const token = tokenOf(from, purseId)
    if (!to || !token) continue
    const others = found.find((each) => each.from === from && each.to === to)
    if (others) others.tokens.push(token)
    else found.push({ from, to, tokens: [token] })
  }
  return found
}
