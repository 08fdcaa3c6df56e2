import { groupBy } from '../../base/group-by.ts'
import type { MapGrid } from '../../records/world/map-grid.ts'
import type { MapToken } from '../../records/world/map-token.ts'

interface OnMap {
  mapId: string
  grid: MapGrid
}

/** The command that sets tokens down on a map, and takes tokens off theirs. */
export interface TokenPlacement extends OnMap {
  kind: 'map-tokens-place'
  /** With the token as it stands there; null for one that is new there. */
  place: { tokenId: string; before: MapToken | null; token: MapToken }[]
  remove?: (OnMap & { tokenId: string; before: MapToken })[]
}

/** A command takes no more. */
const mostPlaced = 50

/** Larger groups go in parts, as one batch. */
export const inParts = <Item>(items: readonly Item[]): Item[][] =>
  Array.from({ length: Math.ceil(items.length / mostPlaced) }, (_, part) =>
    items.slice(part * mostPlaced, (part + 1) * mostPlaced),
  )

interface OffMap extends OnMap {
  tokens: readonly MapToken[]
}

/** Takes tokens off any number of maps. One command can wait for a connection, where a batch can't. */
export function removeTokens(maps: readonly OffMap[]): TokenPlacement[] {
  const all = maps.flatMap(({ mapId, grid, tokens }) =>
    tokens.map((before) => ({ mapId, grid, tokenId: before.id, before })),
  )
  return inParts(all).flatMap((remove) =>
    remove.slice(0, 1).map(({ mapId, grid }) => ({ kind: 'map-tokens-place', mapId, grid, place: [], remove })),
  )
}

/** Who was on a map goes back to where they stood; the others leave it again. */
export function takeBackTokens(placements: readonly TokenPlacement[]): TokenPlacement[] {
  const kind = 'map-tokens-place'
  const back = placements.toReversed().flatMap(({ mapId, grid, place, remove = [] }): TokenPlacement[] => {
    const moved = place.flatMap(({ tokenId, before, token }) =>
      before ? [{ tokenId, before: token, token: before }] : [],
    )
    const fresh = place.flatMap(({ tokenId, before, token }) =>
      before ? [] : [{ mapId, grid, tokenId, before: token }],
    )
    const left = [...groupBy(remove, (one) => one.mapId).values()].flatMap((tokens) =>
      tokens.slice(0, 1).map((from): TokenPlacement => ({
        kind,
        mapId: from.mapId,
        grid: from.grid,
        place: tokens.map(({ tokenId, before }) => ({ tokenId, before: null, token: before })),
      })),
    )
    return [{ kind, mapId, grid, place: moved, remove: fresh }, ...left]
  })
  return back.filter(({ place, remove = [] }) => place.length + remove.length > 0)
}
