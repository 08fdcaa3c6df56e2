import { sameCanonical } from '../../base/canonical-json.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'

/**
 * Whether settings are still as somebody saw them. Players' pictures and what counts them come and go by
 * themselves: each would refuse every form that is open.
 */
export function sameSettings(settings: TabletopSettings | undefined, seen: TabletopSettings | null): boolean {
  return sameRecord(settings && asSet(settings), seen && asSet(seen))
}

/** Whether a map is still as somebody saw it. */
export function sameMap(map: MapRecord | undefined, seen: MapRecord | null): boolean {
  return sameRecord(map && mapAsSet(map), seen && mapAsSet(seen))
}

/** Records can hold pictures and years of fog: most are found to be the same without writing them out. */
export function sameRecord(a: unknown, b: unknown): boolean {
  return sameParts(a ?? null, b ?? null) || sameCanonical(a, b)
}

/** What somebody chose. Who may move is told twice, the second time for older clients. */
function asSet({
  frames,
  revision,
  drawing,
  coveredRevision,
  coveredAt,
  playerMovement,
  ...settings
}: TabletopSettings): Partial<TabletopSettings> {
  return settings.movement ? settings : { ...settings, playerMovement }
}

function mapAsSet({ tabletop, ...map }: MapRecord): object {
  return { ...map, tabletop: tabletop && asSet(tabletop) }
}
