import { useCallback } from 'react'
import type { EncounterLoot } from '#model/records/encounters/encounter-loot.ts'
import { useInventoryCategory } from '#party/inventory/use-inventory-category.ts'
import { attunementFromNotes } from '#model/rules/items/attunement.ts'
import type { PastedGoods } from '#shell/pasted-goods.ts'
import { readPasted } from '#shell/read-pasted.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'

/** How many things an encounter holds, and what one piece can be worth. */
export const mostLoot = 200
export const mostLootValue = 1_000_000

/** A copy of a catalog's good, as loot: whoever gets it can attune to it as if it were bought. */
export function lootFromCatalog({ id, name, baseCopper, notes, category }: CatalogItem): Partial<EncounterLoot> {
  return { name, unitCopper: baseCopper, notes, catalogId: id, category, ...attunementFromNotes(notes) }
}

/** A line of a pasted list as loot. */
export function lootFromPasted(pasted: PastedGoods) {
  const good = readPasted(pasted, mostLootValue)
  return { ...good, purseId: pasted.owner ?? '', ...attunementFromNotes(good.notes) }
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
