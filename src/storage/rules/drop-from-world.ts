import type { CommandContext } from '#model/commands/command-context.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { MapToken } from '#model/records/world/map-token.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import type { WorldState } from '#model/records/world/world-state.ts'
import { removePropertyRecords } from '#model/rules/estates/property-transfer.ts'

/**
 * Takes a removed purse's character out of the world: its places, tokens and pins, and the NPC it was. A campaign in
 * which they stayed behind would refuse every later command.
 */
export function dropCharacterFromWorld(context: CommandContext, purseId: string): void {
  const { before, draft, now } = context
  const [stored, world] = [before.journal.world, draft.journal.world]
  if (!stored || !world) return
  const isOther = (record: { id: string }) => record.id !== purseId
  dropFromMaps(stored.maps, world.maps, ['character', 'npc'], purseId)
  if (!stored.npcs.every(isOther)) world.npcs = world.npcs.filter(isOther)
  const position = stored.characterPositions.find((candidate) => candidate.purseId === purseId)
  if (!position) return
  world.characterPositions = world.characterPositions.filter((candidate) => candidate.purseId !== purseId)
  if (position.groupId !== undefined) mergeEmptyGroups(world, draft.journal.fleet?.aboard ?? [], now)
}

/** Takes out what a removed property was run by, and its pins, its ship's tokens and the links of its maps. */
export function dropProperty({ before, draft }: CommandContext, propertyId: string): void {
  removePropertyRecords(draft, propertyId)
  const [stored, world] = [before.journal.world, draft.journal.world]
  if (!stored || !world) return
  dropFromMaps(stored.maps, world.maps, ['property', 'ship'], propertyId)
  for (const [index, map] of stored.maps.entries())
    if (map.propertyId === propertyId) delete world.maps[index]?.propertyId
}

/** Takes the pins and tokens of a removed record off all maps. */
export function dropFromMaps(
  stored: readonly MapRecord[],
  maps: MapRecord[],
  kinds: readonly (RecordReference['kind'] | MapToken['kind'])[],
  id: string,
): void {
  const isToken = (token: MapToken) => token.entityId === id && kinds.includes(token.kind)
  const isPin = ({ record }: { record: RecordReference }) => record.id === id && kinds.includes(record.kind)
  for (const [index, { tokens, connected }] of stored.entries()) {
    const hasTokens = tokens?.some(isToken)
    const hasPins = connected?.placements.some(isPin)
    const map = hasTokens || hasPins ? maps[index] : undefined
    if (map && hasTokens) map.tokens = tokens?.filter((token) => !isToken(token))
    if (map?.connected && hasPins) map.connected.placements = connected?.placements.filter((pin) => !isPin(pin)) ?? []
  }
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
