/*
 * Builds one random campaign table for tests, drawing from the given chance. The fixtures above
 * the function are the same for every town, while the function draws who is where, what providers
 * offer and what purses hold, and passes it all to serviceTown. Whether the party is split is
 * drawn first, because both the character positions and the groups of the world depend on it.
 * Optional fields come from rarely and maybe, whose undefined results add nothing when spread into
 * an object.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { ServiceOffer } from '../../records/places/service-offer.ts'
import type { ServiceProvider } from '../../records/places/service-provider.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { holding, position, purse, shop } from '../campaign.ts'
import { coachOffer, offersByKind, person, serviceProvider, serviceTown, townPlaces } from '../services.ts'
import type { Chance } from './chance.ts'

const places = townPlaces.map(({ id }) => id)
const downtime = {
  id: 'd',
  name: 'Study',
  startedMinute: 0,
  finishMinute: 9e6,
  returnInParty: true,
  returnLocationId: null,
}

/**
 * A tile is 6 * 5280 = 31,680 feet or 6 miles wide, so 30 tiles span 180 miles. The anchor has the
 * mill at 0.5, 0.6, where the stable's way below ends too: keep the two alike. Whether the map is
 * visible is drawn again for each town.
 */
const land: MapRecord = {
  id: 'land',
  name: 'Land',
  image: '/art/land.webp',
  locationId: null,
  visible: true,
  anchors: [{ x: 0.5, y: 0.6, locationId: 'mill' }],
  markers: [],
  grid: mapGridSchema.parse({ columns: 30, rows: 30, feetPerTile: 6 * 5280 }),
}

