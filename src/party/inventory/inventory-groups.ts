import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { shownCategory } from '#model/rules/items/shown-holding.ts'
import { compareNames } from '#platform/compare-names.ts'

export interface InventoryFilter {
  by: 'holder' | 'category'
  query: string
  purseId: string
  category: string
}

export interface InventoryHead {
  head: true
  id: string
  title: string
  purse?: Purse
  units: number
  copper: number
}

export type InventoryRow = InventoryHead | Holding

export function holdingCategory(holding: Holding): string {
  return shownCategory(holding) || (holding.kind === 'property' ? 'property' : 'general')
}

/** The goods that pass the filter, each group behind its head. */
export function inventoryRows(
  purses: readonly Purse[],
  holdings: readonly Holding[],
  { by, query, purseId, category }: InventoryFilter,
): InventoryRow[] {
  const owners = new Map(purses.map((purse) => [purse.id, purse]))
  const text = query.trim().toLowerCase()
  const groups = new Map<string, { head: InventoryHead; goods: Holding[] }>()
  for (const holding of holdings) {
    const purse = owners.get(holding.purseId)
    const kind = holdingCategory(holding)
    if (!purse || (purseId && purse.id !== purseId) || (category && kind !== category)) continue
    if (text && !`${holding.name} ${holding.notes}`.toLowerCase().includes(text)) continue
    const id = by === 'holder' ? purse.id : kind
    let group = groups.get(id)
    if (!group) {
      const title = by === 'holder' ? purse.name : kind
      group = { head: { head: true, id, title, units: 0, copper: 0, ...(by === 'holder' && { purse }) }, goods: [] }
      groups.set(id, group)
    }
    group.head.units += holding.quantity
    group.head.copper += holding.quantity * holding.unitCopper
    group.goods.push(holding)
  }
  return [...groups.values()]
    .toSorted((a, b) => compareNames(a.head.title, b.head.title))
    .flatMap(({ head, goods }) => [head, ...goods.toSorted((a, b) => compareNames(a.name, b.name))])
}

export function holdingCategories(holdings: readonly Holding[]): string[] {
  return [...new Set(holdings.map(holdingCategory))].toSorted(compareNames)
}
