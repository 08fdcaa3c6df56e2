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
import { plainMatcher, plainText } from '#model/base/search.ts'
import { shopAddress } from './shop-address.ts'

/** A shop as the market lists it. */
export interface ListedShop {
  shop: Shop
  stockCount: number
  /** What is done there for money, besides selling goods. */
  services: string
  /** Its place in the campaign, from the region down; none for one that stands everywhere. */
  location: string | undefined
  /** All that a search finds it by, besides its name, as searches compare it. */
  text: string
  /** Whether players don't find it, wherever they are. */
  isHidden: boolean
}

/** Anywhere, where the party is, at no place of the campaign, at one of its places, or at an address. */
type ShopWhere = '' | 'reach' | 'campaignwide' | `location ${string}` | `address ${string}`

export interface ShopFilters {
  search: string
  state: 'all' | 'open' | 'closed'
  where: ShopWhere
  category: ShopCategory | ''
}

export const noFilters: ShopFilters = {
  search: '',
  state: 'all',
  where: '',
  category: '',
}

interface Viewer {
  isDm: boolean
  /** The shops that a player's seat may use. */
  shopIds: readonly string[]
  groupIds: readonly string[]
}

/** The shops' own lists stay the same objects while nothing in them changes: a purchase puts one shop's words together anew. */
const stockWords = remembered((lines: readonly StockLine[]) => lines.map(({ name }) => plainText(name)).join(' '))

/** The shops that somebody may visit, in the order given; the DM sees all of them. */
export function visitableShops(table: CampaignTable, shops: readonly Shop[], viewer: Viewer): readonly Shop[] {
  const { isDm, shopIds, groupIds } = viewer
  if (isDm) return shops
  return shops.filter(
    (shop) => shopIds.includes(shop.id) && shopVisitable(shop, table, groupIds) && !isHidden(shop, table),
  )
}

function isHidden(shop: Shop, table: CampaignTable): boolean {
  return isVendorHidden(shop, table) || isBeingSetUp(shop, table.stock)
}

/** The same with all that the list tells of them. */
export function listShops(table: CampaignTable, shops: readonly Shop[], viewer: Viewer): ListedShop[] {
  const market = readMarket(table.journal.market)
  const services = groupBy(offeredServices(table), ({ shopId }) => shopId)
  return visitableShops(table, shops, viewer).map((shop) => {
    const { keeper, place, category, locationId } = shop
    const path = locationPathLabel(market, locationId)
    const stock = stockOfShop(table.stock, shop.id)
    const offered = serviceNames(services.get(shop.id) ?? [])
    const own = plainText([keeper, place, path, category, offered].join(' '))
    return {
      shop,
      stockCount: stock.length,
      services: offered,
      location: locationId ? locationLabel(market, locationId) : undefined,
      text: `${own} ${stockWords(stock)}`,
      isHidden: isHidden(shop, table),
    }
  })
}

/** The addresses that tell more than the place of their shop does. */
export function shopAddresses(listed: readonly ListedShop[]): string[] {
  const told = listed.filter(({ shop, location }) => shop.place && shopAddress(shop.place, location) !== location)
  return [...new Set(told.map(({ shop }) => shop.place))]
}

/**
 * The filters without what isn't offered: another seat or campaign, or an edit since, may have taken the choice away, and
 * nobody could take it back.
 */
export function offeredFilters(
  { search, state, where, category }: ShopFilters,
  listed: readonly ListedShop[],
  { table, isDm }: { table: CampaignTable; isDm: boolean },
): ShopFilters {
  const { locations } = readMarket(table.journal.market)
  const places = locations.length > 0 ? ['reach', 'campaignwide', ...locations.map(({ id }) => `location ${id}`)] : []
  const addresses = shopAddresses(listed).map((address) => `address ${address}`)
  return {
    search,
    state: isDm ? state : 'all',
    where: [...(isDm ? places : []), ...addresses].includes(where) ? where : '',
    category: listed.some(({ shop }) => shop.category === category) ? category : '',
  }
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
  const { state, where, category } = filters
  const match = plainMatcher(filters.search)
  const isThere = (shop: Shop) => {
    if (where === 'reach') return atGroupLocation(shop, table, groupIds)
    if (where === 'campaignwide') return !shop.locationId
    return !where || where === `location ${shop.locationId}` || where === `address ${shop.place}`
  }
  return listed.filter(({ shop, text }) => {
    if (!isThere(shop) || (category && shop.category !== category)) return false
    if (state !== 'all' && (state === 'closed') !== Boolean(shop.closed)) return false
    return match(plainText(shop.name), text) > 0
  })
}
