import { byId } from '../../base/text.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { PropertyOperationsState } from '../../records/estates/property-operations.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isStoredAt } from './property-storage.ts'

/**
 * What goes on at properties, under change. Commands and passing days take the same steps: the first write through their
 * draft, the others on a copy of their own, where they find a property's goods among thousands at once.
 */
export interface EstateWork {
  /** The campaign on its day, for what no work changes: places, prices, who is where. */
  readonly table: CampaignTable
  /** Goods are found and written through `goods` alone. */
  readonly draft: Pick<TableDraft, 'purses' | 'shops' | 'stock' | 'ledger' | 'journal'>
  /** The section of the draft. */
  readonly operations: PropertyOperationsState
  readonly goods: PropertyGoods
  readonly day: number
  /** When ledger lines say that it happened. */
  readonly at: number
}

/** The goods that lie at properties. All of them may be written, but come and go only through this. */
export interface PropertyGoods {
  /** In the order of their ids, as a stored campaign has them: whoever takes the first takes the same on every device. */
  at: (propertyId: string) => readonly Holding[]
  /** Those among them that count as a material. */
  ofMaterial: (propertyId: string, materialKey: string) => readonly Holding[]
  /** A property, or something that lies in one or is on its way there. */
  find: (holdingId: string) => Holding | undefined
  add: (holding: Holding) => void
  remove: (holdingIds: readonly string[]) => void
  /** How many things there are in the whole campaign. */
  count: () => number
}

/** The goods of a command's draft. */
export function draftGoods({ holdings }: Pick<TableDraft, 'holdings'>): PropertyGoods {
  return {
    at: (propertyId) => holdings.filter((lot) => isStoredAt(lot, propertyId)).toSorted(byId),
    ofMaterial: (propertyId, materialKey) =>
      holdings.filter((lot) => lot.materialKey === materialKey && isStoredAt(lot, propertyId)).toSorted(byId),
    find: (holdingId) => holdings.find(({ id }) => id === holdingId),
    add: (holding) => void holdings.push(holding),
    remove(holdingIds) {
      for (const holdingId of holdingIds)
        holdings.splice(
          holdings.findIndex(({ id }) => id === holdingId),
          1,
        )
    },
    count: () => holdings.length,
  }
}
