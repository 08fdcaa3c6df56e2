import type { PartyGroupRequest } from '../../records/party/party-group-request.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { groupMembers } from '../../rules/party/group-members.ts'
import type { CommandContext } from '../command-context.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { endJourneysOf } from '../travel/end-journeys.ts'
import { draftGroup, draftWorld } from './draft-group.ts'

/** Everybody in a group goes on with the survivor. */
export function joinGroups(context: CommandContext, groupId: string, survivor: string): void {
  const { before } = context
  for (const purse of groupMembers(before, groupId))
    storePlacement(context, { ...characterPlacement(before, purse), groupId: survivor })
  endGroup(context, groupId, survivor)
}

/** Ends a group that nobody is in any more, and with it what it planned and waited for. After the last one, the party is whole again. */
export function endGroup(context: CommandContext, groupId: string, survivor: string): void {
  const { now } = context
  const merged = { status: 'merged', mergedAt: now, mergedInto: survivor } as const
  Object.assign(draftGroup(context, groupId), merged satisfies Partial<PartyGroup>)
  endJourneysOf(context, groupId)
  const world = draftWorld(context)
  const reason = { text: 'The group merged.', showToPlayer: true }
  for (const request of world.groupRequests ?? [])
    if (request.groupId === groupId && request.status === 'pending')
      Object.assign(request, { status: 'withdrawn', decidedAt: now, reason } satisfies Partial<PartyGroupRequest>)
  if (!world.groups?.some(({ status }) => status === 'active')) delete world.mainGroup
}
