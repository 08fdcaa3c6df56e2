/*
 * Collects into one object the facts a purchase rests on: the provider as offered, its NPC, the
 * campaign time and the payer's coins. An unknown NPC or payer comes out as undefined and isn't
 * refused here.
 */
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { providerAsOffered } from './service-offers.ts'

/** What every purchase at a provider is based on. */
export function orderBasis(table: CampaignTable, provider: ServiceProvider, payerId: string) {
  const npc = findById(readWorld(table.journal.world).npcs, provider.npcId)
  const { day, minuteOfDay = 0 } = parseFinance(table.journal.finance)
  // Only these three NPC fields are taken, so a change to another one leaves the basis as it was.
  return {
    provider: providerAsOffered(provider),
    npc: npc && { id: npc.id, name: npc.name, services: npc.services },
    day,
    minute: minuteOfDay,
    payer: findById(table.purses, payerId)?.coins,
  }
}
