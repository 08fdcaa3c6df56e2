import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { isPlayerCharacter } from './character-placement.ts'
import { actorGroupIds } from './group-members.ts'
import { activeGroupId, partyGroups } from './party-groups.ts'

/** The groups that keep their ways to themselves, and whose this seat isn't. */
export function secretGroupsFor(table: CampaignTable, seat: Rights): ReadonlySet<string> {
  const hidden = seat.role === 'dm' ? [] : partyGroups(table).filter((group) => group.hidden)
  const own = hidden.length > 0 ? actorGroupIds(table, seat) : []
  return new Set(hidden.flatMap(({ id }) => (own.includes(id) ? [] : id)))
}

/** Who belongs to one of them, be they aboard a ship or busy for now. Those aboard see each other. */
export function secretPeopleFor(table: CampaignTable, seat: Rights): ReadonlySet<string> {
  const secret = secretGroupsFor(table, seat)
  if (secret.size === 0) return secret
  const { aboard } = readFleet(table.journal.fleet)
  const own = new Set(seat.purseIds)
  const ownShips = new Set(aboard.flatMap(({ purseId, propertyId }) => (own.has(purseId) ? propertyId : [])))
  const isSecret = ({ purseId, groupId, downtime }: CharacterPosition) => {
    const entry = aboard.find((one) => one.purseId === purseId)
    const leftId = groupId ?? entry?.returnGroupId ?? downtime?.returnGroupId
    return !own.has(purseId) && !ownShips.has(entry?.propertyId ?? '') && secret.has(activeGroupId(table, leftId))
  }
  return new Set(
    readWorld(table.journal.world)
      .characterPositions.filter(isSecret)
      .map(({ purseId }) => purseId),
  )
}

/** Whose players know what somebody of a hidden group does; undefined where all do. */
export function companionsInSecret(table: CampaignTable, purseId: string): string[] | undefined {
  const isSecretFor = (purseIds: string[]) => secretPeopleFor(table, { role: 'player', purseIds }).has(purseId)
  if (!isSecretFor([])) return undefined
  return table.purses.flatMap((purse) => (isPlayerCharacter(table, purse) && !isSecretFor([purse.id]) ? purse.id : []))
}
