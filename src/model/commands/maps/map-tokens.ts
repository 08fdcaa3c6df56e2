/*
 * Lets the DM add, change, move and remove map tokens while others may be changing the same maps.
 * The commands carry a token as the sender last saw it beside the token wanted, and hold the first
 * against the stored map before anything is written. A single change demands a full match, a bulk
 * placing asks for the same entity and lets the DM's position win, and a bulk edit merges with
 * what is stored or refuses. The finished token lists then replace those of the draft maps, and
 * the map event is written last.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { mergeChanges, mergeUnlessClashing } from '../../base/merge-changes.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { allDistinct, id } from '../../records/fields.ts'
import { type MapGrid, mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type MapToken, mapTokenSchema } from '../../records/world/map-token.ts'
import { isGridSeen } from '../../records/world/player-grid-form.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { tokenWithoutTabletopFields } from '../../rules/maps/earlier-forms.ts'
import { sameRecord } from '../../rules/maps/same-map.ts'
import { moveTokenTo } from '../../rules/maps/token-squares.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { carryCrews } from '../tabletop/move-tokens.ts'
import { draftMap, writeMapEvent } from '../tabletop/open-map.ts'
import { withNewerTokenFields } from './earlier-saves.ts'

const newIdentity = 'Token identity cannot change.'

/** The DM puts one token on a map, changes it or takes it away. */
export const mapToken = defineCommand({
  kind: 'map-token',
  countsAtOnce: true,
  schema: z.object({
    mapId: id,
    grid: mapGridSchema,
    tokenId: id,
    before: mapTokenSchema.nullable(),
    token: mapTokenSchema.nullable(),
  }),
  describe: () => 'Change a token',
  // A null before means that the DM saw no such token, and a null token takes it away. Both may be
  // set, which is a change in place.
  run(context, { mapId, grid, tokenId, before: seen, token: sent }) {
    const map = mapWithGrid(context, { mapId, grid }, 'The combat grid changed. Reload before moving tokens.')
    const stored = findById(map.tokens, tokenId)
    // A mismatch with the full record may just mean that the sender knows fewer token fields. The
    // check below then compares the stored token without its tabletop fields, so a real difference
    // is still refused.
    const isEarlierForm = stored && seen && !sameRecord(stored, seen)
    must(
      sameRecord(isEarlierForm ? tokenWithoutTabletopFields(stored) : stored, seen),
      'This combat token moved or changed. Reload before saving.',
    )
    must(!sent || sent.id === tokenId, newIdentity)
    const token =
      sent && isEarlierForm
        ? withNewerTokenFields(
            { stored, seen, sent },
            "Open the updated website before changing this token's identity; existing tabletop permissions are retained.",
          )
        : sent

    // carryCrews gets this map with the ship already in it and adds the tokens that go along; they
    // are read back from it below. A ship that is new here, or that became another entity, carries
    // nobody.
    const moved = new Map<string, MapToken>()
    if (token?.kind === 'ship' && stored && isSameEntity(stored, token)) {
      moved.set(tokenId, token)
      carryCrews(context, { map, grid: map.grid, moved })
    }
    // The stored token is left out and the new one appended, so a changed token moves to the end
    // of the list and a removed one is simply not added again.
    const others = map.tokens.filter((other) => other !== stored).map((other) => moved.get(other.id) ?? other)
    draftMap(context, mapId).tokens = [...others, ...(token ? [token] : [])]
    writeMapEvent(context, map, 'Combat map tokens updated')
  },
})

const placing = z.strictObject({ tokenId: id, before: mapTokenSchema.nullable(), token: mapTokenSchema })
const removing = z.strictObject({ mapId: id, grid: mapGridSchema, tokenId: id, before: mapTokenSchema })

/**
 * The DM puts several tokens on a map, and takes them off others. Players go on moving meanwhile, also before the DM takes
 * it back: what counts is where the DM has them stand.
 */
