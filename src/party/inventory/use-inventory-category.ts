/*
 * Finds the category of goods in order: their own, then that of the catalog entry with the same
 * name, and last their kind.
 */
import { useCallback, useMemo } from 'react'
import { useDeviceGoods } from '#ledger/device-goods.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { marketCategoryOf } from '#model/records/trade/market-category.ts'

type Sorted = Pick<Holding, 'category' | 'kind' | 'name'>

/** Under what the inventory sorts something: what it says itself, or what the catalog says of its like. */
export function useInventoryCategory(): { categoryOf: (goods: Sorted) => string; isKnown: boolean } {
  const catalog = useDeviceGoods()?.catalog
  const known = useMemo(() => {
    const categories = new Map<string, string>()
    for (const { name, category } of catalog ?? []) {
      // Names match whatever their case, and the first of equal names wins.
      const key = name.toLowerCase()
      if (!categories.has(key)) categories.set(key, category)
    }
    return categories
  }, [catalog])
  const categoryOf = useCallback(
    ({ category, kind, name }: Sorted) => {
      if (category) return marketCategoryOf(category) ?? category
      // Property skips the catalog, and an empty catalog category falls through to kind as well.
      return kind === 'property' ? kind : known.get(name.toLowerCase()) || kind
    },
    [known],
  )
  // False until there is a catalog; until then goods without their own category get their kind.
  return { categoryOf, isKnown: catalog !== undefined }
}
