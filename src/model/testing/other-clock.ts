import { isClockTime } from '../base/as-seen.ts'
import { canonicalJson } from '../base/canonical-json.ts'
import type { CampaignTable } from '../records/campaign-table.ts'

/** A campaign as a room has it whose clock goes three seconds after that of the device. */
export function byOtherClock(table: CampaignTable): CampaignTable {
  return JSON.parse(canonicalJson(table), (name, value: unknown) =>
    isClockTime(name, value) ? Number(value) + 3000 : value,
  ) as CampaignTable
}
