import type { CampaignTable } from '../records/campaign-table.ts'
import { checkRecords } from './check-records.ts'

export interface CheckOptions {
  /** The table is a projection that may lack records: references to other records are not followed. */
  relaxed?: boolean
}

/** The whole campaign's rules, in their fixed order: the first that is broken refuses the command with its sentence. */
const checks: readonly ((table: CampaignTable, options: CheckOptions) => void)[] = [checkRecords]

export function checkCampaign(table: CampaignTable, options: CheckOptions = {}): void {
  for (const check of checks) check(table, options)
}
