import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isHero, isInParty, isPlayerCharacter } from '../party/character-placement.ts'
import { groupMembers, groupShipId } from '../party/group-members.ts'
import { groupMoveCommand } from '../party/group-move-command.ts'
import { mapPlaceKey } from '../world/place-keys.ts'
import { characterPlace } from '../world/zone-travel.ts'
import { placeOnMap } from './place-on-map.ts'
import { inParts, type TokenPlacement } from './token-placements.ts'
import { tokenOf } from './token-squares.ts'

/** What of the party, and of those who fight it, is still elsewhere, though the DM has set it down on a map. */
export interface PartyElsewhere {
  /** Most of the players' characters stand on the map. */
  isPartyHere: boolean
  /** The groups that the campaign has at another place. */
  groupIds: string[]
  /** The other maps on which the characters stand, too. */
  maps: MapRecord[]
  /** Brings all of it to the map. */
  commands: (ReturnType<typeof groupMoveCommand> | TokenPlacement)[]
}

/** Over the land one travels by journeys: a token there is only a sign of the party. */
export const isLand = ({ type }: MapRecord) => type === 'regional'

/** A picture without a place, and without a way to one, shows a corner of wherever the party is. */
function isAnywhere(table: CampaignTable, { id, connected }: MapRecord): boolean {
  const leadsTo = ({ connected: other }: MapRecord) => other?.links.some(({ targetMapId }) => targetMapId === id)
  return (
    mapPlaceKey(table, id) === `map:${id}` &&
    !connected?.links.length &&
    !readWorld(table.journal.world).maps.some(leadsTo)
  )
}

export function partyElsewhere(table: CampaignTable, map: MapRecord): PartyElsewhere {
  const heroes = table.purses.filter((purse) => tokenOf(map, purse.id) && isHero(table, purse))
  const purseIds = heroes.map(({ id }) => id)
  const place = mapPlaceKey(table, map.id)
  const staysPut = isLand(map) || isAnywhere(table, map)
  const groupIds = new Set(
    purseIds.flatMap((purseId) => {
      const now = characterPlace(table, purseId)
      return now.kind === 'zone' && now.zone !== place && !staysPut ? now.group : []
    }),
  )
  // Whoever scouts ahead doesn't take the others along, with however many animals.
  const isMostlyHere = (members: readonly Purse[]) => {
    const players = members.filter((purse) => isPlayerCharacter(table, purse))
    const counted = players.length > 0 ? players : members
    return counted.filter(({ id }) => tokenOf(map, id)).length * 2 > counted.length
  }
  const moving = [...groupIds].filter(
    (id) => groupShipId(table, id) === undefined && isMostlyHere(groupMembers(table, id)),
  )
  const { maps, combat } = readWorld(table.journal.world)
  // Where a fight goes on on another map, its enemies have come along.
  const isFighting = ({ encounterId }: MapToken) => combat?.mapId === map.id && encounterId === combat.encounterId
  const fighters = new Set(map.tokens?.filter(isFighting).map(({ combatantId }) => combatantId))
  const isHere = (token: MapToken) =>
    token.kind === 'character'
      ? purseIds.includes(token.entityId ?? '')
      : isFighting(token) && fighters.has(token.combatantId)
  const left = maps.flatMap((other) => {
    const { grid, tokens = [] } = other
    if (other.id === map.id || !grid || isLand(other)) return []
    return tokens.filter(isHere).map((before) => ({ map: other, mapId: other.id, grid, tokenId: before.id, before }))
  })
  const { id: mapId, grid } = map
  const removals = inParts(left).map((part): TokenPlacement[] => {
    const remove = part.map(({ map: _, ...token }) => token)
    return grid ? [{ kind: 'map-tokens-place', mapId, grid, place: [], remove }] : []
  })
  const at = purseIds.flatMap((purseId) => tokenOf(map, purseId) ?? [])[0]
  return {
    isPartyHere: isMostlyHere(table.purses.filter((purse) => purse.kind === 'character' && isInParty(table, purse))),
    groupIds: moving,
    maps: [...new Set(left.map((token) => token.map))],
    commands: [
      ...moving.map((groupId) => groupMoveCommand(table, groupId, placeOnMap(table, map, at))),
      ...removals.flat(),
    ],
  }
}
