import { canonicalJson } from '../../base/canonical-json.ts'
import { byCodeUnit, joinNames } from '../../base/text.ts'
import { findById } from '../../base/index-of-id.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterPlacement, isInParty, isPlayerCharacter, storedPlacement } from './character-placement.ts'
import {
  activeGroupId,
  activeGroups,
  groupPlace,
  isApart,
  partyGroupIds,
  partyGroups,
  purseGroupId,
  standpointOf,
  standpointShipId,
} from './party-groups.ts'

/** From where a purse can act; a party fund goes where anybody of the seat is. */
export function purseStandpoints(table: CampaignTable, purseId: string, seatPurseIds?: readonly string[]): string[] {
  if (findById(table.purses, purseId)?.kind !== 'party') return [standpointOf(table, purseId) ?? mainGroupId]
  return seatPurseIds ? standpointsOf(table, seatPurseIds) : partyStandpoints(table)
}

/** From where anybody of the party acts, or this purse. */
export function fromAnywhere(table: CampaignTable, purseId: string): string[] {
  return [...new Set([...partyGroupIds(table), ...purseStandpoints(table, purseId)])]
}

/** From where a seat reaches people, shops and all else; the DM looks from where the party is. */
export function seatStandpoints(table: CampaignTable, actor: Rights): string[] {
  if (actor.role === 'dm') return partyStandpoints(table)
  const visible = actor.purseIds.filter(
    (purseId) => storedPlacement(table, purseId)?.visible ?? table.purses.some((purse) => purse.id === purseId),
  )
  return standpointsOf(table, visible)
}

function standpointsOf(table: CampaignTable, purseIds: readonly string[]): string[] {
  const all = new Set(purseIds.flatMap((purseId) => standpointOf(table, purseId) ?? []))
  if (all.size === 0) return [mainGroupId]
  return [...partyGroupIds(table).filter((groupId) => all.has(groupId)), ...[...all].filter(isApart)]
}

/** The groups that a seat travels with; the main group when it travels with none. */
export function actorGroupIds(table: CampaignTable, actor: Rights): string[] {
  if (actor.role === 'dm') return partyGroupIds(table)
  const groupIds = seatStandpoints(table, actor).filter((standpoint) => !isApart(standpoint))
  return groupIds.length > 0 ? groupIds : [mainGroupId]
}

/**
 * Where the party is, as far as somebody may know: a hidden group keeps its ways to itself, and one that everybody has
 * left is nowhere. Players are also where their own characters are.
 */
export function partyStandpoints(table: CampaignTable, actor: Rights = { role: 'dm', purseIds: [] }): string[] {
  const own = actor.role === 'dm' ? [] : seatStandpoints(table, actor)
  const hidden = new Set(activeGroups(table).flatMap((group) => (group.hidden ? group.id : [])))
  const isKnown = (purse: Purse) =>
    actor.role === 'dm' || (purse.control !== 'npc' && characterPlacement(table, purse).visible)
  const party = table.purses.filter((purse) => {
    return purse.kind === 'character' && isInParty(table, purse) && isKnown(purse)
  })
  const peopled = new Set(party.flatMap(({ id }) => standpointOf(table, id) ?? []))
  const known = partyGroupIds(table).filter(
    (groupId) =>
      own.includes(groupId) ||
      ((actor.role === 'dm' || !hidden.has(groupId)) && (party.length === 0 || peopled.has(groupId))),
  )
  // Those who went aboard alone are of the party, too.
  return [...known, ...new Set([...peopled, ...own].filter(isApart))]
}

/** Those of the party who are together at a standpoint: in a group, or aboard a ship without one. */
export function groupMembers(table: CampaignTable, groupId: string): Purse[] {
  return table.purses.filter((purse) => {
    if (isApart(groupId)) return isInParty(table, purse) && standpointOf(table, purse.id) === groupId
    const own = purse.kind === 'character' ? purseGroupId(table, purse.id) : undefined
    return own !== undefined && activeGroupId(table, own) === groupId
  })
}

/**
 * Whether players lead a group without somebody, too. The DM's companions go along with the last player: a wolf that stayed
 * behind would be the party.
 */
export function isLedWithout(table: CampaignTable, groupId: string, purseId: string): boolean {
  return groupMembers(table, groupId).some((purse) => purse.id !== purseId && isPlayerCharacter(table, purse))
}

/**
 * The group that some people leave together, where they stay until they move: the main one, if they are from several.
 * Whoever was somewhere alone comes to them.
 */
export function groupLeftBy(table: CampaignTable, purseIds: readonly string[]): string {
  const known = purseIds.flatMap((purseId) => purseGroupId(table, purseId) ?? [])
  const left = new Set(known.map((groupId) => activeGroupId(table, groupId)))
  const [only = mainGroupId] = left
  return left.size > 1 ? mainGroupId : only
}

/** Who goes along with some groups, in words: the party only where nobody of it is left behind, such as at sea. */
export function travellersName(table: CampaignTable, groupIds: readonly string[]): string {
  const going = new Set(groupIds.flatMap((groupId) => groupMembers(table, groupId)))
  const party = table.purses.filter((purse) => purse.kind === 'character' && isInParty(table, purse))
  const isAll = going.size === 0 || party.every((purse) => going.has(purse))
  return isAll ? 'The party' : joinNames([...going].map(({ name }) => name))
}

/** The ship that a whole group is aboard. */
export function groupShipId(table: CampaignTable, groupId: string): string | undefined {
  if (isApart(groupId)) return standpointShipId(groupId)
  if (groupId === mainGroupId) return undefined
  const ships = new Set(groupMembers(table, groupId).map((purse) => characterPlacement(table, purse).shipId))
  return ships.size === 1 ? [...ships][0] : undefined
}

/** Whether people at two standpoints can put something into each other's hands: aboard one ship, or at one place. */
export function areTogether(table: CampaignTable, one: string, other: string): boolean {
  const shipId = groupShipId(table, one)
  if (shipId !== undefined && shipId === groupShipId(table, other)) return true
  const { locationId } = groupPlace(table, one)
  return locationId !== null && locationId === groupPlace(table, other).locationId
}

/** Whether a standpoint is at sea, or away where nobody is met: nothing at all is within reach. */
export function isNowhere(table: CampaignTable, standpoint: string): boolean {
  const { locationId, position } = groupPlace(table, standpoint)
  const isAway = isApart(standpoint) || groupShipId(table, standpoint) !== undefined
  return locationId === null && position === undefined && isAway
}

/** The group that somebody comes back to. One that went aboard a ship meanwhile is out of reach. */
export function groupToReturnTo(table: CampaignTable, groupId: string | undefined): string {
  const active = activeGroupId(table, groupId)
  return groupShipId(table, active) === undefined ? active : mainGroupId
}

/** A character's place after its group is gone. */
export function detachFromGroup({ groupId: _, downtime, ...position }: CharacterPosition): CharacterPosition {
  if (!downtime) return position
  const { returnGroupId: _return, ...rest } = downtime
  return { ...position, downtime: rest }
}

/** Changes whenever anybody of the party moves or changes groups. */
export function partyLayoutFingerprint(table: CampaignTable): string {
  const world = readWorld(table.journal.world)
  return canonicalJson({
    groups: partyGroups(table),
    main: world.mainGroup ?? null,
    members: world.characterPositions
      .filter((position) => position.inParty && position.groupId)
      .map((position) => [position.purseId, position.groupId])
      .toSorted(([a = ''], [b = '']) => byCodeUnit(a, b)),
    location: readMarket(table.journal.market).currentLocationId,
    position: world.partyPosition ?? null,
  })
}
