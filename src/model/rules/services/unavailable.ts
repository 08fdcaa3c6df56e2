import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { hasPendingDowntime } from '../finance/pending-downtime.ts'
import { fromAnywhere } from '../party/group-members.ts'
import { partyFundIds } from '../party/party-funds.ts'
import { shopVisitable } from '../party/reach.ts'
import { postLeaves } from './letters.ts'
import { isPresentAt, npcPresentAt } from './presence.ts'
import { serviceKindLabels } from './service-labels.ts'

export const noLongerOffered = 'This service is no longer offered.'

/** Why nobody takes an order while prepared days wait for the DM; empty at any other time. */
export function restingReason(table: CampaignTable): string {
  const isResting = hasPendingDowntime(table) || readServices(table.journal.services).resting
  return isResting ? 'Services pause while the DM reviews downtime.' : ''
}

/** Why a provider takes no order from somebody now; empty when it does. */
export function serviceUnavailableReason(
  table: CampaignTable,
  provider: ServiceProvider,
  payerId: string | undefined,
): string {
  const resting = restingReason(table)
  if (resting) return resting
  if (!payerId) return 'Choose a character first.'
  const { npcs, blackMarketActive } = readWorld(table.journal.world)
  const npc = findById(npcs, provider.npcId)
  if (!npc) return noLongerOffered
  // A player answers what is written to them, and takes no orders.
  if (npc.controllerPurseId !== null) return `${npc.name} offers no services while a player speaks for them.`
  if (!npc.services?.includes(provider.kind))
    return `${npc.name} doesn't offer ${serviceKindLabels[provider.kind].toLowerCase()} services right now.`
  if (provider.kind === 'fence' && !blackMarketActive) return `${npc.name} isn't dealing right now.`
  const shop = findById(table.shops, provider.shopId)
  if (!shop || shop.closed || !shopVisitable(shop, table, fromAnywhere(table, payerId)))
    return `${shop?.name ?? provider.name} is closed.`
  if (!npcPresentAt(table, npc.id, shop.locationId)) return `${npc.name} isn't at ${shop.name}.`
  if (!isPresentAt(table, shop.locationId, payerId))
    return `${findById(table.purses, payerId)?.name ?? 'The paying character'} isn't at ${shop.name}.`
  if (provider.paused) return `Not taking new orders: “${provider.paused.reason}”`
  if (provider.kind === 'courier' && !postLeaves(table, provider)) return 'No post leaves here yet.'
  return hireUnavailableReason(table, provider, payerId)
}

/** Why nobody can be hired here, where anybody could be; empty otherwise. */
export function hireUnavailableReason(
  table: CampaignTable,
  { kind, npcId, link }: Pick<ServiceProvider, 'kind' | 'npcId' | 'link'>,
  payerId: string,
): string {
  if (kind !== 'hire') return ''
  if (!link?.roles?.length) {
    const npc = findById(readWorld(table.journal.world).npcs, npcId)
    return `${npc?.name ?? 'This agent'} has no one for hire right now.`
  }
  return staffableProperties(table, payerId).length > 0 ? '' : 'The party owns no property to staff.'
}

/** The properties that somebody can hire people for: the own ones and the party's, once they are run as estates. */
export function staffableProperties(table: CampaignTable, purseId: string): Holding[] {
  const owners = new Set([purseId, ...partyFundIds(table)])
  const sites = new Set(readPropertyOperations(table.journal.propertyOperations).sites.map((site) => site.propertyId))
  return table.holdings.filter(
    (holding) => holding.kind === 'property' && owners.has(holding.purseId) && sites.has(holding.id),
  )
}
