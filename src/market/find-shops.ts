import { groupBy } from '#model/base/group-by.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationPathLabel, locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { Shop, ShopCategory } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { isBeingSetUp, stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { offeredServices, serviceNames } from '#model/rules/services/offered-services.ts'
import { atGroupLocation, isVendorHidden, shopVisitable } from '#model/rules/party/reach.ts'

/** A shop as the market lists it. */
export interface ListedShop {
  shop: Shop
  stockCount: number
  /** What is done there for money, besides selling goods. */
  services: string
  /** Its place in the campaign, from the region down; none for one that stands everywhere. */
  location: string | undefined
  /** All that a search finds it by, in small letters. */
  text: string
  /** Whether players don't find it, wherever they are. */
  isHidden: boolean
}

export interface ShopFilters {
  search: string
  state: 'all' | 'open' | 'closed'
  place: string
  category: ShopCategory | ''
  /** A location's id, or `campaignwide` for shops that have none. */
  locationId: string
  /** Only where the party is. */
  isWithinReach: boolean
}

export const noFilters: ShopFilters = {
  search: '',
  state: 'all',
  place: '',
  category: '',
  locationId: '',
  isWithinReach: false,
}

interface Viewer {
  isDm: boolean
  /** The shops that a player's seat may use. */
  shopIds: readonly string[]
  groupIds: readonly string[]
}

/** The shops' own lists stay the same objects while nothing in them changes: a purchase puts one shop's words together anew. */
const stockWords = remembered((lines: readonly StockLine[]) => lines.map(({ name }) => name.toLowerCase()).join(' '))

/** The shops that somebody may visit, in the order given; the DM sees all of them. */
export function listShops(table: CampaignTable, shops: readonly Shop[], viewer: Viewer): ListedShop[] {
  const { isDm, shopIds, groupIds } = viewer
  const market = readMarket(table.journal.market)
  const services = groupBy(offeredServices(table), ({ shopId }) => shopId)
  return shops
    .filter((shop) => isDm || (shopIds.includes(shop.id) && shopVisitable(shop, table, groupIds)))
    .map((shop) => {
      const { name, keeper, place, category, locationId } = shop
      const path = locationPathLabel(market, locationId)
      const stock = stockOfShop(table.stock, shop.id)
      const offered = serviceNames(services.get(shop.id) ?? [])
      const own = [name, keeper, place, path, category, offered].join(' ').toLowerCase()
      return {
        shop,
        stockCount: stock.length,
        services: offered,
        location: locationId ? locationLabel(market, locationId) : undefined,
        text: `${own} ${stockWords(stock)}`,
        isHidden: isVendorHidden(shop, table) || isBeingSetUp(shop, table.stock),
      }
    })
    .filter(({ isHidden }) => isDm || !isHidden)
}

/** The shops that the party can go to from where it is, and behind a name of their own the others. */
export function withElsewhere(
  found: readonly ListedShop[],
  table: CampaignTable,
  groupIds: readonly string[],
): readonly (ListedShop | string)[] {
  const groups = groupBy(found, ({ shop }) => atGroupLocation(shop, table, groupIds))
  const elsewhere = groups.get(false)
  return elsewhere ? [...(groups.get(true) ?? []), 'Elsewhere', ...elsewhere] : found
}

export function filterShops(
  listed: readonly ListedShop[],
  filters: ShopFilters,
  { table, groupIds }: { table: CampaignTable; groupIds: readonly string[] },
): ListedShop[] {
  const { state, place, category, locationId, isWithinReach } = filters
  const search = filters.search.trim().toLowerCase()
  return listed.filter(({ shop, text }) => {
    if (locationId && (shop.locationId ?? 'campaignwide') !== locationId) return false
    if (isWithinReach && !atGroupLocation(shop, table, groupIds)) return false
    if ((place && shop.place !== place) || (category && shop.category !== category)) return false
    if (state !== 'all' && (state === 'closed') !== Boolean(shop.closed)) return false
    return text.includes(search)
  })
}
