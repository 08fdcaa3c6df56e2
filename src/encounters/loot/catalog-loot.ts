import { useCallback } from 'react'
import { readMoney } from '#model/base/money/read-money.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import { cutText } from '#model/base/text.ts'
import type { EncounterLoot } from '#model/records/encounters/encounter-loot.ts'
import { useInventoryCategory } from '#party/inventory/use-inventory-category.ts'
import { attunementFromNotes } from '#model/rules/items/attunement.ts'
import type { PastedGoods } from '#shell/pasted-goods.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'

/** How many things an encounter holds, and what one piece can be worth. */
export const mostLoot = 200
export const mostLootValue = 1_000_000

/** A copy of a catalog's good, as loot: whoever gets it can attune to it as if it were bought. */
export function lootFromCatalog({ id, name, baseCopper, notes, category }: CatalogItem): Partial<EncounterLoot> {
  return { name, unitCopper: baseCopper, notes, catalogId: id, category, ...attunementFromNotes(notes) }
}

/** A line of a pasted list as loot. A price that can't be read stays in its notes. */
export function lootFromPasted({ name, price, quantity, notes = '' }: PastedGoods): Partial<EncounterLoot> {
  const { copper } = readMoney(price, 'gp', mostLootValue)
  return {
    name: cutText(name.trim(), 120) || 'Treasure',
    quantity: readNumber(quantity, { min: 1, max: 100_000 }).number ?? 1,
    unitCopper: copper ?? 0,
    notes: [copper === undefined && price, notes].filter(Boolean).join('\n'),
    ...attunementFromNotes(notes),
  }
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
