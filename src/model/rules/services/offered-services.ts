/*
 * Gathers the services people offer for money into one flat list of person, shop and label, and
 * turns such labels into a line of text. Blacksmiths and other providers sit in separate journal
 * records, so each is checked against the world's people before the two are joined.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { serviceProviderLabel } from './service-labels.ts'
import { providerHasOffers } from './service-offers.ts'

interface OfferedService {
  npcId: string
  shopId: string
  /** "Blacksmith", "Workshop · Scribe". */
  label: string
}

/** Who does what for money, and where, as the lists of people and shops tell it. */
export function offeredServices({ journal }: Pick<CampaignTable, 'journal'>): OfferedService[] {
  const { npcs } = readWorld(journal.world)
  // A profile whose NPC is gone or has no blacksmithServices is passed over.
  const smiths = readBlacksmith(journal.blacksmith).profiles.filter(
    ({ npcId }) => findById(npcs, npcId)?.blacksmithServices,
  )
  // An NPC with several providers gets one entry for each that passes.
  const providers = readServices(journal.services).providers.filter(
    (provider) => findById(npcs, provider.npcId)?.services?.includes(provider.kind) && providerHasOffers(provider),
  )
  return [
    ...smiths.map(({ npcId, shopId }) => ({ npcId, shopId, label: 'Blacksmith' })),
    ...providers.map((provider) => ({
      npcId: provider.npcId,
      shopId: provider.shopId,
      label: serviceProviderLabel(provider),
    })),
  ]
}

/** "Blacksmith, Inn"; empty without any. */
export function serviceNames(services: readonly Pick<OfferedService, 'label'>[]): string {
  // The set keeps first appearances in order: Blacksmith, Inn, Inn becomes "Blacksmith, Inn".
  return [...new Set(services.map(({ label }) => label))].join(', ')
}
