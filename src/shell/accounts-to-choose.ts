import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isExchangeTreasury, pursesToChoose } from '#model/rules/party/party-funds.ts'

/** The accounts that a form of the DM chooses among: those of trade exchanges come last. */
export function accountsToChoose(table: CampaignTable): Purse[] {
  return [...pursesToChoose(table), ...table.purses.filter(({ id }) => isExchangeTreasury(table, id))]
}
