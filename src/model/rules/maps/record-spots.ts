/*
 * Finds where maps show a record and sums that up. `recordSpots` works out which places lie around
 * the record, asks `rankedSpot` for at most one spot on each map, and sorts what it gets;
 * `classifySpots` then reduces the list to a single word. What a viewer may know is settled on the
 * way, by `shownAround` for the surroundings and by the visibility of each pin. `bestMapForRecord`
 * builds on the same search as the DM would see it, and falls back to maps of the record's place.
 */
import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import { byId } from '../../base/text.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type RecordReference, recordReferenceKey, sameRecordReference } from '../../records/world/record-reference.ts'
import { tabletopSessionOf } from '../../records/world/tabletop-session.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { npcPresentForGroups } from '../npcs/npc-presence.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { characterLocationId } from '../party/character-location.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { shopVisitable } from '../party/reach.ts'
import { recordsPlacedOn, voyagesOn } from './map-record-entries.ts'
import { mapOpenToActor } from './movement.ts'
import { findPlacedRecord } from './placed-records.ts'

/** Where a map shows a record. */
export interface RecordSpot {
  readonly map: MapRecord
  readonly point: MapPoint
  /** It stands just there, and not merely somewhere around. */
  readonly exact: boolean
  /**
   * True only for a spot that comes from a pin with the visibility `dm`, which players aren't
   * given.
   */
  readonly dmOnly: boolean
}

/** The maps that somebody may open now. */
export function accessibleMaps(table: CampaignTable, viewer: Pick<Rights, 'role'>): MapRecord[] {
  return readWorld(table.journal.world).maps.filter((map) => mapOpenToActor(table, map, viewer))
}

/** The address at which the maps show a record, or with `place` let the DM pin it. */
export function mapRecordLink(
  mapId: string | undefined,
  reference: RecordReference,
  parameter: 'record' | 'place' = 'record',
): string {
  // The key holds a colon, so it is encoded: `shop:shop` becomes `shop%3Ashop`.
  const record = `${parameter}=${encodeURIComponent(recordReferenceKey(reference))}`
  return mapId ? `/maps?map=${encodeURIComponent(mapId)}&${record}` : `/maps?${record}`
}

/** The location that a record belongs to, whoever may know it. */
export function recordLocationId(table: CampaignTable, reference: RecordReference): string | undefined {
  // Some records have null for a location; callers get undefined for that as well.
  return placeOfKind[reference.kind](table, reference.id) ?? undefined
}

type PlaceOf = (table: CampaignTable, id: string) => string | null | undefined

/**
 * Serves npcs and characters alike. An npc without a purse of the same id therefore has no place.
 */
const placeOfPurse: PlaceOf = (table, id) => {
  const purse = findById(table.purses, id)
  return purse && characterLocationId(table, purse)
}

/**
 * Listings, exchanges and facilities have a place here although `shownAround` leaves them out:
 * `bestMapForRecord` still uses it to pick a map.
 */
const placeOfKind: Readonly<Record<RecordReference['kind'], PlaceOf>> = {
  location: ({ journal }, id) => findById(readMarket(journal.market).locations, id)?.id,
  shop: ({ shops }, id) => findById(shops, id)?.locationId,
  npc: placeOfPurse,
  character: placeOfPurse,
  property: ({ holdings }, id) => findById(holdings, id)?.locationId,
  listing: ({ listings }, id) => findById(listings, id)?.locationId,
  exchange: ({ journal }, id) => findById(readTradeEconomy(journal.tradeEconomy).exchanges, id)?.locationId,
  facility: ({ journal }, id) => findById(readFleet(journal.fleet).facilities, id)?.locationId,
  entry: () => undefined,
  handout: () => undefined,
}

type ShownThere = (table: CampaignTable, id: string, viewer: Rights) => boolean

