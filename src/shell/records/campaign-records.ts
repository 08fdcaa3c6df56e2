/*
 * Turns the campaign table into flat library records for one seat. The journal's market and world
 * are read once per call and handed, in one bundle, to a lister for each kind of record. A lister
 * has two halves: a generator that decides what the seat may see and gathers facts from other
 * records, and a function that builds the entry from those. An entry is kept while its record and
 * facts stay identical, so whatever it shows from elsewhere has to be among the yielded facts, or
 * it would go stale.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { locationPathLabel } from '#model/records/places/location-chain.ts'
import { type MarketState, readMarket } from '#model/records/places/market-state.ts'
import { readTradeEconomy } from '#model/records/trade/trade-economy.ts'
import { readWorld, type WorldState } from '#model/records/world/world-state.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { isBeingSetUp } from '#model/rules/market/stock-of-shop.ts'
import { npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { isInParty, storedPlacement } from '#model/rules/party/character-placement.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { shopVisitable } from '#model/rules/party/reach.ts'
import type { Seat } from '#storage/device/seat.ts'
import { characterSheetHref, propertyAnchorId } from '../links/anchors.ts'
import { libraryRecordHref, libraryRecordKey } from '../links/library-record-href.ts'
import type { LibraryRecord, RecordField, RecordLink } from './library-record.ts'
import { listEntries } from './list-entries.ts'

/** The campaign as a seat knows it, with what every kind of record asks for. */
interface SeenCampaign {
  table: CampaignTable
  seat: Seat
  isDm: boolean
  market: MarketState
  world: WorldState
  /**
   * The standpoints from which NPC presence and shop reach are judged for players; the DM's
   * listing doesn't consult them.
   */
  groupIds: readonly string[]
  /**
   * Keyed by purse id, which is also the id of the NPC that the purse belongs to.
   */
  purses: ReadonlyMap<string, Purse>
}

type PlaceId = string | null | undefined

/** Undefined for what is at no place in particular. */
const placeName = (market: MarketState, id: PlaceId) => (id ? locationPathLabel(market, id) : undefined)

/**
 * Meant to be spread into a list of fields, so that something at no place gets no Location line at
 * all instead of an empty one.
 */
const placeField = (place: string | undefined): RecordField[] => (place === undefined ? [] : [['Location', place]])

const placeLink = (id: PlaceId): RecordLink[] =>
  id ? [{ name: 'View location', href: libraryRecordHref('location', id) }] : []

const locations = listEntries(
  function* seen({ market }: SeenCampaign) {
    // Every location is listed, whatever the seat. The paths are yielded as texts because they
    // depend on other locations: if Vale is renamed, Ford's own record stays the same, and only
    // the changed text makes its entry be built anew. For a place without a parent the last value
    // goes unused.
    for (const location of market.locations)
      yield [location, locationPathLabel(market, location.id), locationPathLabel(market, location.parentId)] as const
  },
  ({ id, name, kind, description, image, parentId }, path, parent): LibraryRecord => ({
    key: libraryRecordKey('location', id),
    name,
    kind: 'Location',
    description,
    image,
    fields: [
      ['Type', kind],
      ['Location', path],
    ],
    links: parentId ? [{ name: `Parent: ${parent}`, href: libraryRecordHref('location', parentId) }] : [],
  }),
)

const npcs = listEntries(
  function* seen({ table, seat, isDm, market, world, groupIds, purses }: SeenCampaign) {
    for (const npc of world.npcs) {
      // The DM gets hidden and absent NPCs too; for anyone else, presence is judged by the seat's
      // groups.
      if (!isDm && !npcPresentForGroups(npc, table, groupIds)) continue
      // A stored placement wins over the place written on the NPC: with one, characterLocationId
      // decides, and without one, the NPC's own locationId does.
      const placement = storedPlacement(table, npc.id)
      const placeId = placement ? characterLocationId(table, npc) : npc.locationId
      const purse = purses.get(npc.id)
      // An NPC without a purse has no sheet to open. With one, the seat still needs the right to
      // view it, so a player may meet an NPC here and get no link to the sheet.
      const hasSheet = purse !== undefined && canViewSheet(table, purse, seat)
      // The link needs the place's id and the field its label, which can change while the id
      // stays. isDm has to be here because it decides the Visibility field: without it, an entry
      // made for the DM would be handed on to a player's seat, field and all.
      yield [npc, placeId, placeName(market, placeId), placement?.inParty === true, hasSheet, isDm] as const
    }
  },
  (npc, placeId, place, inParty, hasSheet, isDm): LibraryRecord => {
    const screen = `/features/npcs?npc=${encodeURIComponent(npc.id)}`
    return {
      key: libraryRecordKey('npc', npc.id),
      name: npc.name,
      kind: 'NPC',
      description: npc.description,
      image: npc.portrait,
      fields: [
        ...placeField(place),
        ['Party', inParty ? 'In party' : 'Outside party'],
        ['Bartering', npc.barterAllowed ? 'Allowed' : 'Unavailable'],
        ...(isDm ? [['Visibility', npc.visible ? 'Shared when nearby' : 'DM only'] as const] : []),
      ],
      links: [
        ...placeLink(placeId),
        ...(hasSheet ? [{ name: 'Open NPC sheet', href: characterSheetHref(npc.id) }] : []),
        { name: 'Interact with this NPC', href: screen },
      ],
      screen,
    }
  },
)

