import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { purseStandpoints } from './group-members.ts'
import { shopVisitable } from './reach.ts'

/** The mark of a trade that the purse's own group couldn't have made: other players don't learn the shop's name. */
export function hiddenShopMark(table: CampaignTable, shop: Shop, purseId: string): { hiddenShop?: true } {
  return shopVisitable(shop, table, purseStandpoints(table, purseId)) ? {} : { hiddenShop: true }
}
