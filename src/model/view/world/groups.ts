import { findById } from '../../base/index-of-id.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import type { PartyGroupRequest } from '../../records/party/party-group-request.ts'
import type { PartyPosition } from '../../records/party/party-position.ts'
import { readWorld, type WorldState } from '../../records/world/world-state.ts'
import { isCharacterVisible } from '../../rules/party/character-placement.ts'
import { ownGroups, ownPurses, secretGroups, setting } from '../setting.ts'
import { anyOf } from '../any-of.ts'
import { viewPart } from '../viewing.ts'
import { shownMapIds } from './maps.ts'

/** A place on the road, without its point on a map that the viewer doesn't have. */
function onShownMap(position: PartyPosition | undefined, mapIds: ReadonlySet<string>): PartyPosition | undefined {
  if (!position?.mapId || mapIds.has(position.mapId)) return position
  const { mapId: _, x: _x, y: _y, ...rest } = position
  return rest
}

export const shownPartyPosition = viewPart(
  (viewing) => [readWorld(viewing.table.journal.world).partyPosition, shownMapIds(viewing)],
  onShownMap,
)

/** A group that keeps its ways to itself: the others know that it is away, and no more. */
function elsewhere({ id, name, colour, letter, createdAt }: PartyGroup): PartyGroup {
  return {
    id,
    name,
    colour,
    ...(letter && { letter }),
    status: 'active',
    locationId: null,
    position: { environment: 'Other', description: 'Elsewhere' },
    hidden: true,
    createdAt,
  }
}

/** The groups that are out there, and how the main one is called meanwhile. */
export const shownGroups = viewPart(
  (viewing) => [setting(viewing), secretGroups(viewing), shownMapIds(viewing)],
  (table, secret, mapIds): Pick<WorldState, 'groups' | 'mainGroup'> => {
    const { groups = [], mainGroup } = readWorld(table.journal.world)
    const active = groups.filter((group) => group.status === 'active')
    if (active.length === 0) return {}
    const shown = active.map((group) => {
      if (secret.has(group.id)) return elsewhere(group)
      const { position, ...rest } = group
      return { ...rest, ...(position && { position: onShownMap(position, mapIds) }) }
    })
    return { groups: shown, ...(mainGroup && { mainGroup }) }
  },
)

/** What the viewer asked for, and where somebody else of the own group wants to go with it. */
export const shownGroupRequests = viewPart(
  (viewing) => [
    readWorld(viewing.table.journal.world).groupRequests,
    setting(viewing),
    ownPurses(viewing),
    ownGroups(viewing),
  ],
  (requests, table, own, groups) => {
    const isShared = ({ status, groupId, purseId }: PartyGroupRequest) => {
      const asker = findById(table.purses, purseId)
      return status === 'pending' && groups.includes(groupId) && asker && isCharacterVisible(table, asker)
    }
    return anyOf(
      requests?.flatMap(({ reason, message, ...request }) => {
        if (own.has(request.purseId))
          return { ...request, ...(message && { message }), ...(reason?.showToPlayer && { reason }) }
        return isShared(request) ? request : []
      }),
    )
  },
)
