import { groupBy } from '../../base/group-by.ts'
import { indexOfId } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { remembered } from '../../base/remembered.ts'
import { settled } from '../../base/settled.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'

type ShopStocks = ReadonlyMap<string, readonly StockLine[]>

/** The last campaign's: a purchase changes the stock of one shop, and the others keep their very lists. */
let last: { stock: readonly StockLine[]; shops: ShopStocks } = { stock: [], shops: new Map() }

const stockByShop = remembered((stock: readonly StockLine[]) => {
  const shops = withOneChanged(stock) ?? allShops(stock)
  last = { stock, shops }
  return shops
})

function allShops(stock: readonly StockLine[]): ShopStocks {
  const shops = new Map<string, readonly StockLine[]>()
  for (const [shopId, lines] of groupBy(stock, (line) => line.shopId))
    shops.set(shopId, Object.freeze(settled(lines, last.shops.get(shopId))))
  return shops
}

/** What nearly every purchase leaves: one line in the place of another. Nothing else is gone through for it. */
function withOneChanged(stock: readonly StockLine[]): ShopStocks | undefined {
  if (stock.length !== last.stock.length) return undefined
  const { start, endAfter } = listChange(last.stock, stock)
  const [before, after] = [last.stock[start], stock[start]]
  if (endAfter !== start + 1 || !before || before.shopId !== after?.shopId) return undefined
  const lines = [...(last.shops.get(after.shopId) ?? [])]
  // By id: a line that only looks the same as an earlier one is that one in the list.
  lines[indexOfId(lines, before.id)] = after
  return new Map(last.shops).set(after.shopId, Object.freeze(lines))
}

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