/** Whether a viewer may know of a record that it is around its place. Other kinds are shown only where they are pinned. */
const shownAround: Readonly<Partial<Record<RecordReference['kind'], ShownThere>>> = {
  location: () => true,
  shop: (table, id, viewer) => {
    const shop = findById(table.shops, id)
    return viewer.role === 'dm' || (shop !== undefined && shopVisitable(shop, table, seatStandpoints(table, viewer)))
  },
  npc: (table, id, viewer) => {
    const npc = findById(readWorld(table.journal.world).npcs, id)
    return (
      viewer.role === 'dm' || (npc !== undefined && npcPresentForGroups(npc, table, seatStandpoints(table, viewer)))
    )
  },
  character: (table, id, { role }) => {
    const purse = findById(table.purses, id)
    // An npc can have a purse too. It is left out here, even for the DM, and is shown around its
    // place as an `npc` instead.
    const isNpc = findById(readWorld(table.journal.world).npcs, id) !== undefined
    return purse !== undefined && !isNpc && (role === 'dm' || isCharacterVisible(table, purse))
  },
  property: ({ holdings, journal }, id, { role, purseIds }) => {
    const property = findById(holdings, id)
    // Only a quantity of exactly 0 counts as gone; property without a quantity passes.
    if (!property || property.quantity === 0) return false
    const { sites } = readPropertyOperations(journal.propertyOperations)
    // Players know of their own property, and of any that has a site among the property
    // operations.
    return role === 'dm' || purseIds.includes(property.purseId) || sites.some(({ propertyId }) => propertyId === id)
  },
}

/** Where maps show a record to somebody: exact spots first, then the nearest places around it. */
export function recordSpots(
  table: CampaignTable,
  reference: RecordReference,
  viewer: Rights,
  maps: readonly MapRecord[] = accessibleMaps(table, viewer),
): RecordSpot[] {
  // Covers an id that isn't found as well as one of the wrong kind, such as a party's purse asked
  // for as a character.
  if (!findPlacedRecord(table, reference)) return []
  const isShownAround = shownAround[reference.kind]?.(table, reference.id, viewer) ?? false
  // If the viewer may not know the surroundings, only the place is withheld. The maps are still
  // searched, so a pin for the party counts.
  const placeId = isShownAround ? recordLocationId(table, reference) : undefined
  // The chain runs from the outermost place inwards. Reversed, a shop in `docks` gives `docks`,
  // `port`, `coast`, and the index is the distance.
  const around = locationChain(readMarket(table.journal.market), placeId)
    .toReversed()
    .map(({ id }) => id)
  const { activeMapId } = tabletopSessionOf(readWorld(table.journal.world))
  // Maps without a spot drop out first. Exact spots then get a new rank, 0 on the active map and 1
  // elsewhere; this can't mix with the distances of the others, because the sort compares
  // exactness before rank. Name and id come last, so that equal spots keep a fixed order.
  return maps
    .flatMap((map) => rankedSpot(table, map, reference, viewer, around) ?? [])
    .map((ranked) => (ranked.spot.exact ? { ...ranked, rank: ranked.spot.map.id === activeMapId ? 0 : 1 } : ranked))
    .toSorted(
      (a, b) =>
        Number(b.spot.exact) - Number(a.spot.exact) ||
        a.rank - b.rank ||
        Number(b.preferred) - Number(a.preferred) ||
        compareNames(a.spot.map.name, b.spot.map.name) ||
        byId(a.spot.map, b.spot.map),
    )
    .map(({ spot }) => spot)
}

/**
 * Carries what the sort needs; callers of `recordSpots` get only the spot.
 */
interface RankedSpot {
  spot: RecordSpot
  /** How far around the record the map shows it. */
  rank: number
  /** The map is the one that opens for the place. */
  preferred: boolean
}

