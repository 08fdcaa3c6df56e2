import { findById } from '../../base/index-of-id.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { tokenOf } from '../maps/token-squares.ts'
import { groupBadge } from '../party/group-badge.ts'
import { groupMembers, groupShipId } from '../party/group-members.ts'
import { currentGroupId, groupPlace, partyGroupIds, standpointOf } from '../party/party-groups.ts'
import { journeyUnderWay } from '../travel/journeys.ts'
import { locationPlaceKey, mapPlaceKey, placeKeyName } from './place-keys.ts'
import {
  type DistanceEstimate,
  placeDistanceEstimate,
  placeKindOf,
  placesAdjacent,
  type PlaceSplitRule,
  placeSplitRule,
  placeTravelSettings,
} from './place-travel.ts'

type CharacterPlace =
  /** On the road; the map is the one that shows where. */
  { kind: 'travel'; mapId?: string | undefined } | { kind: 'zone'; zone: string; group: string } | { kind: 'unknown' }

/** Where a character is, by its group; else by the map that its token is on. */
export function characterPlace(table: CampaignTable, purseId: string, fromMapId?: string | null): CharacterPlace {
  const group = currentGroupId(table, purseId)
  const { locationId, position } = groupPlace(table, group)
  if (journeyUnderWay(table, group) || isOnTheRoad(table, group)) return { kind: 'travel', mapId: position?.mapId }
  const mapId = position?.mapId ?? fromMapId
  const zone = locationPlaceKey(table, locationId) ?? (mapId ? mapPlaceKey(table, mapId) : undefined)
  return zone === undefined ? { kind: 'unknown' } : { kind: 'zone', zone, group }
}

/**
 * The map on which a character stands. Of several with a token it is the scene that players see, else the one where the
 * character's group is.
 */
export function mapOfCharacter(
  table: CampaignTable,
  maps: readonly MapRecord[],
  purseId: string,
): MapRecord | undefined {
  // Where fog lies over their own character, players are told no more than that it stands there.
  const standing = maps.filter((map) => tokenOf(map, purseId) ?? map.tabletop?.coveredPurseIds?.includes(purseId))
  if (standing.length < 2) return standing[0]
  const { activeMapId } = tabletopSessionOf(readWorld(table.journal.world))
  const place = characterPlace(table, purseId)
  const isThere = ({ id }: MapRecord) => place.kind === 'zone' && mapPlaceKey(table, id) === place.zone
  return findById(standing, activeMapId ?? '') ?? standing.find(isThere) ?? standing[0]
}

/** Out in the land one travels by journeys. Elsewhere, who stands just somewhere on a map is at the place that it shows. */
export function isOnTheRoad(table: CampaignTable, groupId: string): boolean {
  const { position } = groupPlace(table, groupId)
  if (!position) return false
  const { mapId = '' } = position
  const isGone = !findById(readWorld(table.journal.world).maps, mapId)
  return isGone || placeTravelSettings(table, mapPlaceKey(table, mapId)).travel === 'journey'
}

/**
 * The group that somebody finds at a place: who comes back to a hidden one doesn't show up among the others there. One that
 * nobody gave a place yet is where its tokens are.
 */
export function groupAtPlace(
  table: CampaignTable,
  key: string,
  own?: string,
  groupIds = partyGroupIds(table),
): string | undefined {
  const there = groupIds.filter((groupId) => {
    if (groupId === own) return false
    const { locationId, position } = groupPlace(table, groupId)
    if (position) return position.mapId !== undefined && mapPlaceKey(table, position.mapId) === key
    const place = locationPlaceKey(table, locationId)
    return place === undefined ? hasTokenAt(table, groupId, key) : place === key
  })
  const isHidden = (groupId: string | undefined) => groupBadge(table, groupId).hidden
  return there.find((groupId) => isHidden(groupId) === isHidden(own)) ?? there[0]
}

function hasTokenAt(table: CampaignTable, groupId: string, key: string): boolean {
  const members = groupMembers(table, groupId)
  const { maps } = readWorld(table.journal.world)
  return maps.some((map) => members.some(({ id }) => tokenOf(map, id)) && mapPlaceKey(table, map.id) === key)
}

/** A move that takes a character away from its group; `from` and `to` are keys of places. */
export type GroupChange =
  | { kind: 'join'; group: string; from: string; to: string; rule: PlaceSplitRule }
  | { kind: 'split'; from: string; to: string; rule: PlaceSplitRule }

/** What it would mean for a character to go to another map. */
export type ZoneTravelCheck =
  | GroupChange
  | { kind: 'same' }
  | ({ kind: 'far'; from: string; to: string } & DistanceEstimate)
  | { kind: 'refused'; message: string }

export function checkZoneTravel(
  table: CampaignTable,
  { id, name }: Pick<Purse, 'id' | 'name'>,
  toMapId: string,
  fromMapId?: string | null,
): ZoneTravelCheck {
  // Cabins, holds and decks are all the ship, and the quay is a step away.
  if (groupShipId(table, standpointOf(table, id) ?? mainGroupId) !== undefined) return { kind: 'same' }
  const place = characterPlace(table, id, fromMapId)
  if (place.kind === 'travel') {
    if (place.mapId === toMapId) return { kind: 'same' }
    return refused(`${name} is on the road. Tokens follow only onto the map with the party marker.`)
  }
  if (place.kind === 'unknown') return refused(`${name} has no place yet. Use Place my token.`)

  const { zone: from, group: own } = place
  const to = mapPlaceKey(table, toMapId)
  if (to === from) return { kind: 'same' }
  if (!placesAdjacent(table, from, to)) {
    // Nobody travels for days from one dungeon's door to the next.
    const isUnderground = [from, to].every((key) => placeKindOf(table, key) === 'dungeon')
    if (isUnderground) return refused(`${name} knows no way there from ${placeKeyName(table, from)}.`)
    return { kind: 'far', from, to, ...placeDistanceEstimate(table, from, to) }
  }
  const rule = placeSplitRule(table, from)
  const group = groupAtPlace(table, to, own)
  return group === undefined ? { kind: 'split', from, to, rule } : { kind: 'join', group, from, to, rule }
}

function refused(reason: string): ZoneTravelCheck {
  return { kind: 'refused', message: `Viewing only — ${reason}` }
}

/** Why a token can't go there; nothing if it can, though the party may have a say. */
export function zoneTravelMessage(check: ZoneTravelCheck): string | undefined {
  if (check.kind === 'refused') return check.message
  if (check.kind !== 'far') return undefined
  return `This trip takes about ${countOf(check.days, 'day')}. Ask your DM to plan the journey.`
}
