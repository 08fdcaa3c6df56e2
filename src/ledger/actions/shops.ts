import { countOf } from '#model/base/text.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { randomId } from '#contract/cryptography.ts'
import type { NewShopPlan } from '#storage/ops/shop-edits.ts'
import type { StockFieldEdit } from '#storage/ops/stock-edits.ts'
import type { PrintedPrice } from '#storage/rules/printed-price.ts'
import type { Engine } from '../engine.ts'
import { reportEdit, reportFailure, runEdit, tellSaved } from '../run.ts'

/** Where a form changes a shop, `shown` is the shop that it began with: what happened to it meanwhile stays. */
export const shopActions = {
  /** Gives the new shop's id. */
  createShop: (fields: Partial<Omit<Shop, 'id'>>): Promise<string> =>
    runEdit(({ newShopTemplate, saveShop }) => saveShop({ ...newShopTemplate(), ...fields })),

  updateShop: (shop: Shop, shown: Shop): Promise<boolean> => reportEdit(({ saveShop }) => saveShop(shop, shown)),

  /** Keeps how a shop sets its prices, and prices its stock anew. */
  applyShop: (shop: Shop, shown: Shop): Promise<boolean> =>
    reportEdit(
      async ({ applyShopPrices, catalog }) => applyShopPrices(shop, await catalog.listCatalog(), shown),
      'Shop prices updated.',
    ),

  deleteShop: (shopId: string): Promise<boolean> => reportEdit(({ removeShop }) => removeShop(shopId)),

  /** Opens a shop with all that stands on its shelves, and gives its id. */
  openShelf: (plan: Partial<NewShopPlan> & Pick<NewShopPlan, 'lines'>): Promise<string> =>
    runEdit(async ({ newShopTemplate, openShopWithStock, catalog }) =>
      openShopWithStock({ ...newShopTemplate(), ...plan }, await catalog.listCatalog()),
    ),

  /** Gives the copy's id. */
  duplicateShop: (shopId: string, name: string): Promise<string> =>
    runEdit((engine) => engine.duplicateShop(shopId, name)),

  editStock: (lineId: string, edit: StockFieldEdit): Promise<boolean> =>
    reportEdit(async ({ stock, catalog }) => stock.editStockLine(lineId, edit, await catalog.listCatalog())),

  addStock: async (fields: Pick<StockLine, 'shopId' | 'name' | 'copper' | 'quantity'>): Promise<void> => {
    const line = {
      ...fields,
      baseCopper: 0,
      id: randomId(),
      notes: '',
      rarity: 'common',
    } as const
    await runEdit(putOnShelf(line))
    tellSaved('Item added.')
  },

  deleteStock: (lineId: string): Promise<boolean> =>
    reportFailure(async () => {
      const line = await runEdit(({ stock }) => stock.removeStockLine(lineId))
      if (line) tellSaved(`${line.name} removed.`, () => void reportEdit(putOnShelf(line)))
    }),

  /** Both tell how many the shop didn't have yet. */
  addCatalogStock: (shopId: string, lines: readonly Omit<StockLine, 'id' | 'shopId'>[]): Promise<number> =>
    runEdit(({ stock }) => stock.addCatalogStockLines(shopId, lines)),

  stockFromPrices: (shopId: string, prices: readonly PrintedPrice[]): Promise<number> =>
    runEdit(async ({ stock, catalog }) => stock.addPrintedStock(shopId, prices, await catalog.listCatalog())),

  /** Sets how the world's prices stand; the shops follow when asked to. */
  setRealm: (realm: RealmConditions, { reprice = false } = {}): Promise<boolean> =>
    reportFailure(async () => {
      const count = await runEdit(async ({ catalog, repriceAllShops, saveRealm }) => {
        const goods = reprice ? await catalog.listCatalog() : []
        return (context) => {
          saveRealm(realm)(context)
          return reprice ? repriceAllShops(goods)(context) : 0
        }
      })
      if (reprice) tellSaved(repricedText(count))
    }),
}

const putOnShelf =
  (line: StockLine) =>
  async ({ stock, catalog }: Engine) =>
    stock.addStockLine(line, await catalog.listCatalog())

function repricedText(count: number): string {
  if (count === 0) return 'Economy settings saved. No shops to update.'
  return `Repriced ${countOf(count, 'shop')}.`
}
