import type { CampaignTable } from '../records/campaign-table.ts'
import { normalizeShop, normalizeStockLine } from '../records/shops/read-defaults.ts'

/**
 * A stored campaign as today's rules want its money and goods. Whatever reads one passes it through here before the
 * checks see it: from the database, a backup, a room or an ended session. Everything else is mended by its own reader.
 *
 * A mended record is stored when it changes next: until then it must come out the same, whatever happens to others.
 */
export function mendedTable(stored: CampaignTable): CampaignTable {
  const { purses, holdings, shops, stock } = stored
  return {
    ...stored,
    // What came in while its purse or shop was being removed: nobody sees it, and no backup with it could be restored.
    holdings: belonging(holdings, purses, ({ purseId }) => purseId),
    stock: belonging(stock, shops, ({ shopId }) => shopId).map(normalizeStockLine),
    shops: shops.map(normalizeShop),
  }
}

function belonging<T>(
  goods: readonly T[],
  owners: readonly { readonly id: string }[],
  ownerOf: (record: T) => string,
): readonly T[] {
  const ids = new Set(owners.map(({ id }) => id))
  const belongs = (record: T) => ids.has(ownerOf(record))
  return goods.every(belongs) ? goods : goods.filter(belongs)
}
