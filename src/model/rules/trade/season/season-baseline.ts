import { remembered } from '../../../base/remembered.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { SeasonSnapshot } from '../../../records/trade/season-snapshot.ts'
import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import { normalizeRealm } from '../../prices/realm-conditions.ts'

/** The market as it stands: what a proposal is held against while it can still be approved. */
export const seasonBaseline = remembered(({ journal, realm }: CampaignTable): SeasonSnapshot => {
  const { epoch, commodities, exchanges } = readTradeEconomy(journal.tradeEconomy)
  return { epoch, commodities, exchanges, realm: normalizeRealm(realm) }
})
