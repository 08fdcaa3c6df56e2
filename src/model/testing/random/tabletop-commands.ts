/*
 * Builds random commands for play on the maps: moving tokens, settings, fog, templates, rendered
 * frames, the session, and requests to move. Most makers start from `someMap`, which reads one map
 * together with the values a command quotes back as the state it was based on. Token moves go
 * through `someMoves`, which pairs a token's present place with a nearby one. Requests made by
 * `someStep` are stored in the journal, where `pendingStep` finds them for withdrawal or review.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { mapTabletopSettings, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { consolidateFog } from '../../rules/maps/consolidate-fog.ts'
import { tokenFootprint } from '../../records/world/token-size.ts'
import type { Chance } from './chance.ts'
import { type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { someFogShape } from './fog-shapes.ts'

/** Maps without secrets: what the DM uncovers there tells nobody anything. */
export const playedMaps = ['field', 'tower']

/** Others may be secret, and their tokens tell their names. */
const heroes = ['ana', 'ben', 'cleo']

/**
 * Gathers everything from one drawn map, so that id, grid and settings in a command belong
 * together. When none of the ids exists, the map is undefined, the id an empty string, `before`
 * null, and the settings those of an empty record.
 */
const someMap = (table: CampaignTable, chance: Chance, ids = playedMaps) => {
  const map = chance.pick(readWorld(table.journal.world).maps.filter(({ id }) => ids.includes(id)))
  const settings = mapTabletopSettings(map ?? {})
  return { map, settings, mapId: map?.id ?? '', grid: canonicalJson(map?.grid), before: map?.tabletop ?? null }
}

/**
 * Offsets are compared with undefined, not tested for truth, so an offset of 0 is kept while a
 * missing one adds no key. The result can then stand as `before` without extra fields.
 */
const placeOf = ({ column, row, offsetX, offsetY }: MapToken) => ({
  column,
  row,
  ...(offsetX !== undefined && { offsetX }),
  ...(offsetY !== undefined && { offsetY }),
})

/** A square near a token, and now and then beside it. */
const somePlace = (token: MapToken, chance: Chance) => {
  // Draws of 0 to 4 shift the square by -2 to +2, and negative results stop at 0. From column 1, a
  // draw of 0 gives -1 and so column 0. There is no upper bound.
  const near = (square: number) => Math.max(0, square + chance.below(5) - 2)
  const isTiny = tokenFootprint(token) < 1
  // A footprint below one square always gets offsets, 0.25 and -0.25. Larger tokens get 0.25 and
  // 0.1 only on a draw of 0 out of nine, and otherwise no offset keys at all.
  const offsets = isTiny || chance.below(9) === 0 ? { offsetX: 0.25, offsetY: isTiny ? -0.25 : 0.1 } : {}
  return { column: near(token.column), row: near(token.row), ...offsets }
}

/** Tokens whose places are no secret: moved ones could come out of the fog. */
const someMoves = (map: MapRecord | undefined, most: number, chance: Chance) =>
  chance
    .some(map?.tokens?.filter(({ id }) => !id.startsWith('covered')) ?? [], most)
    .map((token) => ({ tokenId: token.id, before: placeOf(token), after: somePlace(token, chance) }))

/**
 * Gives only the fields to change; the caller spreads them over the current settings, so fog and
 * templates survive. The walls are replaced as a whole by a single one, open or shut.
 */
const someVision = (settings: TabletopSettings, chance: Chance): Partial<TabletopSettings> => ({
  vision: chance.pick(['off', 'party', 'individual']) ?? settings.vision,
  movement: chance.pick(['auto', 'auto', 'approval', 'off']) ?? 'auto',
  lockedPurseIds: chance.below(4) ? [] : ['ben'],
  playerTemplates: chance.below(5) > 0,
  walls: [{ ...wall, id: `w${chance.below(9)}`, open: chance.below(2) === 0 }],
})

/**
 * Declared below `someVision`, which reads it only when called, after the module has been
 * evaluated. Calling that function while the module loads would fail.
 */
const wall = {
  a: { x: 0.3, y: 0 },
  b: { x: 0.3, y: 0.7 },
  kind: 'door',
  blocksSight: true,
  blocksMovement: true,
} as const

/**
 * Takes the last pending request in the list, so withdrawal and review aim at the same one.
 * Without any, the id is undefined.
 */
const pendingStep = ({ world }: Journal) => world?.moveRequests?.findLast(({ status }) => status === 'pending')?.id

/** Somebody asks for a move, mostly where one has to. */
const someStep = byPlayersAlone((table, chance) => {
  // Maps whose movement needs approval are preferred; if there are none, the next step falls back
  // to all played maps.
  const asked = playedMaps.filter(
    (id) => findById(readWorld(table.journal.world).maps, id)?.tabletop?.movement === 'approval',
  )
  const { mapId, map, grid } = someMap(table, chance, asked.length > 0 ? asked : playedMaps)
  // On a map without movable tokens `move` is undefined, and spreading it adds nothing, so the
  // request goes out without a token or places.
  const [move] = someMoves(map, 1, chance)
  const request = { kind: 'map-move-request', requestId: `step-${chance.below(1_000_000)}`, mapId } as const
  if (chance.below(5)) return { ...request, grid, ...move }
  // A draw of 0 out of five picks a target map as well. The grid is then the target's, while the
  // places still come from the token's old map. If the same map is drawn again, `toMapId` is left
  // out and it is an ordinary request.
  const to = someMap(table, chance, playedMaps)
  return { ...request, grid: to.grid, ...move, ...(to.mapId !== mapId && { toMapId: to.mapId }) }
})

