import type { Rarity, StockLine } from '#model/records/shops/stock-line.ts'
import { rarityForPrice } from './rarity-for-price.ts'

/** One line of a price list that was read from a book. */
export interface PrintedPrice extends Pick<StockLine, 'name' | 'copper' | 'notes'> {
  rarity?: Rarity
}

/** What a shop sells for a printed price, without end. Its base price depends on the shop. */
export function printedStockLine({
  name,
  copper,
  notes,
  rarity = rarityForPrice(copper),
}: PrintedPrice): Omit<StockLine, 'id' | 'shopId'> {
  return { name, copper, quantity: null, notes, baseCopper: 0, rarity }
}
