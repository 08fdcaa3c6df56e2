import { type Decide, mergeChanges } from '#model/base/merge-changes.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'

/** What was edited here of a map, written into what it became elsewhere; `clashes` names the fields that both changed. */
export function mergedMap(
  base: MapRecord,
  mine: MapRecord,
  theirs: MapRecord,
  prefer?: 'mine' | 'theirs',
): { map: MapRecord; clashes: readonly string[] } {
  const clashes: string[] = []
  const decide: Decide = (own, other, field) => {
    if (!prefer) clashes.push(field)
    return prefer === 'theirs' ? other : own
  }
  const map = mergeChanges<Omit<MapRecord, 'tabletop'>>(
    withoutSettings(base),
    withoutSettings(mine),
    withoutSettings(theirs),
    decide,
  )
  if (!mine.tabletop && !theirs.tabletop) return { map, clashes }
  // Players' pictures and their revision are the campaign's own.
  const { frames, revision } = mapTabletopSettings(theirs)
  const compared = (each: MapRecord) => ({ ...mapTabletopSettings(each), frames, revision })
  const tabletop = mergeChanges(compared(base), compared(mine), compared(theirs), decide)
  return { map: { ...map, tabletop }, clashes }
}

/** A draft before and after a file was taken into it. */
export interface TakenFile {
  before: MapRecord
  after: MapRecord
}

/** The draft with another file in place of the last one, of which nothing stays but what the DM changed since. */
export function withOtherFile(draft: MapRecord, apply: (map: MapRecord) => MapRecord, last?: TakenFile): TakenFile {
  const before = withoutFile(draft, last)
  return { before, after: apply(before) }
}

/** What the DM wrote themselves, on the map as it was without the file. */
export function withoutFile(draft: MapRecord, last: TakenFile | undefined): MapRecord {
  return last ? mergedMap(last.after, draft, last.before, 'mine').map : draft
}

function withoutSettings({ tabletop: _, ...fields }: MapRecord): Omit<MapRecord, 'tabletop'> {
  return fields
}