const characters = listEntries(
  function* seen({ table, seat, market }: SeenCampaign) {
    // Purses that belong to trade exchanges can be of the kind "character" as well, and are told
    // apart only by the exchanges that name them.
    const treasuries = new Set(readTradeEconomy(table.journal.tradeEconomy).exchanges.map(({ purseId }) => purseId))
    for (const purse of table.purses) {
      // An NPC whose purse passes these checks is listed twice, here as a character and above as
      // an NPC, with a different key for each.
      if (purse.kind !== 'character' || treasuries.has(purse.id) || !canViewSheet(table, purse, seat)) continue
      yield [purse, placeName(market, characterLocationId(table, purse)), isInParty(table, purse)] as const
    }
  },
  ({ id, name, sheet, portrait }, place, inParty): LibraryRecord => ({
    key: libraryRecordKey('character', id),
    name,
    kind: 'Character',
    description: sheet?.description ?? '',
    image: portrait || sheet?.portrait || undefined,
    fields: [
      ['Party', inParty ? 'In party' : 'Outside party'],
      ...placeField(place),
      ...(sheet
        ? ([
            ['Species', sheet.species],
            ['Classes', sheet.classes],
            ['Background', sheet.background],
            ['Level', String(sheet.level)],
          ] as const)
        : []),
    ],
    links: [
      { name: 'Open character sheet', href: characterSheetHref(id) },
      { name: 'Party & character sheets', href: '/party' },
    ],
    screen: characterSheetHref(id),
  }),
)

const shops = listEntries(
  function* seen({ table, seat, isDm, market, groupIds }: SeenCampaign) {
    for (const shop of table.shops) {
      // For a player the shop has to be on the seat and past its setting up, and then also within
      // reach of a group. The DM skips all of this, so shops that are closed or still being set up
      // are listed too.
      const isKnown = isDm || (seat.shopIds.includes(shop.id) && !isBeingSetUp(shop, table.stock))
      if (isKnown && (isDm || shopVisitable(shop, table, groupIds)))
        yield [shop, placeName(market, shop.locationId)] as const
    }
  },
  (shop, place): LibraryRecord => {
    const screen = `/shop/${encodeURIComponent(shop.id)}`
    return {
      key: libraryRecordKey('shop', shop.id),
      name: shop.name,
      kind: shop.blackMarket ? 'Black market' : 'Shop',
      description: shop.notes,
      image: shop.image,
      fields: [
        ...placeField(place),
        ['Address', shop.place],
        ['Shopkeeper', shop.keeper],
        ['Category', shop.category],
        ['Status', shop.closed ? 'Closed' : 'Open'],
      ],
      links: [{ name: 'Open shop', href: screen }, ...placeLink(shop.locationId)],
      screen,
    }
  },
)

const properties = listEntries(
  function* seen({ table, seat, market }: SeenCampaign) {
    // Which properties count is left wholly to propertiesOf; nothing is filtered afterwards.
    for (const holding of propertiesOf(table, seat)) yield [holding, placeName(market, holding.locationId)] as const
  },
  ({ id, name, notes, image, locationId }, place): LibraryRecord => ({
    key: libraryRecordKey('property', id),
    name,
    kind: 'Property',
    description: notes,
    image,
    fields: placeField(place),
    links: [
      { name: 'Property management', href: `/features/properties#${propertyAnchorId(id)}` },
      ...placeLink(locationId),
    ],
  }),
)

/**
 * Shared by maps and markers, since a marker opens the map that it sits on.
 */
const mapLink = (id: string): RecordLink => ({ name: 'View saved map', href: `/maps?map=${encodeURIComponent(id)}` })

/**
 * Maps and markers both go through this, so a marker on a hidden map stays hidden from players
 * even if its own visibility is "party".
 */
const openMaps = ({ world, isDm }: SeenCampaign) => world.maps.filter(({ visible }) => isDm || visible)

const maps = listEntries(
  function* seen(campaign: SeenCampaign) {
    for (const map of openMaps(campaign)) yield [map, placeName(campaign.market, map.locationId)] as const
  },
  ({ id, name, image }, place): LibraryRecord => ({
    key: libraryRecordKey('map', id),
    name,
    kind: 'Map',
    description: '',
    image,
    fields: placeField(place),
    links: [mapLink(id)],
    screen: mapLink(id).href,
  }),
)

const markers = listEntries(
  function* seen(campaign: SeenCampaign) {
    for (const { id, name, markers: shown } of openMaps(campaign)) {
      // Yields the map's id and name, not the map itself: a new map object that holds the same
      // markers under the same name then leaves their entries as they are.
      for (const marker of shown) if (campaign.isDm || marker.visibility === 'party') yield [marker, id, name] as const
    }
  },
  ({ id, label, description }, mapId, mapName): LibraryRecord => ({
    key: libraryRecordKey('marker', mapId, id),
    name: label,
    kind: 'Map marker',
    description,
    fields: [['Map', mapName]],
    links: [mapLink(mapId)],
    screen: mapLink(mapId).href,
  }),
)

/**
 * Each lister remembers its entries from call to call, so they are made once, at module level.
 * Made inside campaignRecords, they would start empty each time and no entry would be kept.
 */
const kinds = [locations, npcs, characters, shops, properties, maps, markers]

/** All places, people and maps of the campaign that a seat may know of, kind by kind. */
export function campaignRecords(table: CampaignTable, seat: Seat): LibraryRecord[] {
  // A new bundle on each call does no harm, as the listers compare the yielded facts and not the
  // source they came from.
  const campaign = {
    table,
    seat,
    isDm: seat.role === 'dm',
    market: readMarket(table.journal.market),
    world: readWorld(table.journal.world),
    groupIds: seatStandpoints(table, seat),
    purses: new Map(table.purses.map((purse) => [purse.id, purse])),
  }
  return kinds.flatMap((records) => records(campaign))
}
