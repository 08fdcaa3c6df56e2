import { findById } from '#model/base/index-of-id.ts'
import { refuse } from '#model/base/refusal.ts'
import type { ResourcePack } from '#model/records/library/resource-pack.ts'
import type { NameImportRow } from '#model/records/places/name-import-row.ts'

/** The places and shops of a pack for the importer of names, each with the path to it from the outermost place in. */
export function packPlaceRows({ entries }: ResourcePack): NameImportRow[] {
  const pathTo = (parentId: string | null): NameImportRow['path'] => {
    if (parentId === null) return []
    const parent = findById(entries, parentId)
    if (parent?.kind !== 'location') refuse('Invalid parent location.')
    return [...pathTo(parent.parentId), { kind: parent.locationKind, name: parent.name }]
  }
  return entries.flatMap((entry) => {
    if (entry.kind !== 'location' && entry.kind !== 'shop') return []
    const kind = entry.kind === 'shop' ? 'shop' : entry.locationKind
    return [{ kind, name: entry.name, parentId: null, path: pathTo(entry.parentId) }]
  })
}
