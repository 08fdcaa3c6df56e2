import { sameCanonical } from '#model/base/canonical-json.ts'
import { refuse } from '#model/base/refusal.ts'
import type { CommandContext } from '#model/commands/command-context.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import { normalizeShop } from '#model/records/shops/read-defaults.ts'
import { type Shop, writtenInShop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { listPrice } from '#model/rules/prices/list-price.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { realmChangeText } from '#model/rules/prices/realm-text.ts'
import type { CampaignEdit } from '../rules/apply-edit.ts'
import { type CatalogItem, goodsByName, pricedAs } from '../rules/catalog-item.ts'
import { putRecord } from '../rules/put-record.ts'
import { earlierPrices } from '../rules/starter-catalog.ts'
import { withEdited } from '../rules/with-edited.ts'
import { withBasePrice } from '../rules/written-price.ts'
import { shopGone } from './shop-edits.ts'

/** Sets how the whole world's prices stand. The shops' own prices follow when they are priced anew. */
export function saveRealm(settings: RealmConditions): CampaignEdit {
  return (context) => {
    const before = normalizeRealm(context.before.realm)
    const after = normalizeRealm(settings)
    if (sameCanonical(before, after)) return
    context.draft.realm = after
    context.writeEvent({
      kind: 'prices',
      summary: `Economy rules: ${realmChangeText(before, after)}`,
      change: { entity: 'realm', before: { ...before }, after: { ...after } },
    })
  }
}

/**
 * Keeps how a shop sets its prices, and prices its stock anew. `shown` is the shop that the form began with: what
 * happened to the shop meanwhile stays.
 */
export function applyShopPrices(input: Shop, catalog: readonly CatalogItem[], shown?: Shop): CampaignEdit {
  return (context) => {
    const stored = context.before.shops.find(({ id }) => id === input.id) ?? refuse(shopGone)
    const shop = normalizeShop(shown ? withEdited(stored, input, shown, writtenInShop) : input)
    putRecord(context, 'shops', shop)
    if (!sameCanonical(stored, shop)) context.writeEvent({ summary: `Shop updated: ${shop.name}`, shopId: shop.id })
    repriceStock(context, [shop], catalog)
  }
}

/** Prices every shop's stock anew, and tells how many shops there are. */
export function repriceAllShops(catalog: readonly CatalogItem[]): CampaignEdit<number> {
  return (context) => {
    repriceStock(context, context.before.shops, catalog)
    return context.before.shops.length
  }
}

function repriceStock(context: CommandContext, shops: readonly Shop[], catalog: readonly CatalogItem[]): void {
  const known = new Map(shops.map((shop) => [shop.id, shop]))
  const goodNamed = goodsByName(catalog)
  const realm = normalizeRealm(context.draft.realm)
  context.draft.stock = context.before.stock.map((line) => {
    const shop = known.get(line.shopId)
    if (!shop) return line
    const item = goodNamed(line.name)
    const baseCopper = basePrice(line, item)
    const { wealth, priceScale } = shop
    const listed = listPrice(baseCopper, { wealth, priceScale, rarity: line.rarity, category: pricedAs(item), realm })
    // Base prices are whole coppers, on which few written prices stand exactly: 1,500 gp would become 1,500 gp and 1 cp.
    const isWritten = withBasePrice({ ...line, baseCopper: 0 }, shop, realm, goodNamed).baseCopper === baseCopper
    const copper = (isWritten && line.copper) || listed
    if (copper === line.copper) return baseCopper === line.baseCopper ? line : { ...line, baseCopper }
    context.writeEvent({
      kind: 'prices',
      summary: `${shop.name}: ${line.name}: ${line.copper} cp → ${copper} cp`,
      shopId: shop.id,
      change: { entity: 'stock', entityId: line.id, before: { copper: line.copper }, after: { copper } },
    })
    return { ...line, baseCopper, copper }
  })
}

/**
 * What still costs what a starter good cost once goes by that good's price of today, and so does what never had a price.
 */
function basePrice({ baseCopper }: StockLine, item: CatalogItem | undefined): number {
  return item && (baseCopper === 0 || earlierPrices[item.id] === baseCopper) ? item.baseCopper : baseCopper
}
