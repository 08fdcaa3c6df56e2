import type { Journal } from '../../records/journal/journal.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { SettlementProfile } from '../../records/places/settlements.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { defaultBuyRates } from '../prices/price-tables.ts'
import { ladderTiers, type SettlementTier } from './settlement-ladders.ts'

export function isSettlementKind({ kind }: Pick<MarketLocation, 'kind'>): boolean {
  return kind === 'city' || kind === 'town'
}

/** The city or town that governs a place, with its tier. */
export interface GoverningSettlement {
  location: MarketLocation
  profile: SettlementProfile
  tier: SettlementTier
  /** The place lies in the city or town, and isn't it. */
  inherited: boolean
}

type SettlementSections = Pick<Journal, 'market' | 'settlements'>

/** None for a place outside of any city or town, and where the DM set no tier of the campaign's ladder. */
export function settlementProfileAt(
  { market, settlements }: SettlementSections,
  locationId: string | null | undefined,
): GoverningSettlement | undefined {
  if (!settlements || !locationId) return undefined
  const location = locationChain(readMarket(market), locationId).findLast(isSettlementKind)
  const profile = location && settlements.places[location.id]
  const tier = profile && ladderTiers(settlements).find((step) => step.id === profile.tier)
  return tier && { location, profile, tier, inherited: location.id !== locationId }
}

/** "Small town · about 2,000". */
export function settlementLabel({ profile, tier }: Pick<GoverningSettlement, 'profile' | 'tier'>): string {
  return [tier.name, profile.population].filter(Boolean).join(' · ')
}

export type NewShopDefaults = Pick<Shop, 'wealth' | 'buyRate' | 'merchantPurse' | 'merchantPurseRefill'>

/** What a new shop at a place starts with, and which settlement that comes from. */
export function settlementShopDefaults(
  journal: SettlementSections,
  locationId: string | null | undefined,
): (NewShopDefaults & { source: string }) | undefined {
  const governing = settlementProfileAt(journal, locationId)
  if (!governing) return undefined
  const { location, profile, tier } = governing
  const { wealth = tier.wealth, purse, refill } = profile
  return {
    wealth,
    buyRate: defaultBuyRates[wealth],
    ...(purse !== undefined && { merchantPurse: purse }),
    ...(purse !== undefined && refill !== undefined && { merchantPurseRefill: refill }),
    source: `${location.name} · ${tier.name}`,
  }
}
