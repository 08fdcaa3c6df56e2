import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import { isCharacterVisible } from './character-placement.ts'

/** How somebody goes whom players don't know. */
export const hiddenName = 'Hidden character'

/** What a purse is called where everybody reads it: the DM's secret ones go without their names. */
export function publicName(table: CampaignTable, purse: Purse): string {
  const { exchanges } = readTradeEconomy(table.journal.tradeEconomy)
  const isSecretTreasury = exchanges.some((exchange) => exchange.purseId === purse.id && !exchange.visible)
  return isCharacterVisible(table, purse) && !isSecretTreasury ? purse.name : hiddenName
}
