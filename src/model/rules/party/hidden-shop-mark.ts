import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { purseStandpoints } from './group-members.ts'
import { shopVisitable } from './reach.ts'

/** The mark of a trade that the purse's own group couldn't have made: other players don't learn the shop's name. */
export function hiddenShopMark(
  table: CampaignTable,
  { shopId, purseId }: Pick<LedgerLine, 'shopId' | 'purseId'>,
): Pick<LedgerLine, 'hiddenShop'> {
  const shop = shopId === null ? undefined : findById(table.shops, shopId)
  return !shop || shopVisitable(shop, table, purseStandpoints(table, purseId)) ? {} : { hiddenShop: true }
}
