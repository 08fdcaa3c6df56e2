import { coinsToCopper } from '../../base/money/coins.ts'
import { remembered } from '../../base/remembered.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'

/** What a purse's goods are worth, by kind. */
interface GoodsWorth {
  item: number
  property: number
}

/** Counted once for each list of goods: thousands of them would be added up anew for every purse. */
const worthByPurse = remembered((holdings: readonly Holding[]) => {
  const worth = new Map<string, GoodsWorth>()
  for (const { purseId, kind, unitCopper, quantity } of holdings) {
    const sums = worth.get(purseId) ?? { item: 0, property: 0 }
    sums[kind] += unitCopper * quantity
    worth.set(purseId, sums)
  }
  return worth
})

export function goodsWorth(holdings: readonly Holding[], purseId: string): GoodsWorth {
  return worthByPurse(holdings).get(purseId) ?? { item: 0, property: 0 }
}

export function purseWorth(holdings: readonly Holding[], purse: Purse): number {
  const { item, property } = goodsWorth(holdings, purse.id)
  return coinsToCopper(purse.coins) + item + property
}

/** What all of some purses have together. */
export interface Wealth {
  coin: number
  items: number
  property: number
  total: number
}

export function combinedWealth(purses: readonly Purse[], holdings: readonly Holding[]): Wealth {
  const sum = (worthOf: (purse: Purse) => number) => purses.reduce((total, purse) => total + worthOf(purse), 0)
  const coin = sum((purse) => coinsToCopper(purse.coins))
  const items = sum((purse) => goodsWorth(holdings, purse.id).item)
  const property = sum((purse) => goodsWorth(holdings, purse.id).property)
  return { coin, items, property, total: coin + items + property }
}
