import { groupBy } from '../../base/group-by.ts'
import { remembered } from '../../base/remembered.ts'
import { settled } from '../../base/settled.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'

/** The last campaign's: a purchase changes the stock of one shop, and the others keep their very lists. */
let lastIndex: ReadonlyMap<string, readonly StockLine[]> = new Map()

const stockByShop = remembered((stock: readonly StockLine[]) => {
  const shops = new Map<string, readonly StockLine[]>()
  for (const [shopId, lines] of groupBy(stock, (line) => line.shopId))
    shops.set(shopId, Object.freeze(settled(lines, lastIndex.get(shopId))))
  return (lastIndex = shops)
})

const nothing: readonly StockLine[] = Object.freeze([])

/** What one shop sells. All the campaign's stock is gone through once, and not for every shop. */
export function stockOfShop(stock: readonly StockLine[], shopId: string): readonly StockLine[] {
  return stockByShop(stock).get(shopId) ?? nothing
}

/**
 * Whether the DM is still setting a shop up: it is closed, and there is nothing in it. Players aren't told of it yet, or
 * they would find a list of imported names before there is anything behind them.
 */
export function isBeingSetUp({ id, closed }: Pick<Shop, 'id' | 'closed'>, stock: readonly StockLine[]): boolean {
  return closed === true && stockOfShop(stock, id).length === 0
}
