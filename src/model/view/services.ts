import type { CampaignTable } from '../records/campaign-table.ts'
import { parseFinance } from '../records/finance/finance-state.ts'
import { isOpenOrder } from '../records/places/service-order.ts'
import type { ServiceLink, ServiceProvider } from '../records/places/service-provider.ts'
import type { ServiceRumour } from '../records/places/service-rumour.ts'
import { readServices, type ServicesState } from '../records/places/services-state.ts'
import { readWorld } from '../records/world/world-state.ts'
import { hasPendingDowntime } from '../rules/finance/pending-downtime.ts'
import { coachTrip } from '../rules/services/coach-trips.ts'
import { courierRecipients } from '../rules/services/letters.ts'
import { approvedOffers, routeAsOffered, rumourAsOffered } from '../rules/services/service-offers.ts'
import { paidStays } from '../rules/services/stays.ts'
import { anyOf } from './any-of.ts'
import { shownShopIds } from './goods/shops.ts'
import { metProviders } from './goods/workplaces.ts'
import { isOwnOrder } from './own-orders.ts'
import { ownPurses, setting } from './setting.ts'
import { viewPart, type Viewing } from './viewing.ts'
import { metNpcIds } from './world/people.ts'

const services = ({ table }: Viewing) => readServices(table.journal.services)

/** What the viewer's characters pay for, and the lessons that they take. */
export const shownOrders = viewPart(
  (viewing) => [services(viewing).orders, ownPurses(viewing), isOwnOrder(viewing)],
  (orders, own, isOwn) => orders.filter((order) => isOwn(order) || own.has(order.terms.lessons?.pupilId ?? '')),
)

/**
 * What a rumour is about is told to whoever bought it, in the conversation with its teller. A player's device looks at
 * its copy like this once more: what was worked out for it stays.
 */
function teaser(rumour: ServiceRumour, own: ReadonlySet<string>): ServiceRumour {
  const { once, boughtBy: known = [], buyers = known } = rumour
  const boughtBy = anyOf(buyers.filter((buyer) => own.has(buyer)))
  const boughtByParty = once === 'party' && (rumour.boughtByParty || buyers.length > 0)
  return { ...rumourAsOffered(rumour), ...(boughtBy && { boughtBy }), ...(boughtByParty && { boughtByParty }) }
}

function knownRoles(link: ServiceLink, npcIds: ReadonlySet<string>): ServiceLink {
  const roles = link.roles?.map(({ npcId, ...role }) => ({ ...role, ...(npcId && npcIds.has(npcId) && { npcId }) }))
  return { ...link, ...(roles && { roles }) }
}

/** The providers within reach. */
const providers = viewPart(
  (viewing) => [metProviders(viewing), shownShopIds(viewing)],
  (met, shopIds) => met.filter(({ shopId }) => shopIds.has(shopId)),
)

/** Of what a couple of services are worked out from, only what the services within reach need. */
const workings = viewPart(
  (viewing) => {
    const { maps, journeys, conversations } = readWorld(viewing.table.journal.world)
    const hasCoach = providers(viewing).some(({ routes }) => routes?.length)
    const hasCourier = providers(viewing).some(({ kind }) => kind === 'courier')
    return [
      setting(viewing),
      viewing.table.shops,
      hasCoach ? maps : [],
      hasCoach ? journeys : undefined,
      hasCourier ? conversations : [],
    ]
  },
  (table, shops, maps, journeys, conversations): CampaignTable => {
    const world = { ...readWorld(table.journal.world), maps, conversations, ...(journeys && { journeys }) }
    return { ...table, shops, journal: { ...table.journal, world } }
  },
)

/** Who takes lessons that somebody else pays for. */
const othersLessons = viewPart(
  (viewing) => [services(viewing).orders, ownPurses(viewing)],
  (orders, own) =>
    orders.flatMap((order) => {
      const { providerId, offerKey, terms, purseId } = order
      if (!terms.lessons || own.has(purseId) || !isOpenOrder(order)) return []
      return [{ providerId, offerKey, purseId: terms.lessons.pupilId }]
    }),
)

/** Who has a place for tonight, by its provider. */
const stays = viewPart(
  (viewing) => [providers(viewing), services(viewing).orders, parseFinance(viewing.table.journal.finance).day],
  (all, orders, day) =>
    new Map(
      all.flatMap(({ id, staying = [] }) => {
        const ids = [...new Set([...staying, ...paidStays(orders, day, id)])]
        return ids.length > 0 ? [[id, ids]] : []
      }),
    ),
)

/**
 * The services within reach. Players are told what is worked out from more than they know: whom their characters can
 * write to, and how far a coach goes.
 */
const shownProviders = viewPart(
  (viewing) => [
    providers(viewing),
    workings(viewing),
    othersLessons(viewing),
    stays(viewing),
    metNpcIds(viewing),
    ownPurses(viewing),
  ],
  (all, table, lessons, stayingAt, npcIds, own) =>
    all.map((provider): ServiceProvider => {
      const { recipients: _r, trips: _t, pupils: known = [], rumours, link, routes, ...rest } = provider
      const staying = stayingAt.get(provider.id)
      const payers = [...own]
      const pupils = [...known, ...lessons.filter(({ providerId }) => providerId === provider.id)]
      return {
        ...rest,
        offers: approvedOffers(provider),
        ...(rumours && { rumours: rumours.map((rumour) => teaser(rumour, own)) }),
        ...(link && { link: knownRoles(link, npcIds) }),
        ...(provider.kind === 'courier' && {
          recipients: payers.flatMap((purseId) => courierRecipients(table, provider, purseId)).slice(0, 500),
        }),
        ...(routes && {
          routes: routes.map(routeAsOffered),
          trips: routes.flatMap(({ key }) =>
            payers.flatMap((purseId) => coachTrip(table, provider, key, purseId) ?? []),
          ),
        }),
        ...(pupils.length > 0 && { pupils: pupils.map(({ offerKey, purseId }) => ({ offerKey, purseId })) }),
        ...(staying && { staying }),
      }
    }),
)

export const shownServices = viewPart(
  (viewing) => [
    shownProviders(viewing),
    shownOrders(viewing),
    hasPendingDowntime(viewing.table) || services(viewing).resting,
  ],
  (shown, orders, resting): ServicesState => ({ providers: shown, orders, ...(resting && { resting }) }),
)
