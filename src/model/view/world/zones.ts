/*
 * Cuts zones, and requests to move, down to what one viewer may know. `knownPlaces` collects the
 * location ids and place keys that the viewer's maps and the market's current location lead to;
 * zones and zone requests are then held against those keys, move requests against the viewer's
 * purses and maps. Each part first lists its inputs and then computes from them, so anything more
 * that a computation needs has to be added to both lists in the same order.
 */
import { deepFreeze } from '../../base/frozen.ts'
import type { Zone } from '../../records/party/zone.ts'
import type { ZoneRequest } from '../../records/party/zone-request.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { mapPlaceKey } from '../../rules/world/place-keys.ts'
import { zoneVoteTally } from '../../rules/world/zone-votes.ts'
import { ownPurses, seat } from '../setting.ts'
import { anyOf } from '../any-of.ts'
import { viewPart, type Viewing } from '../viewing.ts'
import { openMaps, shownMapIds } from './maps.ts'

const world = ({ table }: Viewing) => readWorld(table.journal.world)

/** The places that the viewer's maps tell of. What is around a map counts only if the viewer has that map as well. */
const knownPlaces = viewPart(
  (viewing) => [viewing.table.journal.market, world(viewing).zones, openMaps(viewing)],
  (market, zones, maps) => {
    const places = readMarket(market)
    // The current location counts even if no map of the viewer's lies there. Ids that several
    // chains share do no harm, as both results end up as sets.
    const locationIds = [places.currentLocationId, ...maps.map((map) => map.locationId)].flatMap((locationId) =>
      locationChain(places, locationId).map(({ id }) => id),
    )
    // A makeshift journal for `mapPlaceKey`: all zones, but only the viewer's maps, so that no key
    // is derived from a map they don't have.
    const known = { journal: { market, world: deepFreeze({ ...emptyWorld(), maps, ...(zones && { zones }) }) } }
    // A map `m1` gives `map:m1` and a location `l1` gives `loc:l1`. Keys that begin with `zone:`
    // can come only from `mapPlaceKey`, and `shownZones` depends on them.
    const keys = [
      ...maps.map(({ id }) => `map:${id}`),
      ...locationIds.map((id) => `loc:${id}`),
      ...maps.map(({ id }) => mapPlaceKey(known, id)),
    ]
    return { locationIds: new Set(locationIds), keys: new Set(keys) }
  },
)

export const shownZones = viewPart(
  (viewing) => [world(viewing).zones, knownPlaces(viewing), shownMapIds(viewing)],
  (zones, { locationIds, keys }, mapIds): Zone[] | undefined =>
    anyOf(zones?.filter((zone) => keys.has(`zone:${zone.id}`)))?.map(
      ({ id, name, kind, parentZoneId, derivedFrom, settings, ...zone }) => {
        // Zone and settings are rebuilt field by field, so a new field stays hidden from players
        // until it is named here.
        const { travel, sizeMiles, splitRule } = settings
        // If `map:a` and `map:b` are adjacent and only `map:a` is known, `adjacent` holds just
        // `map:a`. If neither is known, the list is left out instead of being empty.
        const known = (list: 'adjacent' | 'notAdjacent') => {
          const places = settings[list]?.filter((key) => keys.has(key))
          return places?.length ? { [list]: places } : {}
        }
        return {
          id,
          name,
          kind,
          mapIds: zone.mapIds.filter((mapId) => mapIds.has(mapId)),
          locationIds: zone.locationIds.filter((locationId) => locationIds.has(locationId)),
          ...(parentZoneId && keys.has(parentZoneId) && { parentZoneId }),
          ...(derivedFrom && keys.has(derivedFrom) && { derivedFrom }),
          settings: {
            travel,
            ...(sizeMiles !== undefined && { sizeMiles }),
            ...(splitRule && { splitRule }),
            ...known('adjacent'),
            ...known('notAdjacent'),
          },
        }
      },
    ),
)

export const shownMoveRequests = viewPart(
  (viewing) => [world(viewing).moveRequests, ownPurses(viewing), shownMapIds(viewing)],
  (requests, own, mapIds) =>
    // The map that somebody wants to leave may be closed by now: they still hear the answer.
    anyOf(requests?.filter(({ purseId, mapId, toMapId = mapId }) => own.has(purseId) && mapIds.has(toMapId))),
)

/** Moves that wait for a vote: how it stands, never who voted how. */
export const shownZoneRequests = viewPart(
  (viewing) => [world(viewing).zoneRequests, knownPlaces(viewing), shownMapIds(viewing), seat(viewing)],
  (requests, { keys }, mapIds, actor): ZoneRequest[] | undefined => {
    // A viewer without an id has no vote, whatever seat ids the entries hold.
    const ownVote = ({ votes }: ZoneRequest) => votes?.find((entry) => actor.id && entry.seatId === actor.id)
    // While the votes are there, those asked are the seats with an entry, except the one who made
    // the request. Without them only the tally's `mine` can tell, which is the form this part
    // itself gives out.
    const isAsked = (request: ZoneRequest) =>
      request.votes ? ownVote(request) !== undefined && request.seatId !== actor.id : request.tally?.mine !== undefined
    const knownKey = (key: string) => (keys.has(key) ? key : 'map:elsewhere')
    // Requests for the viewer's own purses show in whatever status; those they only vote on vanish
    // once they are no longer open.
    const isShown = (request: ZoneRequest) =>
      actor.purseIds.includes(request.purseId) || (request.status === 'open' && isAsked(request))
    return anyOf(requests?.filter(isShown))?.map(({ seatId: _, votes, tally, ...request }) => {
      // For an unknown destination the cell is blanked along with the map, since column and row
      // would still tell something about it.
      const isKnown = mapIds.has(request.toMapId)
      // The blank seat only completes the type: `ownVote` reads nothing but the votes.
      const mine = ownVote({ ...request, seatId: '', votes })
      const count = votes ? { ...zoneVoteTally({ votes }), ...(mine && { mine: mine.vote }) } : tally
      return {
        ...request,
        seatId: '',
        fromMapId: request.fromMapId !== null && mapIds.has(request.fromMapId) ? request.fromMapId : null,
        toMapId: isKnown ? request.toMapId : 'elsewhere',
        at: isKnown ? request.at : { column: 0, row: 0 },
        fromZone: knownKey(request.fromZone),
        toZone: knownKey(request.toZone),
        ...(count && { tally: count }),
      }
    })
  },
)
