/*
 * Draws random commands about maps: saving them, marking them, placing tokens, running a fight,
 * standing the party on a map and zoning. Each maker reads the present world from the table, picks
 * something in it or makes up a new id, and returns a plain command without touching the table.
 * New ids get the prefixes "map-" and "guard-", which the helpers look for, so later draws can
 * take up what earlier commands made. The `before` fields hold what the table showed at the moment
 * of the draw.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import { zoneKinds } from '../../records/party/zone.ts'
import { combatPresentationSchema } from '../../records/world/combat-presentation.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { groupPlace, partyGroupIds } from '../../rules/party/party-groups.ts'
import { mapPlaceKey } from '../../rules/world/place-keys.ts'
import { zonesFingerprint } from '../../rules/world/place-travel.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'
import { ownPlaces } from './place-commands.ts'
import { playedMaps } from './tabletop-commands.ts'

/** Maps whose every detail players may know: those to play on, and those made here. */
const openMaps = ({ journal }: CampaignTable) =>
  readWorld(journal.world).maps.filter(({ id }) => playedMaps.includes(id) || id.startsWith('map-'))

/**
 * Coordinates are tenths from 0 to 0.9, so a point lies within the unit square and never on its
 * far edges.
 */
const somePoint = (chance: Chance) => ({ x: chance.below(10) / 10, y: chance.below(10) / 10 })

/**
 * Leaves the map itself out of the candidates, so it becomes neither its own parent nor the target
 * of its own door. With no other open map there is no parent and the list of links is empty.
 */
const someConnections = (table: CampaignTable, mapId: string, chance: Chance) => {
  const others = openMaps(table).filter(({ id }) => id !== mapId)
  const [parent, target] = [chance.pick(others), chance.pick(others)]
  // The two fixed records keep this list from being empty before any place has been made.
  const records = [{ kind: 'shop' as const, id: 'smith' }, { kind: 'character' as const, id: 'ana' }, ...ownPins(table)]
  // Two draws in three give 'party'. The door and the first pin share this value, while a second
  // pin is 'party' whatever was drawn.
  const visibility = chance.below(3) ? ('party' as const) : ('dm' as const)
  return {
    ...(parent && chance.below(3) === 0 && { parentMapId: parent.id }),
    ...(chance.below(4) === 0 && { defaultForLocation: 'local' as const }),
    links: target ? [{ ...somePoint(chance), id: 'door', targetMapId: target.id, label: 'Door', visibility }] : [],
    placements: chance.some(records, 2).map((record, index) => ({
      ...somePoint(chance),
      id: `pin-${index}`,
      record,
      visibility: index ? ('party' as const) : visibility,
    })),
  }
}

const ownPins = (table: CampaignTable) => ownPlaces(table).map(({ id }) => ({ kind: 'location' as const, id }))

/**
 * The caller gives the id, so a known id yields the same token with a new label and square.
 * Columns and rows run from 0 to 11.
 */
const someToken = (id: string, chance: Chance): MapToken => {
  const square = { column: chance.below(12), row: chance.below(12) }
  return { id, label: `Guard ${chance.below(9)}`, kind: 'other', visibility: 'party', ...square }
}

/** A map to play on, and those of its tokens that the DM put there. */
const someGuards = (table: CampaignTable, chance: Chance) => {
  // If none of the played maps is in the world, mapId and grid are undefined and guards is empty,
  // which the callers pass on as it is.
  const map = chance.pick(readWorld(table.journal.world).maps.filter(({ id }) => playedMaps.includes(id)))
  return { mapId: map?.id, grid: map?.grid, guards: map?.tokens?.filter(({ id }) => id.startsWith('guard-')) ?? [] }
}

