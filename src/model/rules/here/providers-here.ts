/*
 * Lists the service providers around the group, each as a row that leads to the npc behind it. A
 * provider needs a shop, an npc and something to offer; servesParty then decides whether players
 * get the row or just the DM. The remaining helpers word the row, with a closed shop or a pause
 * taking the place of the usual offer text.
 */
import { findById } from '../../base/index-of-id.ts'
import { countOf } from '../../base/text.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import type { ServiceProviderKind } from '../../records/places/service-kinds.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { npcPresentForGroups } from '../npcs/npc-presence.ts'
import { isPresentAt, npcPresentAt } from '../services/presence.ts'
import { serviceProviderLabel } from '../services/service-labels.ts'
import { approvedOffers, providerHasOffers } from '../services/service-offers.ts'
import type { HereRow, Surroundings } from './place-service-row.ts'
import { isAround, isShopUsable } from './shops-here.ts'

/**
 * Kinds that are missing here get the word "Services".
 */
const actions: Readonly<Partial<Record<ServiceProviderKind, string>>> = {
  inn: 'Book',
  fence: 'Sell',
  bank: 'Borrow',
  hire: 'Hire',
}

/** Who does things for money here. */
export function providersHere(around: Surroundings): HereRow[] {
  const { table, viewer } = around
  const { providers, orders } = readServices(table.journal.services)
  const { npcs } = readWorld(table.journal.world)
  return providers.flatMap((provider): HereRow[] => {
    const shop = findById(table.shops, provider.shopId)
    const npc = findById(npcs, provider.npcId)
    if (!shop || !npc || !isAround(around, shop.locationId) || !providerHasOffers(provider)) return []
    const isServing = servesParty(around, provider, shop, npc)
    if (!isServing && viewer.role !== 'dm') return []
    // Counts orders of the viewer's own purses, so one player's finished order doesn't turn the
    // button into "Collect" for another.
    const isReady = orders.some(
      ({ providerId, purseId, status }) =>
        providerId === provider.id && status === 'ready' && viewer.purseIds.includes(purseId),
    )
    // An empty status means open for orders. For a paused provider in an open shop, a ready order
    // keeps the button enabled although the detail still tells of the pause; a closed shop
    // disables it in both cases.
    const status = statusText(provider, shop)
    const kind = serviceProviderLabel(provider)
    return [
      {
        reference: { kind: 'npc', id: npc.id },
        key: `service:${provider.id}`,
        label: `${kind} · ${shop.name}`,
        group: 'services',
        kind,
        detail: status || `${npc.name} · ${isReady ? 'your order is ready to collect' : offerText(provider, shop)}`,
        action: isReady ? 'Collect' : (actions[provider.kind] ?? 'Services'),
        dmOnly: !isServing,
        // What was made can be fetched from somebody who takes no new orders.
        ...(status && (shop.closed || !isReady) && { disabled: status }),
      },
    ]
  })
}

/** Whether the group finds somebody there who does this for it. */
function servesParty(around: Surroundings, { kind }: ServiceProvider, shop: Shop, npc: Npc): boolean {
  const { table, viewer, groupId } = around
  // The DM needs no purse on the spot, but the other conditions still hold, so the DM's row is
  // marked when the group would find nobody. An npc without a list of services fails the
  // comparison with true.
  return (
    isShopUsable(around, shop) &&
    (viewer.role === 'dm' || viewer.purseIds.some((purseId) => isPresentAt(table, shop.locationId, purseId))) &&
    npc.services?.includes(kind) === true &&
    (kind !== 'fence' || readWorld(table.journal.world).blackMarketActive) &&
    npcPresentForGroups(npc, table, [groupId]) &&
    npcPresentAt(table, npc.id, shop.locationId)
  )
}

function statusText({ paused }: ServiceProvider, { closed }: Shop): string {
  // Closing outranks a pause and borrows its reason: "Closed: repairs" instead of "Not taking new
  // orders: repairs".
  if (closed) return paused ? `Closed: ${paused.reason}` : 'Closed'
  return paused ? `Not taking new orders: ${paused.reason}` : ''
}

function offerText(provider: ServiceProvider, { buyRate }: Shop): string {
  // Rounding hides floating-point remainders: 0.55 * 100 is slightly above 55 and shows as 55%.
  if (provider.kind === 'fence') return `buys at ${Math.round(buyRate * 100)}%`
  if (provider.kind === 'bank') return 'loans by request'
  // Joining an empty list of roles gives an empty string, so || is needed where ?? would leave the
  // text blank.
  if (provider.kind === 'hire') return provider.link?.roles?.map(({ name }) => name).join(', ') || 'no one for hire'
  return countOf(approvedOffers(provider).length, 'offer')
}
