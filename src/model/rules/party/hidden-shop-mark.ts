import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { partyStandpoints, purseStandpoints } from './group-members.ts'
import { shopVisitable } from './reach.ts'

const anybody = { role: 'player', purseIds: [] } as const

/**
 * The mark of a trade that the purse's own group couldn't have made: other players don't learn the shop's name. Several
 * may look after the party's fund: what it pays where a hidden group is, the others read, too.
 */
export function hiddenShopMark(
  table: CampaignTable,
  { shopId, purseId }: Pick<LedgerLine, 'shopId' | 'purseId'>,
): Pick<LedgerLine, 'hiddenShop'> {
  const shop = shopId === null ? undefined : findById(table.shops, shopId)
  const isShared = findById(table.purses, purseId)?.kind === 'party'
  const standpoints = isShared ? partyStandpoints(table, anybody) : purseStandpoints(table, purseId)
  return !shop || shopVisitable(shop, table, standpoints) ? {} : { hiddenShop: true }
}
