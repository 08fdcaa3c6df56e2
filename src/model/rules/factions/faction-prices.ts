import { ownField } from '../../base/own-field.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Faction } from '../../records/factions/faction.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { FactionPriceEntry } from '../prices/price-rates.ts'
import { type ShopPlace, shopPlace } from '../prices/shop-place.ts'
import { partyFactionTier } from './party-standing.ts'

/** Whoever controls a region controls every shop in it. */
export function factionControlsShop({ controls }: Pick<Faction, 'controls'>, { id, places }: ShopPlace): boolean {
  return controls.shopIds.includes(id) || controls.locationIds.some((locationId) => places.has(locationId))
}

/** The shops whose prices a faction's view of the party moves. */
export function factionShops({ shops, journal }: CampaignTable, faction: Pick<Faction, 'controls'>): Shop[] {
  const { locationIds, shopIds } = faction.controls
  if (locationIds.length === 0) return shops.filter(({ id }) => shopIds.includes(id))
  const market = readMarket(journal.market)
  return shops.filter((shop) => factionControlsShop(faction, shopPlace(market, shop)))
}

/** By how many percent a shop charges the party more at a tier. A shop may have prices of its own. */
export function factionPricePercent(
  { priceByTier, shopPriceByTier }: Pick<Faction, 'priceByTier' | 'shopPriceByTier'>,
  shopId: string,
  tierId: string,
): number {
  return ownField(ownField(shopPriceByTier, shopId), tierId) ?? ownField(priceByTier, tierId) ?? 0
}

/** Each faction's tier, once it controls a shop that somebody looks at. */
const tiers = remembered((table: CampaignTable) =>
  remembered((faction: Faction) => partyFactionTier(table, faction).tier),
)

/** What factions do to a shop's prices, hidden ones included. */
export function factionPriceAdjustments(table: CampaignTable, shop: ShopPlace): FactionPriceEntry[] {
  const { factions = [], factionAdjustments = [] } = table.journal
  const entries = factions.flatMap((faction): FactionPriceEntry[] => {
    if (faction.deleted || !factionControlsShop(faction, shop)) return []
    const { id, name, hidden } = faction
    const tier = tiers(table)(faction)
    const percent = factionPricePercent(faction, shop.id, tier.id)
    return percent === 0 ? [] : [{ id, name, tier: tier.name, percent, ...(hidden && { hidden }) }]
  })
  const told = factions.every(({ party }) => party) && factionAdjustments.find(({ shopId }) => shopId === shop.id)
  return told ? [...entries, localStanding(told.rate)] : entries
}

/** In a player's copy: one entry for all that factions do, which the player may not know one by one. */
function localStanding(total: number): FactionPriceEntry {
  return { id: '~local-standing', name: 'Local standing', tier: '', percent: 0, hidden: true, total }
}

export function hiddenFactionIds(factions: readonly Faction[] = []): string[] {
  return factions.filter((faction) => faction.hidden).map(({ id }) => id)
}