/** The DM makes maps, and says what belongs together. */
export const randomMapCommands = [
  (table, chance) => {
    const known = chance.pick(openMaps(table))
    if (known && chance.below(2)) {
      // Removal needs the "map-" prefix as well as a draw of one in three, so a map without that
      // prefix is edited instead.
      const isRemoved = chance.below(3) === 0 && known.id.startsWith('map-')
      // Built even when the map is to be removed, so both outcomes use up the same draws.
      // Spreading the 0 of a failed draw adds no field, and the old name stays.
      const changed = {
        ...known,
        ...(chance.below(2) && { name: `Map ${chance.below(99)}` }),
        connected: someConnections(table, known.id, chance),
      }
      return { kind: 'map-save', mapId: known.id, before: known, map: isRemoved ? null : changed }
    }
    // The prefix is what lets openMaps find this map in later draws.
    const mapId = `map-${chance.below(1_000_000)}`
    const plain: Partial<MapRecord> = { id: mapId, name: 'New map', image: '/art/map.webp', anchors: [], markers: [] }
    const locationId = chance.pick(ownPlaces(table))?.id ?? null
    const connected = someConnections(table, mapId, chance)
    return {
      kind: 'map-save',
      mapId,
      before: null,
      map: { ...plain, locationId, visible: chance.below(4) > 0, connected },
    }
  },
  (table, chance) => {
    const map = chance.pick(openMaps(table))
    const known = chance.pick(map?.markers ?? [])
    // A known marker keeps its id and is replaced or, one time in three, sent as null; otherwise a
    // new id is made up.
    const markerId = known?.id ?? `mark-${chance.below(1_000_000)}`
    const marker = { ...somePoint(chance), id: markerId, label: 'Camp', description: '', visibility: 'party' as const }
    return {
      kind: 'map-marker',
      mapId: map?.id,
      markerId,
      before: known ?? null,
      marker: chance.below(3) ? marker : null,
    }
  },
  (table, chance) => {
    const { guards, ...there } = someGuards(table, chance)
    // Both a 0 from the draw and a pick that finds no guard end up as null, which stands for a new
    // token.
    const before = (chance.below(2) && chance.pick(guards)) || null
    const tokenId = before?.id ?? `guard-${chance.below(1_000_000)}`
    return { kind: 'map-token', ...there, tokenId, before, token: chance.below(3) ? someToken(tokenId, chance) : null }
  },
  (table, chance) => {
    const { guards, mapId, grid } = someGuards(table, chance)
    // A second, independent draw: the first map is where the token goes, this one is where it may
    // come from.
    const from = someGuards(table, chance)
    // If both draws name the same map, nothing crosses between maps and `remove` stays undefined.
    const moved = from.mapId === mapId ? undefined : chance.pick(from.guards)
    const tokenId = moved?.id ?? chance.pick(guards)?.id ?? `guard-${chance.below(1_000_000)}`
    // Looked up on the destination only. Say guard-5 stands on the second map and is drawn for the
    // first: `remove` names the second map with the token as it was, while `before` is null
    // because the first map has no guard-5. Drawn within one map, guard-5 is its own `before`.
    const before = guards.find(({ id }) => id === tokenId) ?? null
    const remove = moved && [{ mapId: from.mapId, grid: from.grid, tokenId, before: moved }]
    return {
      kind: 'map-tokens-place',
      mapId,
      grid,
      place: [{ tokenId, before, token: someToken(tokenId, chance) }],
      remove,
    }
  },
  (table, chance) => {
    const { guards, mapId } = someGuards(table, chance)
    // Spreading the old token first keeps its square, label and id; only the lock and the vision
    // change.
    const edits = chance.some(guards, 3).map((before) => ({
      tokenId: before.id,
      before,
      token: { ...before, locked: chance.below(2) === 0, vision: { rangeFeet: 30 } },
    }))
    return { kind: 'map-tokens-edit', mapId, edits }
  },
  ({ journal }, chance) => {
    const { combat, tabletop, maps } = readWorld(journal.world)
    const before = combat ?? null
    const [mapId, returnMapId] = playedMaps
    // The spread of a running combat comes after the made-up defaults and overrides them, so its
    // id and maps stay the same. Only `phase` is set later: 'active' for a running combat, either
    // phase for a new one. safeParse returns a result instead of throwing, so a misfit gives
    // undefined data.
    const binding = combatPresentationSchema.safeParse({
      id: `fight-${chance.below(1_000_000)}`,
      encounterId: 'ambush',
      encounterRevision: 0,
      mapId,
      mode: 'grid',
      gridFingerprint: canonicalJson(maps.find(({ id }) => id === mapId)?.grid),
      scaleConfirmed: true,
      showPlayers: chance.below(2) === 0,
      returnMapId,
      returnCamera: { x: 0.5, y: 0.5, zoom: 1 },
      ...combat,
      phase: combat || chance.below(2) ? 'active' : 'prepared',
    })
    // Three times in four a running combat is ended by a null binding. Without one, the new
    // binding is sent.
    const isOver = combat && chance.below(4) > 0
    return {
      kind: 'map-combat-transition',
      before,
      binding: isOver ? null : binding.data,
      beforeSession: tabletop ?? null,
    }
  },
  (table, chance) => {
    const groupId = chance.pick(partyGroupIds(table))
    const { position: before = null, locationId: beforeLocationId } = groupPlace(table, groupId)
    const mapId = chance.pick(openMaps(table))?.id
    const position = { ...somePoint(chance), mapId, environment: 'Roads' as const, description: 'At the ford' }
    // Acts as a toggle: a group that has a position loses it, and one without gets the point drawn
    // above.
    return { kind: 'party-map-position', groupId, before, beforeLocationId, position: before ? null : position }
  },
  (table, chance) => {
    const maps = chance.some(openMaps(table), 4)
    const keys = openMaps(table).map(({ id }) => mapPlaceKey(table, id))
    // Each zone holds one map and is numbered by its index, so the ids start at zone-0 again in
    // each command. Neighbours are drawn from the keys of all open maps, not just the zoned ones.
    const zones = maps.map(({ id }, index) => ({
      id: `zone-${index}`,
      name: `Zone ${chance.below(9)}`,
      kind: chance.pick(zoneKinds),
      mapIds: [id],
      settings: {
        travel: 'free' as const,
        adjacent: chance.some(keys, 2),
        splitRule: chance.pick(['block', 'allow', 'vote']),
      },
    }))
    // One time in four the list is empty although zones were drawn.
    return { kind: 'zone-save', before: zonesFingerprint(table), zones: chance.below(4) ? zones : [], splitRule: null }
  },
] as const satisfies readonly CommandMaker[]
