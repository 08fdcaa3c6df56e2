import { isLinkProviderKind } from '../records/places/service-kinds.ts'
import type { ServiceLink, ServiceProvider } from '../records/places/service-provider.ts'
import type { ServiceRumour } from '../records/places/service-rumour.ts'
import { readServices, type ServicesState } from '../records/places/services-state.ts'
import { readWorld } from '../records/world/world-state.ts'
import { anyOf } from './any-of.ts'
import { shownShopIds } from './goods/shops.ts'
import { ownPurses } from './setting.ts'
import { viewPart, type Viewing } from './viewing.ts'
import { metNpcIds } from './world/people.ts'

const services = ({ table }: Viewing) => readServices(table.journal.services)

export const shownOrders = viewPart(
  (viewing) => [services(viewing).orders, ownPurses(viewing)],
  (orders, own) => orders.filter(({ purseId }) => own.has(purseId)),
)

/** What a rumour is about is told to whoever bought it, in the conversation with its teller. */
function teaser({ id, teaser: text, priceCopper, once, buyers = [] }: ServiceRumour, own: ReadonlySet<string>) {
  const boughtBy = anyOf(buyers.filter((buyer) => own.has(buyer)))
  const boughtByParty = once === 'party' && buyers.length > 0
  return { id, teaser: text, priceCopper, once, ...(boughtBy && { boughtBy }), ...(boughtByParty && { boughtByParty }) }
}

function knownRoles(link: ServiceLink, npcIds: ReadonlySet<string>): ServiceLink {
  const roles = link.roles?.map(({ npcId, ...role }) => ({ ...role, ...(npcId && npcIds.has(npcId) && { npcId }) }))
  return { ...link, ...(roles && { roles }) }
}

/**
 * The services within reach. Whom a character can write to by courier comes with the rules of services: until they are
 * part of this version, a player's copy names nobody.
 */
const shownProviders = viewPart(
  (viewing) => [
    services(viewing).providers,
    shownShopIds(viewing),
    metNpcIds(viewing),
    ownPurses(viewing),
    readWorld(viewing.table.journal.world).blackMarketActive,
  ],
  (providers, shopIds, npcIds, own, blackMarketActive) =>
    providers
      .filter(({ shopId, npcId, kind }) => {
        return shopIds.has(shopId) && npcIds.has(npcId) && (kind !== 'fence' || blackMarketActive)
      })
      .map(({ recipients: _, offers, rumours, link, ...provider }): ServiceProvider => ({
        ...provider,
        offers: offers.filter((offer) => offer.approved),
        ...(rumours && { rumours: rumours.map((rumour) => teaser(rumour, own)) }),
        ...(link && { link: knownRoles(link, npcIds) }),
      }))
      .filter(({ offers, kind }) => offers.length > 0 || isLinkProviderKind(kind)),
)

export const shownServices = viewPart(
  (viewing) => [viewing.table.journal.services, shownProviders(viewing), shownOrders(viewing)],
  (stored, providers, orders): ServicesState | undefined => stored && { providers, orders },
)
