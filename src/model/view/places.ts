/*
 * Works out which locations a viewer is told of. The parts of the view that mention places are
 * asked for first, each for this viewer, and the location ids found in them go to marketForPlayer
 * together with the stored market. A place thus becomes known because something shown refers to
 * it. None of those parts may in turn ask for the market that results here, or they would go round
 * in a circle.
 */
import { marketForPlayer } from '../records/places/location-chain.ts'
import { readMarket } from '../records/places/market-state.ts'
import { readWorld } from '../records/world/world-state.ts'
import { ownFleet } from './estates/fleet.ts'
import { ownCommissions } from './forges.ts'
import { shownExchanges } from './goods/exchanges.ts'
import { shownListings, visitableShops } from './goods/shops.ts'
import { openLand } from './estates/open-properties.ts'
import { visiblePurses } from './people/purses.ts'
import { questPlaces } from './quests/told-quests.ts'
import { secretPeople, setting } from './setting.ts'
import { shownOrders } from './services.ts'
import { viewPart } from './viewing.ts'
import { shownGroups, shownPartyPosition } from './world/groups.ts'
import { openMaps } from './world/maps.ts'
import { shownNpcs } from './world/people.ts'

/**
 * Somebody in secretPeople may still have a purse in view, and their position would then give away
 * their whereabouts through the list of known places.
 */
const visiblePositions = viewPart(
  (viewing) => [setting(viewing), visiblePurses(viewing), secretPeople(viewing)],
  ({ journal }, visible, secret) =>
    readWorld(journal.world).characterPositions.filter(({ purseId }) => visible.has(purseId) && !secret.has(purseId)),
)

/** The places around the party, and around everything that the rest of the view speaks of. */
export const shownMarket = viewPart(
  (viewing) => [
    viewing.table.journal.market,
    shownPartyPosition(viewing),
    openLand(viewing),
    openMaps(viewing),
    shownNpcs(viewing),
    ownFleet(viewing),
    visiblePositions(viewing),
    visitableShops(viewing),
    shownGroups(viewing),
    shownOrders(viewing),
    ownCommissions(viewing),
    shownListings(viewing),
    shownExchanges(viewing),
    questPlaces(viewing),
  ],
  (
    market,
    onTheRoad,
    held,
    maps,
    npcs,
    { facilities, voyages },
    positions,
    shops,
    { groups },
    orders,
    commissions,
    listings,
    exchanges,
    quests,
  ) => {
    const places = [held, maps, npcs, facilities, positions, shops, groups ?? [], listings, exchanges].flat()
    // Pins on a shown map count only with visibility 'party': with salt pinned for the party and
    // lair for the DM, the pins add salt alone.
    const furtherIds = [
      ...places.map(({ locationId }) => locationId),
      ...maps.flatMap((map) => map.anchors.map(({ locationId }) => locationId)),
      ...maps.flatMap(({ connected }) =>
        (connected?.placements ?? []).flatMap(({ record, visibility }) =>
          record.kind === 'location' && visibility === 'party' ? [record.id] : [],
        ),
      ),
      ...voyages.flatMap(({ originId, destinationId }) => [originId, destinationId]),
      ...[...orders, ...commissions].map(({ terms }) => terms.locationId),
      ...quests,
    ]
    // Only whether shownPartyPosition gave anything is passed on, not where the party is.
    return marketForPlayer(readMarket(market), furtherIds, onTheRoad !== undefined)
  },
)

/**
 * Without a market the set is empty, as new Set(undefined) holds nothing.
 */
export const shownLocationIds = viewPart(
  (viewing) => [shownMarket(viewing)],
  (market): ReadonlySet<string> => new Set(market?.locations.map(({ id }) => id)),
)
