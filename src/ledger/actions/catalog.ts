import { toast } from 'sonner'
import type { Invention } from '#storage/ops/catalog.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import type { DeviceRecords } from '#storage/db/device-records.ts'
import { loadEngine } from '../engine.ts'
import { assertDmSeat } from '../guards.ts'

async function ownCatalog() {
  assertDmSeat()
  return (await loadEngine()).catalog
}

/** The DM's own goods and names. They never leave this device, not even while it plays in a room. */
export const catalogActions = {
  /** Tells how many the catalog didn't have yet. */
  addGoods: async (items: readonly CatalogItem[]): Promise<number> =>
    (await ownCatalog()).addCatalogGoods(items, assertDmSeat),

  saveGood: async (item: CatalogItem): Promise<void> => (await ownCatalog()).saveCatalogGood(item),

  deleteGood: async (id: string): Promise<void> => (await ownCatalog()).removeCatalogGood(id),

  invent: async (invention: Omit<Invention, 'random'>): Promise<number> => {
    const added = await (await ownCatalog()).inventCatalogGoods(invention)
    if (added > 0) toast.success(`Added ${added} to the catalog.`)
    else toast('Nothing new to add.')
    return added
  },

  restoreGoods: async (): Promise<void> => {
    await (await ownCatalog()).restoreStarterCatalog()
    toast.success('Starter items restored.')
  },

  addNames: async (entries: readonly Omit<DeviceRecords['lexicon'], 'id'>[]): Promise<number> =>
    (await ownCatalog()).addLexiconNames(entries),

  deleteName: async (id: string): Promise<void> => (await ownCatalog()).removeLexiconName(id),
}
