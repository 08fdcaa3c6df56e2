import type { CommandContext } from '#model/commands/command-context.ts'
import { endGroup } from '#model/commands/groups/join-groups.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { leaveShip } from '#model/rules/fleet/board-ship.ts'

/**
 * Takes a removed purse's character out of the world: its places, and the NPC it was. A campaign in which they stayed
 * behind would refuse every later command.
 */
export function dropCharacterFromWorld(context: CommandContext, purseId: string): void {
  const { before, draft } = context
  // Nobody leaves a ship at sea, and whoever was added there by mistake has to go again.
  leaveShip({ table: before, draft }, purseId)
  const [stored, world] = [before.journal.world, draft.journal.world]
  if (!stored || !world) return
  const isOther = (record: { id: string }) => record.id !== purseId
  if (!stored.npcs.every(isOther)) world.npcs = world.npcs.filter(isOther)
  if (stored.characterPositions.every((position) => position.purseId !== purseId)) return
  world.characterPositions = world.characterPositions.filter((position) => position.purseId !== purseId)
  // Whoever is aboard a ship has their group noted there.
  endEmptyGroups(context)
}

/** A group that nobody travels with, or comes back to, joins the main one. */
function endEmptyGroups(context: CommandContext): void {
  const { fleet, world } = context.draft.journal
  const { groups = [], characterPositions = [] } = world ?? {}
  const joined = new Set([
    ...characterPositions.map(({ groupId }) => groupId),
    ...characterPositions.map(({ downtime }) => (downtime?.returnInParty ? downtime.returnGroupId : undefined)),
    ...(fleet?.aboard ?? []).map(({ returnInParty, returnGroupId }) => (returnInParty ? returnGroupId : undefined)),
  ])
  for (const { id, status } of groups) if (status === 'active' && !joined.has(id)) endGroup(context, id, mainGroupId)
}
