import type { CampaignTable } from '../records/campaign-table.ts'
import { withSoundProperties } from './estates/mended-properties.ts'
import { withSoundFleet } from './fleet/mended-fleet.ts'

/** Properties and ships as today's rules want them. */
export function mendedEstates(stored: CampaignTable): CampaignTable {
  const table = withSoundProperties(stored)
  const sound = withSoundFleet(table)
  // Materials of work that has ended are free again.
  return sound === table ? table : withSoundProperties(sound)
}
