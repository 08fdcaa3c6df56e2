import { toast } from '#platform/toasts.ts'
import type { Invention } from '#storage/ops/catalog.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import type { DeviceRecords } from '#storage/db/device-records.ts'
import { publishGoods } from '../device-goods.ts'
import { loadEngine } from '../engine.ts'
import { assertDmSeat, assertTurn } from '../guards.ts'
import { reportFailure } from '../run.ts'

type Catalog = Awaited<ReturnType<typeof loadEngine>>['catalog']

/** Changes the DM's own goods or names; a refusal throws. */
async function change<Result>(edit: (catalog: Catalog) => Promise<Result>): Promise<Result> {
  assertDmSeat()
  const { catalog } = await loadEngine()
  const result = await edit(catalog)
  await publishGoods()
  return result
}

/** The same for what waits for the DM's turn, with a report of how it went. */
function reportChange(edit: (catalog: Catalog) => Promise<unknown>, text?: string): Promise<boolean> {
  return reportFailure(async () => {
    assertTurn()
    await change(edit)
    if (text) toast.success(text)
  })
}

/** The DM's own goods and names. They never leave this device, not even while it plays in a room. */
export const catalogActions = {
  /** Tells how many the catalog didn't have yet. */
  addGoods: (items: readonly CatalogItem[]): Promise<number> =>
    change((catalog) => catalog.addCatalogGoods(items, assertDmSeat)),

  saveGood: (item: CatalogItem): Promise<boolean> => reportChange((catalog) => catalog.saveCatalogGood(item)),

  deleteGood: (id: string): Promise<boolean> => reportChange((catalog) => catalog.removeCatalogGood(id)),

  invent: async (invention: Omit<Invention, 'random'>): Promise<number> => {
    const added = await change((catalog) => catalog.inventCatalogGoods(invention))
    if (added > 0) toast.success(`Added ${added} to the catalog.`)
    else toast('Nothing new to add.')
    return added
  },

  restoreGoods: (): Promise<boolean> =>
    reportChange((catalog) => catalog.restoreStarterCatalog(), 'Starter items restored.'),

  addNames: (entries: readonly Omit<DeviceRecords['lexicon'], 'id'>[]): Promise<number> =>
    change((catalog) => catalog.addLexiconNames(entries)),

  deleteName: (id: string): Promise<boolean> => reportChange((catalog) => catalog.removeLexiconName(id)),
}
