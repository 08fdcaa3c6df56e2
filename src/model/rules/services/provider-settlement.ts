import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { settlementSizes } from '../../records/places/service-kinds.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'

type SettlementSize = (typeof settlementSizes)[number]

type Provider = Pick<ServiceProvider, 'shopId' | 'settlement' | 'name'>

/** How big the place is that a provider works in, and what it is called. */
export function providerSettlement(table: CampaignTable, provider: Provider): { kind: SettlementSize; name: string } {
  const shop = findById(table.shops, provider.shopId)
  const chain = locationChain(readMarket(table.journal.market), shop?.locationId)
  const settlement = chain.findLast(({ kind }) => kind === 'city' || kind === 'town')
  return {
    kind:
      provider.settlement ?? (settlement?.kind === 'city' || settlement?.kind === 'town' ? settlement.kind : 'village'),
    name: settlement?.name ?? chain.at(-1)?.name ?? shop?.name ?? provider.name,
  }
}

/** The smallest place where somebody casts spells of a level. */
export function settlementForSpellLevel(level = 0): SettlementSize {
  return level <= 2 ? 'village' : level <= 5 ? 'town' : 'city'
}

/** Why an offer can't be had at a provider's place; empty when it can. */
export function offerSettlementReason(
  table: CampaignTable,
  provider: Provider,
  { spellLevel }: Pick<ServiceOffer, 'spellLevel'>,
): string {
  const need = settlementForSpellLevel(spellLevel)
  const { kind, name } = providerSettlement(table, provider)
  if (settlementSizes.indexOf(kind) >= settlementSizes.indexOf(need)) return ''
  return `Only in a ${need === 'city' ? 'city' : 'town or city'}. ${name} is a ${kind}.`
}
