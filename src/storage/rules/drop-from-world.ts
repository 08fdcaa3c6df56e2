import type { CommandContext } from '#model/commands/command-context.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import type { WorldState } from '#model/records/world/world-state.ts'

/**
 * Takes a removed purse's character out of the world: its places, and the NPC it was. A campaign in which they stayed
 * behind would refuse every later command.
 */
export function dropCharacterFromWorld(context: CommandContext, purseId: string): void {
  const { before, draft, now } = context
  const [stored, world] = [before.journal.world, draft.journal.world]
  if (!stored || !world) return
  const isOther = (record: { id: string }) => record.id !== purseId
  if (!stored.npcs.every(isOther)) world.npcs = world.npcs.filter(isOther)
  const position = stored.characterPositions.find((candidate) => candidate.purseId === purseId)
  if (!position) return
  world.characterPositions = world.characterPositions.filter((candidate) => candidate.purseId !== purseId)
  if (position.groupId !== undefined) mergeEmptyGroups(world, draft.journal.fleet?.aboard ?? [], now)
}

/** A group that nobody travels with, or comes back to, joins the main one. */
function mergeEmptyGroups(
  world: WorldState,
  aboard: readonly { returnInParty: boolean; returnGroupId?: string }[],
  now: number,
): void {
  const joined = new Set([
    ...world.characterPositions.map(({ groupId }) => groupId),
    ...world.characterPositions.map(({ downtime }) => (downtime?.returnInParty ? downtime.returnGroupId : undefined)),
    ...aboard.map(({ returnInParty, returnGroupId }) => (returnInParty ? returnGroupId : undefined)),
  ])
  const isActive = ({ status }: { status: string }) => status === 'active'
  for (const group of world.groups ?? [])
    if (isActive(group) && !joined.has(group.id))
      Object.assign(group, { status: 'merged', mergedAt: now, mergedInto: mainGroupId })
  if (!world.groups?.some(isActive)) delete world.mainGroup
}