export const mapTokensPlace = defineCommand({
  kind: 'map-tokens-place',
  batchable: true,
  countsAtOnce: true,
  schema: z.object({
    mapId: id,
    grid: mapGridSchema,
    place: z.array(placing).max(50),
    remove: z.array(removing).max(50).optional(),
  }),
  describe: () => 'Place tokens on a map',
  run(context, { mapId, grid, place: placed, remove = [] }) {
    // Both lists may be empty under the schema, so a command that would do nothing is refused
    // here.
    must(placed.length + remove.length > 0, 'Choose tokens to place.')
    const target = mapWithGrid(context, { mapId, grid }, 'The combat grid changed. Reload before placing tokens.')
    must(allDistinct(placed.map(({ tokenId }) => tokenId)), 'Place each token only once.')
    const changed = 'A token moved or changed. Refresh before placing.'
    // Working copies of the token lists by map id. Several removals from one map build on each
    // other through it, and the draft stays untouched until all checks have passed.
    const lists = new Map([[mapId, target.tokens]])
    for (const { tokenId, before: seen, ...there } of remove) {
      const map = mapWithGrid(context, there, "A map's combat grid changed. Reload before moving tokens.")
      const tokens = lists.get(map.id) ?? map.tokens
      const stored = findById(tokens, tokenId)
      // Position is not compared, so a token that has walked on since the DM looked can still be
      // taken away.
      must(stored && isSameEntity(stored, seen), changed)
      lists.set(
        map.id,
        tokens.filter((token) => token !== stored),
      )
    }
    // Removals come first, so an entity taken off this map can be put back under another token id.
    // The list is copied because the loop below changes it in place.
    const tokens = [...(lists.get(mapId) ?? [])]
    for (const { tokenId, before: seen, token } of placed) {
      must(token.id === tokenId, newIdentity)
      const place = indexOfId(tokens, tokenId)
      const stored = tokens[place]
      // A token must be there exactly when the DM saw one: neither one that appeared meanwhile nor
      // one that vanished passes.
      must(Boolean(stored) === Boolean(seen), changed)
      must(!stored || isSameEntity(stored, token), newIdentity)
      // Players place themselves while the DM places the party.
      const isThere = !stored && token.entityId !== undefined && tokens.some((other) => isSameEntity(other, token))
      must(!isThere, `${token.label} already has a token on this map.`)
      if (stored && seen)
        tokens[place] = moveTokenTo(
          mergeChanges(seen, token, stored, (own) => own),
          token,
        )
      else tokens.push(token)
    }
    // Map.set returns the map itself, so this stores the target's list and then walks over it and
    // the lists of the maps that lost tokens.
    for (const [id, list] of lists.set(mapId, tokens)) draftMap(context, id).tokens = list
    writeMapEvent(context, target, 'Map tokens updated')
  },
})

/** The DM changes how tokens look, what they see or who may move them. */
export const mapTokensEdit = defineCommand({
  kind: 'map-tokens-edit',
  countsAtOnce: true,
  schema: z.object({
    mapId: id,
    edits: z
      .array(z.strictObject({ tokenId: id, before: mapTokenSchema, token: mapTokenSchema }))
      .min(1)
      .max(100),
  }),
  describe: () => 'Change tokens',
  // There is no grid to compare here, unlike in the other two commands. All edits must pass before
  // the draft is touched, so one clash refuses the whole batch.
  run(context, { mapId, edits }) {
    const map = findById(readWorld(context.before.journal.world).maps, mapId) ?? refuse('This map is unavailable.')
    must(allDistinct(edits.map(({ tokenId }) => tokenId)), 'Choose each token only once.')
    const { tokens = [] } = map
    const edited = new Map<string, MapToken>()
    for (const { tokenId, before: seen, token } of edits) {
      const stored = findById(tokens, tokenId)
      // Players go on moving while the DM writes.
      const merged = stored && mergeUnlessClashing(seen, token, stored)
      must(merged, 'A token moved or changed. Refresh before changing it.')
      must(token.id === tokenId && isSameEntity(stored, token), newIdentity)
      edited.set(tokenId, merged)
    }
    draftMap(context, mapId).tokens = tokens.map((token) => edited.get(token.id) ?? token)
    writeMapEvent(context, map, 'Map tokens updated')
  },
})

/**
 * Two tokens without an entityId count as the same if their kinds match. Code that looks for
 * duplicates must therefore rule out a missing entityId first, as placing does.
 */
function isSameEntity(a: MapToken, b: MapToken): boolean {
  return a.kind === b.kind && a.entityId === b.entityId
}

type Gridded = MapRecord & { grid: MapGrid; tokens: MapToken[] }

/** A map whose squares are still those that the DM sees. */
function mapWithGrid(
  { before }: CommandContext,
  { mapId, grid: seen }: { mapId: string; grid: MapGrid },
  changed: string,
): Gridded {
  // A map that is gone, one without a grid and one with other squares get the same refusal. The
  // result is a new object with tokens defaulting to an empty list, so changes have to go through
  // draftMap.
  const map = findById(readWorld(before.journal.world).maps, mapId)
  if (!map?.grid || !isGridSeen(canonicalJson(seen), map.grid)) return refuse(changed)
  return { ...map, grid: map.grid, tokens: map.tokens ?? [] }
}
