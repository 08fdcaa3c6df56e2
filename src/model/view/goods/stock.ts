import { unfrozen } from '../../base/frozen.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { viewPart } from '../viewing.ts'
import { shownExchangeIds } from './exchanges.ts'
import { shownShopIds } from './shops.ts'

/** What the shops within reach sell; a line tells of an exchange only when the viewer can trade there. */
export const shownStock = viewPart(
  (viewing) => [viewing.table.stock, shownShopIds(viewing), shownExchangeIds(viewing)],
  (stock, shopIds, exchangeIds) =>
    unfrozen(stock)
      .filter((line) => shopIds.has(line.shopId))
      .map((line): StockLine => {
        if (!line.tradeExchangeId || exchangeIds.has(line.tradeExchangeId)) return line
        const { tradeExchangeId: _, commodityId: _commodity, ...rest } = line
        return rest
      }),
)
