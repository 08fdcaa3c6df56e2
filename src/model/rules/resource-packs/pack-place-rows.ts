/*
 * Lists a pack's locations and shops in the pack's order, each with the chain of places around it.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { ResourcePack, ResourcePackEntry } from '../../records/library/resource-pack.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'

interface PackPlace {
  kind: MarketLocation['kind'] | 'shop'
  name: string
}

/** A place as the importer of places takes it: it finds where it belongs by the path, from the outermost in. */
export interface PackPlaceRow extends PackPlace {
  parentId: null
  path: PackPlace[]
}

export function packPlaceRows({ entries }: ResourcePack): PackPlaceRow[] {
  // Climbs to the outermost place first and adds each parent on the way back: for a cove in
  // `Port`, which lies in `Coast`, the path is `Coast`, `Port`.
  const pathTo = (parentId: string | null): PackPlace[] => {
    if (parentId === null) return []
    const parent = findById(entries, parentId)
    // A parent that isn't in the pack, or is a shop or creature, refuses the whole list instead of
    // giving a path with a gap.
    if (parent?.kind !== 'location') refuse('Invalid parent location.')
    return [...pathTo(parent.parentId), placeOf(parent)]
  }
  return entries.flatMap((entry) =>
    entry.kind === 'location' || entry.kind === 'shop'
      ? [{ ...placeOf(entry), parentId: null, path: pathTo(entry.parentId) }]
      : [],
  )
}

function placeOf(entry: Extract<ResourcePackEntry, { kind: 'location' | 'shop' }>): PackPlace {
  return { kind: entry.kind === 'shop' ? 'shop' : entry.locationKind, name: entry.name }
}
