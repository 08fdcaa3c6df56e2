import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import { compareAccounts } from '#platform/compare-names.ts'

/** The accounts that a form of the DM chooses among: the party's first, those of trade exchanges last. */
export function accountsToChoose(table: CampaignTable): Purse[] {
  const order = (purse: Purse) => Number(isExchangeTreasury(table, purse.id))
  return table.purses.toSorted((a, b) => order(a) - order(b) || compareAccounts(a, b))
}
