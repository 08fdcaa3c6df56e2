import { useCallback } from 'react'
import type { EncounterLoot } from '#model/records/encounters/encounter-loot.ts'
import { useInventoryCategory } from '#party/inventory/use-inventory-category.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'

/** A copy of a catalog's good, as loot. */
export function lootFromCatalog({ id, name, baseCopper, notes, category }: CatalogItem): Partial<EncounterLoot> {
  return { name, unitCopper: baseCopper, notes, catalogId: id, category }
}

/** Names loot by hand; what the catalog knows by that name is of its category, so that the same merchants buy it. */
export function useLootNaming(): (line: EncounterLoot, name: string) => EncounterLoot {
  const { categoryOf } = useInventoryCategory()
  return useCallback(
    ({ category, ...line }, name) => {
      const known = categoryOf({ kind: 'item', name: name.trim() })
      const next = known === 'item' ? line.catalogId && category : known
      return { ...line, name, ...(next && { category: next }) }
    },
    [categoryOf],
  )
}
