/*
 * Makes random commands for services: setting up providers, ordering from them, buying rumours,
 * and reviewing, steering, cancelling and claiming orders. The makers read the table they are
 * given and usually send along, as before, the record or quote they found there. To order,
 * someOrder picks a provider, an approved offer and a purse, lets someRequest fill in the choices,
 * and quotes exactly that request. Where a pick finds nothing, a command is still made, with ids
 * missing or made up.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceOrderRequest } from '../../records/places/service-order-request.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { readServices } from '../../records/places/services-state.ts'
import { isMountAnimal } from '../../rules/travel/quote-journey.ts'
import { componentCandidates, identifiableItems } from '../../rules/services/carried-items.ts'
import { courierRecipients } from '../../rules/services/letters.ts'
import { partyMembersAtShop } from '../../rules/services/presence.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { quoteRumourPurchase } from '../../rules/services/rumours.ts'
import { approvedOffers, maxServiceUnits, serviceBeneficiaryBounds } from '../../rules/services/service-offers.ts'
import { coachOffer, offersByKind, orderRequest, serviceProvider } from '../services.ts'
import type { Chance } from './chance.ts'
import { type CommandMaker, byPlayersAlone } from './command-maker.ts'
import { openForBusiness, someBusiness } from './open-for-business.ts'
import { ownPlaces } from './place-commands.ts'

/** What somebody may ask for on a provider's screen, with whatever it lets them choose. */
export function someRequest(
  table: CampaignTable,
  provider: ServiceProvider,
  offer: ServiceOffer,
  payerId: string,
  chance: Chance,
): ServiceOrderRequest {
  const { min, max } = serviceBeneficiaryBounds(provider.kind, offer)
  const here = partyMembersAtShop(table, provider).filter((member) => member.here)
  // Picks among the entries that nothing blocks, and gives undefined when none is left. A missing
  // item or lot then drops out of the request, while a courier's letter goes to 'nobody' instead.
  const free = <T extends { blocked: string }>(list: readonly T[]) =>
    chance.pick(list.filter(({ blocked }) => !blocked))
  const item = offer.target && free(identifiableItems(table, payerId))
  const recipient = free(courierRecipients(table, provider, payerId))
  const animals = table.holdings.filter((holding) => holding.purseId === payerId && isMountAnimal(holding))
  // The stable's coach offer has another kind of time, so animals are put up only with the offer
  // that is paid per night.
  const isStall = provider.kind === 'stable' && offer.time.kind === 'per-night'
  // An item or a delivery is ordered once. Otherwise the draw stops at five or at the offer's own
  // limit, whichever is less: with a limit of 3 it gives 1 to 3, with 20 it gives 1 to 5.
  const units = item || offer.time.kind === 'delivery' ? 1 : 1 + chance.below(Math.min(5, maxServiceUnits(offer)))
  const tier = chance.pick(offer.tiers ?? [])
  return orderRequest({
    units,
    beneficiaryPurseIds:
      max > 0
        ? chance
            .some(here, max)
            .map(({ purseId }) => purseId)
            .slice(0, Math.max(min, max))
        : [],
    contributions: (offer.components ?? []).flatMap((component) => {
      const lot = free(componentCandidates(table, payerId, component))?.holding
      // With a quantity of 2 and 3 units, a component counted per unit needs 6, any other 2. A lot
      // of 4 would then give 4 of the 6, since the contribution never exceeds what the lot holds.
      const need = component.quantity * (component.perUnit ? units : 1)
      // Nothing is brought where the provider supplies the component, and where either side may,
      // it is left to the provider on half the draws.
      if (!lot || component.supply === 'provider' || (component.supply === 'either' && chance.below(2))) return []
      return [{ componentKey: component.key, holdingId: lot.id, quantity: Math.min(need, lot.quantity) }]
    }),
    ...(tier && { inn: { tierKey: tier.key, meals: chance.below(4) } }),
    ...(item && { itemHoldingId: item.holding.id }),
    ...(isStall &&
      animals.length > 0 && {
        stabling: { animalHoldingIds: chance.some(animals, 2).map(({ id }) => id), feed: chance.below(2) === 0 },
      }),
    ...(offer.time.kind === 'coach' && { routeKey: chance.pick(provider.routes ?? [])?.key }),
    ...(provider.kind === 'courier' && {
      letter: { recipientNpcId: recipient?.npcId ?? 'nobody', text: 'Come home.' },
    }),
  })
}

const services = ({ journal }: CampaignTable) => readServices(journal.services)
/**
 * Prefers orders in the given states but falls back to any order, so commands also reach orders in
 * states that don't suit them. Without orders it gives undefined.
 */
const orderOf = (table: CampaignTable, chance: Chance, ...statuses: string[]) => {
  const { orders } = services(table)
  return chance.pick(orders.filter(({ status }) => statuses.includes(status))) ?? chance.pick(orders)
}

