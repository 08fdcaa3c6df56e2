import { must } from '../base/refusal.ts'
import type { CampaignTable } from '../records/campaign-table.ts'

/** What is wrong with a record, in words for the user. */
export type Fault = readonly [record: string, sentence: string]

/** Refuses what a change made wrong. What was wrong before refuses nothing, or nobody could play on. */
export function refuseNewFaults(
  findFaults: (table: CampaignTable) => readonly Fault[],
  table: CampaignTable,
  before: CampaignTable | undefined,
): void {
  const faults = findFaults(table)
  const known = new Set(before && faults.length > 0 ? findFaults(before).map(nameOf) : [])
  for (const fault of faults) must(known.has(nameOf(fault)), fault[1])
}

const nameOf = (fault: Fault) => fault.join(': ')
