import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { ConnectedMap } from '../../records/world/connected-map.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type RecordReference, recordReferenceKey } from '../../records/world/record-reference.ts'
import { anyOf } from '../any-of.ts'
import { ownFleet } from '../estates/fleet.ts'
import { openLand } from '../estates/open-properties.ts'
import { shownExchangeIds } from '../goods/exchanges.ts'
import { shownListings, shownShopIds } from '../goods/shops.ts'
import { shownEntries } from '../history/entries.ts'
import { shownPurseIds, visiblePurses } from '../people/purses.ts'
import { shownLocationIds } from '../places.ts'
import { viewPart } from '../viewing.ts'
import { openMaps } from './maps.ts'
import { metNpcIds } from './people.ts'

const pinnedOn = remembered((maps: readonly MapRecord[]): RecordReference[] =>
  maps.flatMap(({ connected }) => (connected ? placedOn(connected) : [])),
)

/** All that is pinned to a map. A player's copy has lost some of the pins, and tells in a list of its own whose they were. */
function placedOn({ placements, placedRecords }: ConnectedMap): RecordReference[] {
  return placedRecords ?? placements.map(({ record }) => record)
}

/** Those pinned records that the viewer has. */
const knownRecords = viewPart(
  (viewing) => [
    openMaps(viewing),
    shownLocationIds(viewing),
    shownShopIds(viewing),
    metNpcIds(viewing),
    shownPurseIds(viewing),
    visiblePurses(viewing),
    openLand(viewing),
    shownListings(viewing),
    shownExchangeIds(viewing),
    ownFleet(viewing),
    shownEntries(viewing),
    viewing.table.handouts,
  ],
  (maps, places, shops, npcs, purses, visible, land, listings, exchanges, { facilities }, entries, handouts) => {
    const isAmong = (records: readonly { readonly id: string }[] | undefined) => (id: string) =>
      findById(records ?? [], id) !== undefined
    const isKnown: Record<RecordReference['kind'], (id: string) => boolean> = {
      location: (id) => places.has(id),
      shop: (id) => shops.has(id),
      npc: (id) => npcs.has(id),
      character: (id) => purses.has(id) && visible.has(id),
      property: isAmong(land.filter(({ quantity }) => quantity > 0)),
      listing: isAmong(listings),
      exchange: (id) => exchanges.has(id),
      facility: isAmong(facilities),
      entry: isAmong(entries),
      handout: isAmong(handouts),
    }
    const known = pinnedOn(maps).filter(({ kind, id }) => isKnown[kind](id))
    return new Set(known.map(recordReferenceKey))
  },
)

/** The viewer's maps, with what connects them as far as the viewer has its other end. */
export const shownMaps = viewPart(
  (viewing) => [openMaps(viewing), knownRecords(viewing)],
  (maps, known) => projectConnectedMapsForPlayer(maps, known),
)

/**
 * Of a record that is pinned for the DM alone, players are told that it has its place on the map, though not where: their
 * screens would show it at the place that it belongs to, which the DM's pin is meant to prevent.
 */
function projectConnectedMapsForPlayer(maps: readonly MapRecord[], known: ReadonlySet<string>): MapRecord[] {
  const mapIds = new Set(maps.map(({ id }) => id))
  const isKnown = (record: RecordReference) => known.has(recordReferenceKey(record))
  return maps.map((map) => {
    const { connected, ...unconnected } = map
    if (!connected) return map
    const { parentMapId, defaultForLocation, links, placements } = connected
    const placedRecords = anyOf(placedOn(connected).filter(isKnown))
    const shown: ConnectedMap = {
      ...(parentMapId !== undefined && mapIds.has(parentMapId) && { parentMapId }),
      ...(defaultForLocation && { defaultForLocation }),
      ...(placedRecords && { placedRecords }),
      links: links.filter(({ visibility, targetMapId }) => visibility === 'party' && mapIds.has(targetMapId)),
      placements: placements.filter(({ visibility, record }) => visibility === 'party' && isKnown(record)),
    }
    // Without anything in it, it would tell that the map is connected.
    const isEmpty = Object.keys(shown).length === 2 && shown.links.length + shown.placements.length === 0
    return isEmpty ? unconnected : { ...unconnected, connected: shown }
  })
}
