import type { PartyGroup } from '../../records/party/party-group.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { groupMembers } from '../../rules/party/group-members.ts'
import type { CommandContext } from '../command-context.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'
import { withdrawJourneysOf } from '../travel/withdraw-journeys.ts'
import { draftGroup, draftWorld } from './draft-group.ts'

/** Ends a group: everybody in it goes on with the survivor, and what it planned is off. After the last one, the party is whole again. */
export function joinGroups(context: CommandContext, groupId: string, survivor: string): void {
  const { before, now } = context
  for (const purse of groupMembers(before, groupId))
    storePlacement(context, { ...characterPlacement(before, purse), groupId: survivor })
  const merged = { status: 'merged', mergedAt: now, mergedInto: survivor } as const
  Object.assign(draftGroup(context, groupId), merged satisfies Partial<PartyGroup>)
  withdrawJourneysOf(context, groupId)
  const world = draftWorld(context)
  if (!world.groups?.some(({ status }) => status === 'active')) delete world.mainGroup
}
