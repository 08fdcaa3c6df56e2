/*
 * Builds new providers and applies a price list to existing ones by the same steps, so both follow
 * one set of rules. A kind that has link terms gets its link rebuilt and returns early; any other
 * kind has its unset offers priced and is then completed by key. The provider passed in isn't
 * changed: the result is a new object.
 */
import { isLinkProviderKind, type ServiceProviderKind } from '../../../records/places/service-kinds.ts'
import type { HireRole, ServiceLink, ServiceProvider } from '../../../records/places/service-provider.ts'
import type { Shop } from '../../../records/shops/shop.ts'
import { presetOffers, type ServicePreset } from './preset-offers.ts'

/** How a shop trades once a fence runs it. */
export const fenceShopPreset = { blackMarket: true, blackMarketPremium: 1.5, buyRate: 0.3 } as const

const hirelings: readonly HireRole[] = [
  { key: 'guard', name: 'Guard', wageCopper: 200, periodDays: 1 },
  { key: 'porter', name: 'Porter', wageCopper: 20, periodDays: 1 },
]

/** What a price list gives a provider that leads to another screen; nothing for one with offers. */
function presetLinkTerms(kind: ServiceProviderKind, preset: ServicePreset): ServiceLink | undefined {
  const isBlank = preset === 'blank'
  if (kind === 'bank') {
    const terms = isBlank ? { rateBps: 0, maxCopper: 0 } : { rateBps: 500, maxCopper: 50_000 }
    return { loan: { ...terms, periodDays: 30, compound: false } }
  }
  if (kind === 'hire') return { roles: isBlank ? [] : [...hirelings] }
  // An empty object still marks a linking kind, because the caller tests for truthiness; undefined
  // sends it on to the offers.
  return isLinkProviderKind(kind) ? {} : undefined
}

/** Fills in what is missing, and prices that were never set; what somebody edited stays. */
export function applyServicePreset(provider: ServiceProvider, preset: ServicePreset): ServiceProvider {
  const { kind, specialty, offers, link } = provider
  const terms = presetLinkTerms(kind, preset)
  if (terms) {
    // A loan that is already set wins even at a rate of 0, since ?? replaces a missing loan and
    // not a zero one.
    const loan = link?.loan ?? terms.loan
    const roles = link?.roles ?? []
    return {
      ...provider,
      preset,
      link: { ...(loan && { loan }), ...(terms.roles && { roles: withMissing(roles, terms.roles) }) },
    }
  }
  const listed = presetOffers(kind, preset, specialty)
  const priced = offers.map((offer) => {
    const { priceCopper = 0 } = listed.find(({ key }) => key === offer.key) ?? {}
    // Zero counts as unset: Remove Curse at 0 from SRD 5.1 becomes 30000 under SRD 5.2.1, while
    // its approved flag stays as it was.
    return offer.priceCopper === 0 && priceCopper > 0 ? { ...offer, priceCopper } : offer
  })
  return { ...provider, preset, offers: withMissing(priced, listed) }
}

/**
 * Own entries come first and win on a shared key. Listed ones follow in list order, so an entry
 * that was deleted comes back at the end.
 */
function withMissing<Entry extends { key: string }>(own: readonly Entry[], listed: readonly Entry[]): Entry[] {
  const keys = new Set(own.map(({ key }) => key))
  return [...own, ...listed.filter(({ key }) => !keys.has(key))]
}

interface NewProvider extends Pick<ServiceProvider, 'id' | 'kind' | 'npcId'> {
  shop: Pick<Shop, 'id' | 'name'>
  preset?: ServicePreset
  specialty?: string | undefined
}

export function newServiceProvider(fields: NewProvider): ServiceProvider {
  const { id, kind, npcId, shop, preset = 'srd-5.2.1', specialty } = fields
  const blank = { id, kind, preset, npcId, shopId: shop.id, name: shop.name, description: '', offers: [] }
  return applyServicePreset({ ...blank, ...(specialty && { specialty }) }, preset)
}
