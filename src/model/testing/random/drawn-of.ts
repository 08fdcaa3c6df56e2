/*
 * Condenses what shapes players' view of a map into one string, so that two states of it can be
 * compared as text.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { isFogHiding } from '../../rules/maps/fog.ts'
import { characterEyes } from '../../rules/maps/sight.ts'

/** All that is in players' pictures of a map. */
export function drawnOf(table: CampaignTable, map: MapRecord): string {
  const { image, grid } = map
  const { media, fog, vision, ambientLight, lights, walls } = mapTabletopSettings(map)
  const closed = walls.filter(({ open, blocksSight }) => blocksSight && !open).map(({ a, b }) => [a, b])
  // With vision off, grid, lights, walls and eyes are left out, so a change to them leaves the
  // string as it was.
  const eyes = vision === 'off' ? [] : [grid, ambientLight, lights, closed, characterEyes(table, map)]
  // Fog that hides nothing counts as false, whatever its other settings are.
  return canonicalJson([image, media, isFogHiding(fog) && fog, vision, ...eyes])
}