/** The group plays on its maps. */
export const randomTabletopCommands = [
  (table, chance) => {
    const { mapId, map, grid } = someMap(table, chance, [...playedMaps, 'm1', 'm3'])
    return { kind: 'map-token-move', mapId, grid, moves: someMoves(map, 2, chance), ignoreWalls: chance.below(9) === 0 }
  },
  (table, chance) => {
    const { mapId, settings, before } = someMap(table, chance)
    const changed = { ...settings, ...someVision(settings, chance) }
    return { kind: 'map-tabletop', mapId, before, settings: changed }
  },
  (table, chance) => {
    const { mapId, settings } = someMap(table, chance)
    const { fog } = settings
    const id = `fog-${chance.below(1_000_000)}`
    // Only "shape" brings a new shape and only "consolidate" a computed result; the other actions
    // are told by name alone. The result is worked out from the same fog that is sent as `before`.
    const action = chance.pick(['shape', 'shape', 'undo', 'redo', 'reveal-all', 'disable', 'consolidate'])
    return {
      kind: 'map-fog',
      mapId,
      before: fog,
      action,
      ...(action === 'shape' && { shape: someFogShape(chance, id) }),
      ...(action === 'consolidate' && { result: consolidateFog(fog).fog }),
    }
  },
  (table, chance) => {
    const { mapId, settings } = someMap(table, chance, [...playedMaps, 'm3'])
    // Only templates with this maker's own id prefix are reused. A null template with a known one
    // asks for its removal; with no known one, both `before` and `template` are null.
    const known = chance.pick(settings.templates.filter(({ id }) => id.startsWith('burst')))
    const templateId = known?.id ?? `burst-${chance.below(1_000_000)}`
    const origin = { x: chance.below(12) / 12, y: chance.below(12) / 12 }
    const template = { id: templateId, kind: 'cone' as const, origin, distanceFeet: 15, controllerPurseId: 'ana' }
    return {
      kind: 'map-template',
      mapId,
      templateId,
      before: known ?? null,
      template: chance.below(3) ? template : null,
    }
  },
  (table, chance) => {
    const { mapId, map, grid, before } = someMap(table, chance)
    const moves = someMoves(map, 3, chance)
    return { kind: 'map-grid-snap', mapId, grid, before, snap: chance.below(2) === 0, moves }
  },
  (table, chance) => {
    const { mapId, settings } = someMap(table, chance)
    const { revision, frames } = settings
    const audience = chance.pick(['party', 'purse:ana', 'purse:ben'])
    const media = { id: 'p', sha256: 'a'.repeat(64), mime: 'image/webp' as const, width: 9, height: 9 }
    // Pads the number to twelve digits to keep the shape of a UUID: 42 ends the id with
    // 000000000042.
    const id = `00000000-0000-4000-8000-${String(chance.below(1e9)).padStart(12, '0')}`
    // Frames are kept apart by audience, so the frame to be replaced is looked up for the drawn
    // audience, and is null if it has none yet.
    const beforeFrameId = frames.find((frame) => frame.audience === audience)?.id ?? null
    return { kind: 'map-render', mapId, revision, beforeFrameId, frame: { id, audience, revision, media } }
  },
  ({ journal }, chance) => {
    const { tabletop } = readWorld(journal.world)
    const activeMapId = chance.pick([...playedMaps, null]) ?? null
    // The new session starts from a complete one even if none is stored, while `before` reports
    // the stored value itself, or null.
    const session = { ...tabletopSessionOf({ tabletop }), activeMapId, followView: chance.below(4) > 0 }
    const isOpen = chance.below(3) > 0
    return { kind: 'tabletop-session', before: tabletop ?? null, session: { ...session, playerBrowsing: isOpen } }
  },
  (table, chance) => {
    const { mapId, grid } = someMap(table, chance)
    const at = { column: chance.below(12), row: chance.below(12) }
    const purseId = chance.pick(heroes)
    return { kind: 'map-token-claim', mapId, grid, purseId, tokenId: `claim-${chance.below(1_000_000)}`, at }
  },
  (table, chance) => {
    const { map, mapId, grid } = someMap(table, chance)
    const { map: from } = someMap(table, chance)
    const purseId = chance.pick(heroes)
    // Both maps are drawn independently and may be the same, in which case both lookups find the
    // same token. The id comes from the target's token first, then from the one left behind, and
    // is new only if neither exists.
    const [left, known] = [from, map].map((each) => each?.tokens?.find(({ entityId }) => entityId === purseId))
    return {
      kind: 'map-token-follow',
      mapId,
      grid,
      purseId,
      fromMapId: from?.id ?? null,
      beforeFrom: left ?? null,
      beforeTo: known ?? null,
      tokenId: known?.id ?? left?.id ?? `follow-${chance.below(1_000_000)}`,
      at: { column: chance.below(12), row: chance.below(12) },
    }
  },
  someStep,
  ({ journal }) => ({ kind: 'map-move-request-withdraw', requestId: pendingStep(journal) }),
  someStep,
  ({ journal }, chance) => ({
    kind: 'map-move-request-review',
    requestId: pendingStep(journal),
    approve: chance.below(3) > 0,
  }),
] as const satisfies readonly CommandMaker[]
