import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { locationLabel } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { ConnectedMap } from '../../records/world/connected-map.ts'
import type { MapCamera, MapPoint } from '../../records/world/map-point.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { type RecordReference, recordReferenceKey } from '../../records/world/record-reference.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { npcPresentForGroups } from '../npcs/npc-presence.ts'
import { isCharacterVisible } from '../party/character-placement.ts'
import { characterLocationId } from '../party/character-location.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { shopVisitable } from '../party/reach.ts'
import { locationAnchor } from '../places/location-anchor.ts'
import { gridRoutePoint } from './measure.ts'
import { mapOpenToActor } from './movement.ts'
import { mapRecordName } from './placed-records.ts'

/** The kinds of things on a map, as its layers name them. */
export const mapRecordKinds = [
  'Map',
  'Listing',
  'Exchange',
  'Dock',
  'Journal',
  'Handout',
  'Location',
  'Marker',
  'NPC',
  'Character',
  'Shop',
  'Black market',
  'Property',
  'Post office',
  'Party',
  'Combatant',
  'Ship',
] as const

export type MapRecordKind = (typeof mapRecordKinds)[number]

/** One thing that is drawn at a point of a map. */
export interface MapPlaceRecord {
  readonly id: string
  readonly label: string
  readonly kind: MapRecordKind
  readonly point: MapPoint
  readonly reference?: RecordReference
  readonly description?: string
  /** A ship under way: the property that it is. */
  readonly shipId?: string
  /** Entrances: where they lead, and the view with which that map opens. */
  readonly targetMapId?: string
  readonly entry?: MapCamera
  /** Pins of people may show their portrait. */
  readonly style?: 'icon' | 'portrait'
}

export const pinKinds: Readonly<Record<RecordReference['kind'], MapRecordKind>> = {
  location: 'Location',
  shop: 'Shop',
  npc: 'NPC',
  character: 'Character',
  property: 'Property',
  listing: 'Listing',
  exchange: 'Exchange',
  facility: 'Dock',
  entry: 'Journal',
  handout: 'Handout',
}

/** A record that a map shows by itself, if it shows the record's place. */
type Resident = Omit<MapPlaceRecord, 'point'> & { readonly reference: RecordReference; locationId?: string | null }

/** What stands on a map of its own accord, then what the DM pinned to it, then the ways to other maps. */
export function mapRecordEntries(table: CampaignTable, map: MapRecord, viewer: Rights): MapPlaceRecord[] {
  const placed = placedRecordKeys(map)
  const settled = residentsOf(table, viewer)
    .filter(({ reference }) => !placed.has(recordReferenceKey(reference)))
    .flatMap(({ locationId, ...record }): MapPlaceRecord[] => {
      const anchor = locationAnchor(map, table, locationId)
      return anchor ? [{ ...record, point: pointOf(anchor) }] : []
    })
  return [...settled, ...voyagesOn(table, map), ...pinsOn(table, map, viewer), ...entrancesOn(table, map, viewer)]
}

/** The same with the places that the map shows. */
export function mapEntities(table: CampaignTable, map: MapRecord, viewer: Rights): MapPlaceRecord[] {
  return [...mapRecordEntries(table, map, viewer), ...placesOn(table, map)]
}

/** The places that a map shows at their anchors; one with a pin of its own stands there. */
function placesOn({ journal }: CampaignTable, map: MapRecord): MapPlaceRecord[] {
  const market = readMarket(journal.market)
  const placed = placedRecordKeys(map)
  return map.anchors.flatMap((anchor): MapPlaceRecord[] => {
    const reference: RecordReference = { kind: 'location', id: anchor.locationId }
    // Players don't know every place that their maps have room for.
    if (placed.has(recordReferenceKey(reference)) || !findById(market.locations, reference.id)) return []
    const label = locationLabel(market, reference.id)
    return [{ id: reference.id, label, kind: 'Location', reference, point: pointOf(anchor) }]
  })
}

/** All that is pinned to a map. A player's copy tells in a list of its own of the pins that it lacks. */
export function recordsPlacedOn({ placedRecords, placements }: ConnectedMap): readonly RecordReference[] {
  return placedRecords ?? placements.map(({ record }) => record)
}

function placedRecordKeys({ connected }: MapRecord): ReadonlySet<string> {
  return new Set(connected && recordsPlacedOn(connected).map(recordReferenceKey))
}

const pointOf = ({ x, y }: MapPoint): MapPoint => ({ x, y })

/** Of one campaign, all maps are asked for the same records. */
const residents = remembered((_table: CampaignTable) => new Map<string, Resident[]>())

function residentsOf(table: CampaignTable, viewer: Rights): Resident[] {
  const key = `${viewer.role}:${viewer.purseIds.join()}`
  const known = residents(table).get(key) ?? findResidents(table, viewer)
  residents(table).set(key, known)
  return known
}