function rankedSpot(
  table: CampaignTable,
  map: MapRecord,
  reference: RecordReference,
  { role }: Rights,
  around: readonly string[],
): RankedSpot | undefined {
  const { connected, anchors, locationId } = map
  const isRecord = (record: RecordReference) => sameRecordReference(record, reference)
  // A ship under way on this map is shown where its voyage has it, ahead of any pin or anchor.
  const ship = reference.kind === 'property' && voyagesOn(table, map).find(({ shipId }) => shipId === reference.id)
  if (ship) return { spot: { map, point: ship.point, exact: true, dmOnly: false }, rank: 0, preferred: false }
  // Players skip the DM's pins here, so a second pin of the same record for the party is still
  // found.
  const pin = connected?.placements.find(
    ({ record, visibility }) => isRecord(record) && (role === 'dm' || visibility === 'party'),
  )
  const at = ({ x, y }: MapPoint, exact: boolean, dmOnly = false): RecordSpot => ({
    map,
    point: { x, y },
    exact,
    dmOnly,
  })
  if (pin) return { spot: at(pin, true, pin.visibility === 'dm'), rank: 0, preferred: false }
  // A pin that only the DM sees hides the record from the rest of the map, too.
  if (connected && recordsPlacedOn(connected).some(isRecord)) return undefined
  // The nearest place with an anchor wins. With `docks`, `port`, `coast` around and an anchor only
  // for `port`, the rank is 1. If none matches it is -1, `around[-1]` is undefined, and no anchor
  // is found below.
  const rank = around.findIndex((id) => anchors.some((anchor) => anchor.locationId === id))
  const anchor = anchors.find((candidate) => candidate.locationId === around[rank])
  if (!anchor) return undefined
  // Only a location can be exact at an anchor, and only at its own; a shop in `docks` is merely
  // around the anchor of `docks`.
  const isOwn = reference.kind === 'location' && anchor.locationId === reference.id
  // Any purpose will do, but the map must belong to the very place whose anchor was used. It
  // decides only between maps of equal rank.
  const preferred = !isOwn && connected?.defaultForLocation !== undefined && locationId === anchor.locationId
  return { spot: at(anchor, isOwn), rank, preferred }
}

/** The map to open for a record, wherever the DM would look for it first. */
export function bestMapForRecord(
  table: CampaignTable,
  reference: RecordReference,
  maps: readonly MapRecord[],
): MapRecord | undefined {
  // The role alone opens what the DM may see, so no purses are needed. Pins for the DM count here
  // too.
  const [spot] = recordSpots(table, reference, { role: 'dm', purseIds: [] }, maps)
  if (spot) return spot.map
  // The place is taken without asking `shownAround`, so a listing that is pinned nowhere still
  // leads to a map of its location.
  const around = locationChain(readMarket(table.journal.market), recordLocationId(table, reference)).toReversed()
  for (const { id } of around) {
    const ofPlace = maps.filter((map) => map.locationId === id)
    const found = ofPlace.find(({ connected }) => connected?.defaultForLocation !== undefined) ?? ofPlace[0]
    if (found) return found
  }
  const { activeMapId } = tabletopSessionOf(readWorld(table.journal.world))
  // The active scene may be missing from `maps`; then the first one is taken, and an empty list
  // gives undefined.
  return findById(maps, activeMapId ?? '') ?? maps[0]
}

/** What is told of a record's spots in a few words. */
export interface RecordSpotSummary {
  readonly kind: 'none' | 'placed' | 'approximate' | 'dm-only' | 'several'
  readonly spots: readonly RecordSpot[]
}

/**
 * The order of the checks matters: two spots are `several` even if both are for the DM, and a
 * single pin for the DM is `dm-only` although it is exact.
 */
export function classifySpots(spots: readonly RecordSpot[]): RecordSpotSummary {
  const [first, ...others] = spots
  if (!first) return { kind: 'none', spots }
  if (others.length > 0) return { kind: 'several', spots }
  if (first.dmOnly) return { kind: 'dm-only', spots }
  return { kind: first.exact ? 'placed' : 'approximate', spots }
}