/** A town with every kind of service, where not everybody is around, not every place is known and some are hidden. */
export function randomTown(chance: Chance): CampaignTable {
  // Keeps the value only on a draw of 0 out of six. The argument is worked out before this draw,
  // so chance calls inside it happen even when the value is dropped.
  const rarely = <T>(value: T) => (chance.below(6) ? undefined : value)
  const maybe = <T>(value: T) => (chance.below(2) ? value : undefined)
  // The cast hides that a pick from an empty list gives undefined, so pass only lists that have
  // something in them.
  const pick = <T>(list: readonly T[]) => chance.pick(list) as T

  const isSplit = chance.below(3) === 0
  const characterPositions = ['ana', 'ben', 'cleo', 'hal'].flatMap((purseId) => {
    // A group has somebody in it.
    if (isSplit && purseId === 'ben') return position({ purseId, groupId: 'scouts' })
    if (chance.below(2)) return []
    const visible = purseId === 'ana' || chance.below(4) > 0
    const gone = { inParty: false, locationId: pick(places), ...maybe({ downtime }) }
    // Being away wins over being with the scouts. The group is named only in a split party, since
    // only then does the world below get a group with that id.
    return position({ purseId, visible, ...(rarely(gone) ?? maybe(isSplit ? { groupId: 'scouts' } : {})) })
  })
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1 } as const

  // Drawn once per town, so all offers with components ask for the same 1 or 2 rubies. The gem
  // lots below hold 3 at 60 copper, enough for either and above the minimum of 50.
  const rubies = {
    key: 'ruby',
    label: 'ruby',
    minCopper: 50,
    quantity: 1 + chance.below(2),
    perUnit: false,
    consumed: true,
  }
  // Prices run from 0 to 399, so an offer may be free, and a draw of 0 out of five leaves it
  // unapproved. Components are added only where the output is a holding; for other kinds the
  // spread false adds nothing.
  const vary = (offer: ServiceOffer): ServiceOffer => ({
    ...offer,
    approved: chance.below(5) > 0,
    priceCopper: chance.below(400),
    review: pick(['auto', 'dm']),
    ...rarely({ spellLevel: chance.below(10) }),
    ...(offer.output.kind === 'holding' && {
      ...maybe({
        components: [{ ...rubies, supply: pick(['party', 'provider', 'either']), supplyCopper: chance.below(90) }],
      }),
    }),
  })
  const providers = (Object.keys(offersByKind) as (keyof typeof offersByKind)[]).map((kind): ServiceProvider => {
    // The stable alone has two offers, as its coach offer goes with the routes given below.
    const offers = kind === 'stable' ? [offersByKind.stable, coachOffer] : [offersByKind[kind]]
    const way = {
      mapId: 'land',
      points: [
        { x: 0.1, y: 0.1 },
        { x: 0.5, y: 0.6, locationId: 'mill' },
      ],
      legs: [{ environment: 'Roads' }],
    }
    // What is given here is laid over the defaults for the kind. A draw of 0 out of four spreads
    // nothing into the stable's route, which then has a pace and a destination but no map, points
    // or legs.
    return serviceProvider(kind, {
      offers: offers.map(vary),
      ...rarely({ paused: { reason: 'A wake' } }),
      ...rarely({ settlement: 'village' as const }),
      ...maybe({ reviewAboveCopper: chance.below(500) }),
      ...(kind === 'courier' && { destinations: [{ locationId: 'mill', deciMiles: 1 + chance.below(900), days: 4 }] }),
      ...(kind === 'stable' && {
        routes: [{ key: 'road', toLocationId: 'mill', paceMilesPerDay: 30, ...(chance.below(4) && way) }],
      }),
      ...(kind === 'inn' && {
        rumours: ['character', 'party'].map((once) => ({
          id: once,
          teaser: 'Psst.',
          text: `Known to one ${once}.`,
          priceCopper: chance.below(90),
          once: once as 'character' | 'party',
          buyers: chance.below(3) ? [] : [pick(['ana', 'ben'])],
        })),
      }),
    })
  })

  return serviceTown({
    providers,
    purses: [
      purse({ copper: chance.below(4000) }),
      purse({ id: 'ben', name: 'Ben', copper: chance.below(4000) }),
      purse({ id: 'cleo', name: 'Cleo' }),
      purse({ id: 'hal', name: 'Hal', control: 'npc' }),
      purse({ id: 'fund', name: 'Fund', kind: 'party' }),
    ],
    people: [
      person('elm', { locationId: pick(places), visible: chance.below(4) > 0 }),
      person('oak', { locationId: 'mill' }),
    ],
    shops: [shop({ locationId: pick(['docks', 'port']), ...rarely({ closed: true }) })],
    holdings: ['ana', 'ben', 'fund'].flatMap((purseId) => [
      holding({
        id: `${purseId}-gem`,
        purseId,
        name: 'Ruby',
        quantity: 3,
        unitCopper: 60,
        ...rarely({ equipped: true }),
      }),
      holding({ id: `${purseId}-pony`, purseId, name: 'Pony', quantity: 1 + chance.below(2) }),
      holding({
        id: `${purseId}-ring`,
        purseId,
        name: 'Ring of Doom',
        unitCopper: 900,
        ...maybe({ unidentified: { name: 'Ruby ring', ...maybe({ value: 70 }) } }),
        ...maybe({ requiresAttunement: 'Requires attunement', attuned: true as const }),
        ...rarely({ pool: { at: 1, source: 'dm' as const } }),
      }),
    ]),
    world: {
      characterPositions,
      maps: [{ ...land, visible: chance.below(2) === 0 }],
      conversations: ['elm', 'oak'].flatMap((npcId) =>
        chance.some(['ana', 'ben'], 2).map((purseId) => ({ id: `${npcId}:${purseId}`, npcId, purseId, messages: [] })),
      ),
      ...(isSplit && { groups: [{ ...scouts, locationId: pick(places), ...maybe({ hidden: true }) }] }),
    },
    journal: {
      market: { locations: townPlaces, currentLocationId: chance.below(5) ? 'docks' : pick([...places, null]) },
    },
  })
}
