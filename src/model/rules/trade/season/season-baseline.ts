import { remembered } from '../../../base/remembered.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { SeasonSnapshot } from '../../../records/trade/season-snapshot.ts'
import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import type { SeasonQuote } from '../../../records/trade/trade-season.ts'
import { normalizeRealm } from '../../prices/realm-conditions.ts'
import { tradeEconomyFingerprint } from '../trade-fingerprints.ts'

/** The market as it stands: what a proposal is held against while it can still be approved. */
export const seasonBaseline = remembered(({ journal, realm }: CampaignTable): SeasonSnapshot => {
  const { epoch, commodities, exchanges } = readTradeEconomy(journal.tradeEconomy)
  return { epoch, commodities, exchanges, realm: normalizeRealm(realm) }
})

/** The market that a proposal was planned on; nothing once somebody traded, for then it can't be approved any more. */
export function quotedBaseline(
  table: CampaignTable,
  { before }: Pick<SeasonQuote, 'before'>,
): SeasonSnapshot | undefined {
  return before === tradeEconomyFingerprint(table) ? seasonBaseline(table) : undefined
}