function findResidents(table: CampaignTable, viewer: Rights): Resident[] {
  const { purses, holdings, shops, journal } = table
  const isDm = viewer.role === 'dm'
  const groupIds = seatStandpoints(table, viewer)
  const { npcs } = readWorld(journal.world)
  const { sites, postal } = readPropertyOperations(journal.propertyOperations)
  const running = new Set(sites.map(({ propertyId }) => propertyId))
  const npcIds = new Set(npcs.map(({ id }) => id))
  const purseById = new Map(purses.map((purse) => [purse.id, purse]))
  return [
    ...holdings
      .filter(({ kind, quantity }) => kind === 'property' && quantity > 0)
      .filter(({ id, purseId }) => isDm || viewer.purseIds.includes(purseId) || running.has(id))
      .map(({ id, name, locationId }) => resident('Property', 'property', id, name, locationId)),
    ...shops
      .filter((shop) => isDm || shopVisitable(shop, table, groupIds))
      .map(({ id, name, blackMarket, locationId }) =>
        resident(blackMarket ? 'Black market' : 'Shop', 'shop', id, name, locationId),
      ),
    ...npcs
      .filter((npc) => isDm || npcPresentForGroups(npc, table, groupIds))
      .map((npc) => resident('NPC', 'npc', npc.id, npc.name, characterLocationId(table, purseById.get(npc.id) ?? npc))),
    ...purses
      .filter((purse) => purse.kind === 'character' && !npcIds.has(purse.id))
      .filter((purse) => isDm || isCharacterVisible(table, purse))
      .map((purse) => {
        const kind = purse.control === 'npc' ? 'NPC' : 'Character'
        return resident(kind, 'character', purse.id, purse.name, characterLocationId(table, purse))
      }),
    ...postal.offices
      .flatMap(({ shopId }) => findById(shops, shopId) ?? [])
      .map(({ id, name, locationId }) => resident('Post office', 'shop', id, name, locationId)),
  ]
}

function resident(
  kind: MapRecordKind,
  recordKind: RecordReference['kind'],
  id: string,
  label: string,
  locationId: string | null | undefined,
): Resident {
  return { id, label, kind, reference: { kind: recordKind, id }, locationId: locationId ?? null }
}

const shownVoyages = new Set(['proposed', 'active', 'blocked', 'arrived'])

/** The ships under way, where they are now. */
export function voyagesOn(table: CampaignTable, map: MapRecord): MapPlaceRecord[] {
  return voyagesOnMap(table, map).flatMap(({ id, propertyId: shipId, label, route, status, share }): MapPlaceRecord[] =>
    status === 'proposed'
      ? []
      : [{ id: `voyage-${id}`, label, kind: 'Ship', shipId, point: gridRoutePoint(route, share) }],
  )
}

interface VoyageOnMap extends Pick<Voyage, 'id' | 'propertyId' | 'status'> {
  label: string
  route: NonNullable<Voyage['mapRoute']>
  /** How much of the way lies behind the ship. */
  share: number
}

/** The voyages over a map, each ship's last one. One that has arrived is shown until its ship goes on from that port. */
export function voyagesOnMap({ journal, holdings }: CampaignTable, { id: mapId }: MapRecord): VoyageOnMap[] {
  const shown = readFleet(journal.fleet).voyages.filter(({ status }) => shownVoyages.has(status))
  const last = new Map(shown.map((voyage) => [voyage.propertyId, voyage]))
  return [...last.values()].flatMap((voyage): VoyageOnMap[] => {
    const { id, propertyId, destinationId, mapRoute: route, status, elapsedMinutes, durationMinutes } = voyage
    const ship = findById(holdings, propertyId)
    if (route?.mapId !== mapId || (status === 'arrived' && ship && ship.locationId !== destinationId)) return []
    return [
      { id, propertyId, status, route, label: ship?.name ?? 'Ship voyage', share: elapsedMinutes / durationMinutes },
    ]
  })
}

function pinsOn(table: CampaignTable, { connected }: MapRecord, { role }: Rights): MapPlaceRecord[] {
  const pins = connected?.placements.filter(({ visibility }) => role === 'dm' || visibility === 'party') ?? []
  return pins.flatMap(({ id, record, label = mapRecordName(table, record), style, ...point }): MapPlaceRecord[] =>
    label === undefined
      ? []
      : [{ id, label, kind: pinKinds[record.kind], reference: record, point: pointOf(point), ...(style && { style }) }],
  )
}

function entrancesOn(table: CampaignTable, { connected }: MapRecord, viewer: Rights): MapPlaceRecord[] {
  const { maps } = readWorld(table.journal.world)
  const links = connected?.links.filter(({ visibility }) => viewer.role === 'dm' || visibility === 'party') ?? []
  return links.flatMap(({ id, label, targetMapId, entry, ...point }): MapPlaceRecord[] => {
    const target = findById(maps, targetMapId)
    if (!target || !mapOpenToActor(table, target, viewer)) return []
    return [{ id, label, kind: 'Map', targetMapId, point: pointOf(point), ...(entry && { entry }) }]
  })
}
