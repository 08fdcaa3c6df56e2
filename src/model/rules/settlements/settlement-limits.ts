import { ownField } from '../../base/own-field.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { SettlementLimits, Settlements, StoredSettlementLimits } from '../../records/places/settlements.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { rarities, type Rarity } from '../../records/shops/stock-line.ts'
import { settlementLadderPresets, type SettlementTier } from './settlement-ladders.ts'
import { type GoverningSettlement, settlementProfileAt } from './settlement-profile.ts'

type WithLimits = Pick<Settlements, 'limits'>

export function settlementLimits({ limits = {} }: WithLimits): SettlementLimits {
  const { sale = 'off', saleLimits = {}, rarityOff, maxRarity = {} } = limits
  return { sale, saleLimits, rarity: !rarityOff, maxRarity }
}

/** The limits as they are stored: nothing that the ladder has anyway, nor anything for tiers that it lacks. */
export function compactSettlementLimits(
  { sale, saleLimits, rarity, maxRarity }: SettlementLimits,
  ladder: Settlements['ladder'] = 'pf1',
): StoredSettlementLimits {
  const differing = <Field extends 'saleLimit' | 'maxRarity'>(
    values: Readonly<Record<string, SettlementTier[Field]>>,
    field: Field,
  ) => {
    const own = settlementLadderPresets[ladder].tiers.flatMap((tier) => {
      const value = ownField(values, tier.id)
      return value === undefined || value === tier[field] ? [] : [[tier.id, value] as const]
    })
    return own.length > 0 ? Object.fromEntries(own) : undefined
  }
  const limits = {
    sale: sale === 'off' ? undefined : sale,
    saleLimits: differing(saleLimits, 'saleLimit'),
    rarityOff: rarity ? undefined : (true as const),
    maxRarity: differing(maxRarity, 'maxRarity'),
  }
  return Object.fromEntries(Object.entries(limits).filter(([, value]) => value !== undefined))
}

export function tierSaleLimit({ limits }: WithLimits, { id, saleLimit }: SettlementTier): number {
  return ownField(limits?.saleLimits, id) ?? saleLimit
}

export function tierMaxRarity({ limits }: WithLimits, { id, maxRarity }: SettlementTier): Rarity {
  return ownField(limits?.maxRarity, id) ?? maxRarity
}

/** The most that shops of a city or town pay for one item, while that is limited at all. */
export function profileSaleLimit(
  settlements: WithLimits,
  { profile, tier }: Pick<GoverningSettlement, 'profile' | 'tier'>,
): number {
  return profile.saleLimit ?? tierSaleLimit(settlements, tier)
}

/** What the shops of a town pay at most for one item, and what happens above it. */
export interface SaleLimit {
  copper: number
  mode: 'refuse' | 'pay-limit'
  place: string
}

type SettlementSections = Pick<Journal, 'market' | 'settlements'>

export function settlementSaleLimit(
  journal: SettlementSections,
  { locationId }: Pick<Shop, 'locationId'>,
): SaleLimit | undefined {
  const { settlements } = journal
  const mode = settlements?.limits?.sale
  const governing = mode && settlementProfileAt(journal, locationId)
  return governing && { copper: profileSaleLimit(settlements, governing), mode, place: governing.location.name }
}

/** How rare the stock of a new shop may be at a place, and which settlement that comes from. */
export function settlementRarityCap(
  journal: SettlementSections,
  locationId: string | null | undefined,
): { rarity: Rarity; source: string } | undefined {
  const { settlements } = journal
  const governing = settlementProfileAt(journal, locationId)
  if (!settlements || !governing || settlements.limits?.rarityOff) return undefined
  const { location, profile, tier } = governing
  return { rarity: profile.maxRarity ?? tierMaxRarity(settlements, tier), source: `${location.name} · ${tier.name}` }
}

export function rarityWithinCap(rarity: Rarity, cap: Rarity | undefined): boolean {
  return cap === undefined || rarities.indexOf(rarity) <= rarities.indexOf(cap)
}

export function salePolicyLabel(sale: SettlementLimits['sale']): string {
  return { off: 'off', refuse: 'refuse pricier items', 'pay-limit': 'pay the limit' }[sale]
}
