import { toast } from 'sonner'
import type { RealmConditions } from '#model/records/realm.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { randomId } from '#contract/cryptography.ts'
import type { NewShopPlan } from '#storage/ops/shop-edits.ts'
import type { PrintedPrice, StockFieldEdit } from '#storage/ops/stock-edits.ts'
import { loadEngine } from '../engine.ts'
import { reportEdit, reportFailure, runEdit } from '../run.ts'

/** Where a form changes a shop, `shown` is the shop that it began with: what happened to it meanwhile stays. */
export const shopActions = {
  /** Gives the new shop's id. */
  createShop: async (fields: Partial<Omit<Shop, 'id'>>): Promise<string> => {
    const { newShopTemplate, saveShop } = await loadEngine()
    const shop = { ...newShopTemplate(), ...fields }
    await runEdit(saveShop(shop))
    return shop.id
  },

  updateShop: async (shop: Shop, shown: Shop): Promise<boolean> => {
    const { saveShop } = await loadEngine()
    return reportEdit(saveShop(shop, shown))
  },

  /** Keeps how a shop sets its prices, and prices its stock anew. */
  applyShop: async (shop: Shop, shown: Shop): Promise<boolean> => {
    const { applyShopPrices, catalog } = await loadEngine()
    return reportEdit(applyShopPrices(shop, await catalog.listCatalog(), shown), 'Shop prices updated.')
  },

  deleteShop: async (shopId: string): Promise<boolean> => {
    const { removeShop } = await loadEngine()
    return reportEdit(removeShop(shopId), 'Shop removed.')
  },

  /** Opens a shop with all that stands on its shelves, and gives its id. */
  openShelf: async (plan: NewShopPlan): Promise<string> => {
    const { openShopWithStock } = await loadEngine()
    return runEdit(openShopWithStock(plan))
  },

  editStock: async (lineId: string, edit: StockFieldEdit): Promise<boolean> => {
    const { stock } = await loadEngine()
    return reportEdit(stock.editStockLine(lineId, edit))
  },

  addStock: async ({
    copper,
    ...fields
  }: Pick<StockLine, 'shopId' | 'name' | 'copper' | 'quantity'>): Promise<void> => {
    const { stock } = await loadEngine()
    const line = {
      ...fields,
      copper,
      baseCopper: copper,
      id: randomId(),
      notes: '',
      rarity: 'common',
    } as const
    await runEdit(stock.addStockLine(line))
    toast.success('Item added.')
  },

  deleteStock: async (lineId: string): Promise<boolean> => {
    const { stock } = await loadEngine()
    return reportEdit(stock.removeStockLine(lineId))
  },

  /** Both tell how many the shop didn't have yet. */
  addCatalogStock: async (shopId: string, lines: readonly Omit<StockLine, 'id' | 'shopId'>[]): Promise<number> => {
    const { stock } = await loadEngine()
    return runEdit(stock.addCatalogStockLines(shopId, lines))
  },

  stockFromPrices: async (shopId: string, prices: readonly PrintedPrice[]): Promise<number> => {
    const { stock } = await loadEngine()
    return runEdit(stock.addPrintedStock(shopId, prices))
  },

  /** Sets how the world's prices stand; the shops follow when asked to. */
  setRealm: async (realm: RealmConditions, { reprice = false } = {}): Promise<boolean> => {
    const { catalog, repriceAllShops, saveRealm } = await loadEngine()
    return reportFailure(async () => {
      const goods = reprice ? await catalog.listCatalog() : []
      const count = await runEdit((context) => {
        saveRealm(realm)(context)
        return reprice ? repriceAllShops(goods)(context) : 0
      })
      if (reprice) toast.success(repricedText(count))
    })
  },
}

function repricedText(count: number): string {
  if (count === 0) return 'Economy settings saved. No shops to update.'
  return count === 1 ? 'Repriced 1 shop.' : `Repriced ${count} shops.`
}
