import { remembered } from '../../base/remembered.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'

const stockByShop = remembered((stock: readonly StockLine[]) => {
  const shops = new Map<string, StockLine[]>()
  for (const line of stock) {
    const lines = shops.get(line.shopId)
    if (lines) lines.push(line)
    else shops.set(line.shopId, [line])
  }
  for (const lines of shops.values()) Object.freeze(lines)
  return shops
})

const nothing: readonly StockLine[] = Object.freeze([])

/** What one shop sells. All the campaign's stock is gone through once, and not for every shop. */
export function stockOfShop(stock: readonly StockLine[], shopId: string): readonly StockLine[] {
  return stockByShop(stock).get(shopId) ?? nothing
}
