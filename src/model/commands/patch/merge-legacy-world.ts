/*
 * Rebuilds the world that an older client sent: what it knows is taken as sent, and what it can't
 * know is put back from the current world. Maps and NPCs are matched by id, positions by purse.
 * Only sent records are gone through, so one that was left out stays out, and one without a
 * current counterpart passes as it is.
 */
import type { Npc } from '../../records/npcs/npc.ts'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { legacyServiceKinds, serviceProviderKinds } from '../../records/places/service-kinds.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { type WorldState, worldStateSchema } from '../../records/world/world-state.ts'
import { newerParts } from './newer-parts.ts'

const newerWorldParts = newerParts(worldStateSchema.shape, [
  'characterPositions',
  'maps',
  'npcs',
  'trades',
  'conversations',
  'npcBarter',
  'blackMarketActive',
  'companionFundsVisible',
  'timeHistory',
])

const newerMapParts = newerParts(mapRecordSchema.shape, [
  'id',
  'name',
  'image',
  'locationId',
  'visible',
  'anchors',
  'markers',
])

/** The world that an older client sent, with what it can't know taken from the current one. */
export function mergeLegacyWorld(
  sent: WorldState,
  current: WorldState | undefined,
  aboard: ReadonlySet<string>,
): WorldState {
  if (!current || sent === current) return sent
  const maps = new Map(current.maps.map((map) => [map.id, map]))
  const npcs = new Map(current.npcs.map((npc) => [npc.id, npc]))
  return {
    ...sent,
    ...presentParts(current, newerWorldParts),
    characterPositions: mergeCharacterPositions(sent.characterPositions, current.characterPositions, aboard),
    maps: sent.maps.map((map) => {
      const known = maps.get(map.id)
      return known === map ? map : { ...map, ...presentParts(known, newerMapParts) }
    }),
    npcs: sent.npcs.map((npc) => mergeNpc(npc, npcs.get(npc.id))),
  }
}

function presentParts<T extends object, K extends keyof T>(record: T | undefined, names: readonly K[]): Partial<T> {
  // Undefined parts are skipped, since spreading them would wipe out a value that was sent.
  // Without a record nothing is present, and a new map stays as sent.
  const present = names.filter((name) => record?.[name] !== undefined)
  return Object.fromEntries(present.map((name) => [name, record?.[name]])) as Partial<T>
}

function mergeNpc(sent: Npc, current: Npc | undefined): Npc {
  if (!current || sent === current) return sent
  const services = mergeServices(sent.services, current.services)
  const { blacksmithServices } = current
  return {
    ...sent,
    ...(blacksmithServices !== undefined && { blacksmithServices }),
    ...(services && { services }),
  }
}

/** Leaving out a service that the older editor doesn't show isn't removing it. */
function mergeServices(sent: Npc['services'], current: Npc['services']): Npc['services'] {
  if (!sent || !current) return sent ?? current
  const isOld = (kind: (typeof sent)[number]) => legacyServiceKinds.includes(kind)
  // A sent list with any newer kind comes from an editor that knows them, so it is taken whole, as
  // it is when there are no newer kinds to lose.
  if (!sent.every(isOld) || current.every(isOld)) return sent
  // Old kinds follow the sent list, newer ones the current list. If the current one has old A and
  // B and newer C, and only A is sent, A and C remain, in the order of serviceProviderKinds.
  return serviceProviderKinds.filter((kind) => sent.includes(kind) || (!isOld(kind) && current.includes(kind)))
}

/** Where characters are, with the groups that an older client doesn't know. */
function mergeCharacterPositions(
  sent: readonly CharacterPosition[],
  current: readonly CharacterPosition[],
  aboard: ReadonlySet<string>,
): CharacterPosition[] {
  const before = new Map(current.map((position) => [position.purseId, position]))
  return sent.map((position) => {
    const known = before.get(position.purseId)
    // A sent group shows that the client knows groups, so its position needs no help.
    if (position.groupId !== undefined || !known || known === position) return position
    const merged = { ...position }
    if (known.groupId !== undefined && known.inParty) {
      // Somebody taken out of the party while aboard and at the same location is put back into the
      // party and group. With another location they leave, and the group isn't restored.
      const sameShip = aboard.has(position.purseId) && known.locationId === position.locationId
      if (position.inParty) merged.groupId = known.groupId
      else if (sameShip) Object.assign(merged, { inParty: true, groupId: known.groupId })
    }
    const { downtime } = known
    // The group to return to is restored only for the same downtime, told by its id; another one
    // doesn't inherit it.
    if (
      merged.downtime &&
      !merged.downtime.returnGroupId &&
      downtime?.id === merged.downtime.id &&
      downtime.returnGroupId
    )
      merged.downtime = { ...merged.downtime, returnGroupId: downtime.returnGroupId }
    return merged
  })
}
