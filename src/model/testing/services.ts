/*
 * Builds service offers, providers, order requests, people and a whole town for tests, each from
 * defaults that the caller can override. Offers go into providers, and `serviceTown` puts
 * providers, people and their purses into one campaign table. The parts fit together by fixed ids:
 * `shop` for the shop, `mira` for its keeper and `docks` for where they are.
 */
import type { CampaignTable } from '../records/campaign-table.ts'
import { emptyFinance, type FinanceState } from '../records/finance/finance-state.ts'
import type { Journal } from '../records/journal/journal.ts'
import type { Npc } from '../records/npcs/npc.ts'
import type { MarketLocation } from '../records/places/market-location.ts'
import { serviceProviderKinds } from '../records/places/service-kinds.ts'
import type { ServiceOffer } from '../records/places/service-offer.ts'
import type { ServiceOrderRequest } from '../records/places/service-order-request.ts'
import type { ServiceProvider } from '../records/places/service-provider.ts'
import { emptyWorld, type WorldState } from '../records/world/world-state.ts'
import { campaign, purse, shop } from './campaign.ts'

/** Small valid services for tests: each takes only what the test is about. */

export function serviceOffer(fields: Partial<ServiceOffer> = {}): ServiceOffer {
  // The caller's fields come last and win. Nested ones such as `time` or `output` are replaced
  // whole, not merged, so a caller must give them complete.
  return {
    key: 'cure',
    name: 'Cure Wounds',
    description: '',
    approved: true,
    priceCopper: 1000,
    time: { kind: 'instant' },
    review: 'auto',
    output: { kind: 'record' },
    ...fields,
  }
}

/** What each kind offers in these tests. */
export const offersByKind = {
  temple: serviceOffer(),
  workshop: serviceOffer({
    key: 'scroll',
    name: 'Scroll',
    time: { kind: 'downtime-days', days: 3, perUnit: true },
    maxUnits: 10,
    output: { kind: 'holding', name: 'Spell scroll', unitCopper: 900, weight: 0, category: '', notes: 'Ink is fresh.' },
  }),
  inn: serviceOffer({
    key: 'rooms',
    name: 'Rooms',
    time: { kind: 'per-night', maxNights: 30 },
    tiers: [{ key: 'modest', name: 'Modest', nightCopper: 50, mealCopper: 10, offered: true }],
  }),
  trainer: serviceOffer({
    key: 'sword',
    name: 'Swordplay',
    time: { kind: 'training' },
    category: 'martial',
    maxDays: 4,
  }),
  stable: serviceOffer({
    key: 'stall',
    name: 'Stall',
    priceCopper: 5,
    feedCopper: 3,
    time: { kind: 'per-night', maxNights: 30 },
  }),
  courier: serviceOffer({ key: 'letter', name: 'Letter', priceCopper: 2, time: { kind: 'delivery' } }),
  sage: serviceOffer({ key: 'identify', name: 'Identify', review: 'dm', target: 'held-item' }),
}

/**
 * This stands outside `offersByKind`, so no provider gets it by default; a test passes it in
 * `offers`.
 */
export const coachOffer = serviceOffer({ key: 'coach', name: 'Coach', priceCopper: 3, time: { kind: 'coach' } })

/**
 * Taken from the keys above, so a kind added there is accepted by `serviceProvider` at once.
 */
type OrderedKind = keyof typeof offersByKind

/** A provider at the one shop of `serviceTown`, with the usual offer of its kind. */
export function serviceProvider(kind: OrderedKind, fields: Partial<ServiceProvider> = {}): ServiceProvider {
  // The kind doubles as the id: `inn` gives the id `inn` and the name "The inn". Two providers of
  // one kind in the same town therefore need an `id` of their own in `fields`.
  return {
    id: kind,
    kind,
    preset: 'blank',
    shopId: 'shop',
    npcId: 'mira',
    name: `The ${kind}`,
    description: '',
    offers: [offersByKind[kind]],
    ...fields,
  }
}

export function orderRequest(fields: Partial<ServiceOrderRequest> = {}): ServiceOrderRequest {
  return { beneficiaryPurseIds: [], units: 1, contributions: [], ...fields }
}

/**
 * The name is the id with a capital: `port` becomes "Port".
 */
const place = (id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation => ({
  id,
  kind,
  parentId,
  name: id[0]?.toUpperCase() + id.slice(1),
  description: '',
})

/**
 * A small tree: the coast holds the port and the mill, and the docks lie within the port. Each
 * `parentId` has to name a place in this list.
 */
export const townPlaces = [
  place('coast', 'region', null),
  place('port', 'city', 'coast'),
  place('docks', 'area', 'port'),
  place('mill', 'town', 'coast'),
]

/** One of the world's people, with the purse that belongs to each of them. */
export function person(id: string, fields: Partial<Npc> = {}) {
  const name = id[0]?.toUpperCase() + id.slice(1)
  const npc: Npc = {
    id,
    name,
    description: '',
    locationId: 'docks',
    visible: true,
    barterAllowed: true,
    controllerPurseId: null,
    ...fields,
  }
  // The purse takes its name from the finished `npc`, so a name given in `fields` reaches both.
  // The id comes from the argument alone: another `id` in `fields` would part the person from the
  // purse.
  return { npc, purse: purse({ id, name: npc.name, control: 'npc', nonParty: true, copper: 0 }) }
}

/**
 * The journal and some of its parts may be given piecemeal, and `serviceTown` fills in the rest.
 * The other stores go to the campaign as they are.
 */
interface Town extends Partial<Omit<CampaignTable, 'journal' | 'purses'>> {
  providers: readonly ServiceProvider[]
  purses?: CampaignTable['purses']
  people?: readonly ReturnType<typeof person>[]
  world?: Partial<WorldState>
  finance?: Partial<FinanceState>
  journal?: Partial<Journal>
}

/** Ana and Ben stand at the docks of a port, where Mira offers every kind of service at her shop. */
export function serviceTown({
  providers,
  purses,
  people = [],
  world,
  finance,
  journal,
  ...stores
}: Town): CampaignTable {
  // Mira is there even if the caller names nobody, since the default providers refer to her as
  // `mira`.
  const everybody = [person('mira', { services: [...serviceProviderKinds] }), ...people]
  // The order of the spreads decides who wins. Purses of the people are added even to purses the
  // caller gives. A `journal` replaces market, finance or services whole, but its `world` is
  // overwritten by the one below it; use the `world` field for that. Passing `npcs` there replaces
  // the people while their purses stay.
  return campaign({
    purses: [...(purses ?? [purse(), purse({ id: 'ben', name: 'Ben' })]), ...everybody.map((each) => each.purse)],
    shops: [shop({ locationId: 'docks' })],
    ...stores,
    journal: {
      market: { locations: townPlaces, currentLocationId: 'docks' },
      finance: { ...emptyFinance(), day: 12, minuteOfDay: 60, ...finance },
      services: { providers: [...providers], orders: [] },
      ...journal,
      world: { ...emptyWorld(), npcs: everybody.map(({ npc }) => npc), ...world },
    },
  })
}
