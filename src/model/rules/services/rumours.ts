/*
 * Decides whether somebody can buy a rumour and quotes the purchase. `rumourUnavailableReason`
 * answers with a sentence or an empty string, and `quoteRumourPurchase` turns a sentence from it
 * into a refusal. `before` covers only the fields that `rumourAsOffered` picks, so a change in the
 * list of buyers leaves it the same.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import type { ServiceRumour } from '../../records/places/service-rumour.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { rumourAsOffered } from './service-offers.ts'
import { noLongerOffered, serviceUnavailableReason } from './unavailable.ts'

interface RumourQuote {
  provider: ServiceProvider
  rumour: ServiceRumour
  /** Tells what the customer agrees to. */
  before: string
}

const notForSale = "That rumour isn't for sale any more."

/** Why somebody can't buy a rumour; empty when they can. */
export function rumourUnavailableReason(
  table: CampaignTable,
  provider: ServiceProvider,
  rumourId: string,
  payerId: string | undefined,
): string {
  const unavailable = serviceUnavailableReason(table, provider, payerId)
  // Without a payer the reason is already filled, at the least with the request to choose a
  // character; the second test settles the type for the lines below.
  if (unavailable || payerId === undefined) return unavailable
  const rumour = findById(provider.rumours ?? [], rumourId)
  if (!rumour) return notForSale
  const { buyers = [], boughtBy = [], boughtByParty = false, once } = rumour
  // Tested before `once`, so that a buyer is pointed to the thread instead of reading that someone
  // in the party has it.
  if ([...buyers, ...boughtBy].includes(payerId)) {
    const npc = findById(readWorld(table.journal.world).npcs, provider.npcId)
    return `You bought this. It's in your thread with ${npc?.name ?? 'the innkeeper'}.`
  }
  // Only `once` set to `party` closes a rumour after its first sale; otherwise each character can
  // still buy it.
  const isTold = once === 'party' && (boughtByParty || buyers.length > 0)
  return isTold ? 'Someone in the party already bought this one.' : ''
}

/** Works out what a rumour costs somebody, or refuses it. A player's copy and the DM's campaign give the same. */
export function quoteRumourPurchase(
  table: CampaignTable,
  providerId: string,
  rumourId: string,
  payerId: string,
): RumourQuote {
  const provider = findById(readServices(table.journal.services).providers, providerId) ?? refuse(noLongerOffered)
  const reason = rumourUnavailableReason(table, provider, rumourId, payerId)
  must(!reason, reason)
  // The check above has already found this rumour, so the fallback only settles the type.
  const rumour = findById(provider.rumours ?? [], rumourId) ?? refuse(notForSale)
  const before = canonicalJson({ rumour: rumourAsOffered(rumour) })
  return { provider, rumour, before }
}
