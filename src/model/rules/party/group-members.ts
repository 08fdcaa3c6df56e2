import { canonicalJson } from '../../base/canonical-json.ts'
import { byCodeUnit } from '../../base/text.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { characterPlacement, storedPlacement } from './character-placement.ts'
import { activeGroupId, activeGroups, groupPlace, partyGroupIds, partyGroups, purseGroupId } from './party-groups.ts'

/** The groups that these purses travel with, in the party's order; the main group when none does. */
function groupsOfPurses(table: CampaignTable, purseIds: readonly string[]): string[] {
  const groups = new Set(
    purseIds.flatMap((purseId) => {
      const groupId = purseGroupId(table, purseId)
      return groupId ? activeGroupId(table, groupId) : []
    }),
  )
  return groups.size === 0 ? [mainGroupId] : partyGroupIds(table).filter((groupId) => groups.has(groupId))
}

/** The groups from whose places a purse can act; a party fund goes where anybody of the seat is. */
export function groupIdsForPurse(
  table: CampaignTable,
  purseId: string | undefined,
  seatPurseIds?: readonly string[],
): string[] {
  const groupId = purseId === undefined ? undefined : purseGroupId(table, purseId)
  if (groupId) return [activeGroupId(table, groupId)]
  const purse = table.purses.find((candidate) => candidate.id === purseId)
  if (purseId !== undefined && purse?.kind !== 'party') return [mainGroupId]
  return seatPurseIds ? groupsOfPurses(table, seatPurseIds) : partyGroupIds(table)
}

/** The groups that a seat sees with. */
export function actorGroupIds(table: CampaignTable, actor: Pick<Actor, 'role' | 'purseIds'>): string[] {
  if (actor.role === 'dm') return partyGroupIds(table)
  const visible = actor.purseIds.filter(
    (purseId) => storedPlacement(table, purseId)?.visible ?? table.purses.some((purse) => purse.id === purseId),
  )
  return groupsOfPurses(table, visible)
}

/** The groups whose places a seat may know of: a hidden one keeps its ways to itself. */
export function knownGroupIds(table: CampaignTable, actor: Pick<Actor, 'role' | 'purseIds'>): string[] {
  const own = actorGroupIds(table, actor)
  const hidden = new Set(activeGroups(table).flatMap((group) => (group.hidden ? group.id : [])))
  return partyGroupIds(table).filter((groupId) => !hidden.has(groupId) || own.includes(groupId))
}

export function groupMembers(table: CampaignTable, groupId: string): Purse[] {
  return table.purses.filter((purse) => {
    const own = purse.kind === 'character' ? purseGroupId(table, purse.id) : undefined
    return own !== undefined && activeGroupId(table, own) === groupId
  })
}

/** The ship that a whole group is aboard. */
export function groupShipId(table: CampaignTable, groupId: string): string | undefined {
  if (groupId === mainGroupId) return undefined
  const ships = new Set(groupMembers(table, groupId).map((purse) => characterPlacement(table, purse).shipId))
  return ships.size === 1 ? [...ships][0] : undefined
}

/** Whether a group is out on a map or at sea: there, only what belongs to no place is within reach. */
export function isGroupTravelling(table: CampaignTable, groupId: string): boolean {
  const { locationId, position } = groupPlace(table, groupId)
  return position !== undefined || (locationId === null && groupShipId(table, groupId) !== undefined)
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