export const someOrder: CommandMaker<'service-order'> = (table, chance) => {
  // Few are at a workshop long enough to fetch what they ordered.
  const { providers } = services(table)
  const workshop = providers.find(({ kind }) => kind === 'workshop')
  // Half the draws go straight to the workshop, and the others may pick it too. If there is no
  // workshop or no approved offer, the command below has nothing but its kind.
  const provider = chance.below(2) ? workshop : chance.pick(providers)
  const offer = provider && chance.pick(approvedOffers(provider))
  const purseId = chance.pick(table.purses)?.id ?? ''
  if (!provider || !offer) return { kind: 'service-order' }
  const request = someRequest(table, provider, offer, purseId, chance)
  // The quote has to be for the same request object that is sent: calling someRequest again would
  // draw other choices, and before would belong to a different order.
  const { before } = quoteServiceOrder(table, provider.id, offer.key, purseId, request)
  return { kind: 'service-order', providerId: provider.id, offerKey: offer.key, purseId, request, before }
}

const someClaim: CommandMaker<'service-claim'> = (table, chance) => {
  const order = orderOf(table, chance, 'ready')
  return { kind: 'service-claim', orderId: order?.id, before: order }
}

/** What the world's people do for money, and what comes of it. */
export const randomServiceCommands = [
  ...Array.from({ length: 4 }, () => openForBusiness),
  (table, chance) => {
    const kind = chance.pick(['temple', 'workshop', 'inn', 'trainer', 'stable', 'courier', 'sage'] as const) ?? 'inn'
    // One fixed id per kind means that later commands change or replace the same provider instead
    // of adding more, and that the rumour maker below can count on the name 'any-inn'. On the
    // first command for a kind, before is null.
    const providerId = `any-${kind}`
    const before = services(table).providers.find(({ id }) => id === providerId) ?? null
    // No more than one place is asked for, as all routes made from these places share the key
    // 'road'.
    const places = chance.some(ownPlaces(table), 1)
    const points = [
      { x: 0.1, y: 0.1 },
      { x: 0.5, y: 0.6 },
    ]
    // Later spreads win: for a stable, the two offers further down replace the single one with a
    // drawn price and review.
    const provider = serviceProvider(kind, {
      id: providerId,
      ...someBusiness(table),
      offers: [{ ...offersByKind[kind], priceCopper: chance.below(90), review: chance.pick(['auto', 'dm']) ?? 'auto' }],
      ...(kind === 'inn' && {
        rumours: [{ id: 'r', teaser: 'Psst.', text: 'A ship.', priceCopper: 5, once: 'character', buyers: [] }],
      }),
      ...(kind === 'courier' && {
        destinations: places.map(({ id }) => ({ locationId: id, deciMiles: 125, days: 4 })),
      }),
      ...(kind === 'stable' && {
        offers: [offersByKind.stable, coachOffer],
        routes: places.map(({ id }) => ({
          key: 'road',
          toLocationId: id,
          paceMilesPerDay: 30,
          mapId: 'land',
          points,
          legs: [{ environment: 'Roads' }],
        })),
      }),
    })
    // A draw of 0 out of nine sends null in place of the provider.
    return { kind: 'service-provider', providerId, before, provider: chance.below(9) ? provider : null }
  },
  someOrder,
  // Few of them have the coins, where the DM is asked as well.
  ...Array.from({ length: 2 }, () => byPlayersAlone((table, chance) => someOrder(table, chance))),
  (table, chance) => {
    const purseId = chance.pick(table.purses)?.id ?? ''
    // The inn made above has its rumour under 'r'. The quote is asked for even when no such inn
    // exists yet.
    const { before } = quoteRumourPurchase(table, 'any-inn', 'r', purseId)
    return { kind: 'service-rumour', providerId: 'any-inn', rumourId: 'r', purseId, before }
  },
  (table, chance) => {
    // A third of the draws cancel the order instead of deciding on it.
    const order = orderOf(table, chance, 'requested')
    if (chance.below(3) === 0) return { kind: 'service-cancel', orderId: order?.id, before: order }
    const decision = chance.below(4) ? 'approve' : 'deny'
    // Only an approved order whose terms name an item gets something revealed; in other cases this
    // is falsy and the field is left out.
    const reveal = decision === 'approve' && order?.terms.item && { text: 'It glows.', appendToNotes: true }
    return {
      kind: 'service-review',
      orderId: order?.id,
      before: order,
      decision,
      reason: 'So be it',
      ...(reveal && { reveal }),
    }
  },
  (table, chance) => {
    const order = orderOf(table, chance, 'active', 'paused')
    // Resume stands here twice, so it comes up on two draws of six and each other action on one.
    const action = chance.pick(['pause', 'resume', 'resume', 'cancel', 'deliver', 'return'] as const)
    return { kind: 'service-control', orderId: order?.id, before: order, action, reason: 'As it goes' }
  },
  // Few orders are ready while whoever waits for them is there.
  ...Array.from({ length: 3 }, () => someClaim),
] as const satisfies readonly CommandMaker[]
