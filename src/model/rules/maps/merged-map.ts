import { mergeChanges } from '../../base/merge-changes.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'

/** What was edited here of a map, written into what it became elsewhere; `clashes` names the fields that both changed. */
export function mergedMap(
  base: MapRecord,
  mine: MapRecord,
  theirs: MapRecord,
  prefer?: 'mine' | 'theirs',
): { map: MapRecord; clashes: readonly string[] } {
  const { clashes, fields } = mergeChanges(prefer)
  const map = fields<MapRecord>(withoutSettings(base), withoutSettings(mine), withoutSettings(theirs))
  if (!mine.tabletop && !theirs.tabletop) return { map, clashes }
  // Players' pictures and their revision are the campaign's own.
  const { frames, revision } = mapTabletopSettings(theirs)
  const [was, own, other] = [base, mine, theirs].map((each) => ({ ...mapTabletopSettings(each), frames, revision }))
  return { map: { ...map, tabletop: fields(was ?? {}, own ?? {}, other ?? {}) }, clashes }
}

function withoutSettings({ tabletop: _, ...fields }: MapRecord): object {
  return fields
}
