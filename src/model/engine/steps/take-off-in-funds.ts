/*
 * Hands only new or changed holdings to the rule about funds, and returns the same table object if
 * that rule leaves the list as it was.
 */
import { listChange } from '../../base/list-change.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { takenOffInFunds } from '../../rules/items/worn-in-funds.ts'

/** However gear came into a fund, it isn't worn there. */
export function takeOffInFunds(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const holdings = takenOffInFunds(after, listChange(before.holdings, after.holdings).added)
  return holdings === after.holdings ? after : { ...after, holdings }
}
