/*
 * Works out what a group can use where it stands and returns one of four modes. placeServices
 * first finds the group's place and the places around it, then compares them with the map being
 * looked at. A map of an unrelated place yields that map's pins; otherwise a group on the road or
 * without a place gets no rows. In the remaining case each source gets the same Surroundings and
 * returns its own rows, which are merged and sorted. If the caller names no group, the viewer's
 * first standpoint counts, and failing that the main group.
 */
import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { countOf, cutText } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { partyPositionLabel } from '../../records/party/party-position.ts'
import { isLocationWithin, locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { listingStatusLabel } from '../../records/trade/listing.ts'
import { readTradeEconomy } from '../../records/trade/trade-economy.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { RecordReference } from '../../records/world/record-reference.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { propertiesOf } from '../estates/storage-access.ts'
import { mapRecordName } from '../maps/placed-records.ts'
import { npcPresentForGroups } from '../npcs/npc-presence.ts'
import { characterLocationId } from '../party/character-location.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { groupPlace } from '../party/party-groups.ts'
import { exchangeReachable } from '../trade/exchange-reach.ts'
import type { HereRow, PlaceServiceRow, PlaceViewer, Surroundings } from './place-service-row.ts'
import { providersHere } from './providers-here.ts'
import { isAround, shopsHere } from './shops-here.ts'

export type PlaceServicesResult =
  | { readonly mode: 'here'; readonly locationName: string; readonly rows: readonly HereRow[] }
  /** Out on a map. */
  | { readonly mode: 'road'; readonly environment: string }
  | { readonly mode: 'nowhere' }
  /** The map shows a place that has nothing to do with the party's. */
  | {
      readonly mode: 'away'
      readonly placeName: string
      readonly partyPlace: string
      readonly rows: readonly PlaceServiceRow[]
    }

/**
 * A new kind of row needs a function in this list. The sort is stable, so rows with the same group
 * and an equal label keep the order of the sources.
 */
const sources = [shopsHere, exchangesHere, peopleHere, propertiesHere, listingsHere, providersHere]
/**
 * The position here is the sort rank. A group missing from this list would get -1 from indexOf and
 * land before the shops.
 */
const groupOrder = ['shops', 'people', 'services']
/** What a group of the party can use where it stands, as somebody who looks at a map is told. */
export function placeServices(
  table: CampaignTable,
  viewer: PlaceViewer,
  map?: MapRecord,
  groupId: string = seatStandpoints(table, viewer)[0] ?? mainGroupId,
): PlaceServicesResult {
  const market = readMarket(table.journal.market)
  const { locationId, position } = groupPlace(table, groupId)
  // Holds the ids of the group's place and of what surrounds it, so a shop or property can be
  // tested by id without walking the chain again.
  const placeIds = new Set(locationChain(market, locationId).map(({ id }) => id))
  const locationName = locationId ? (findById(market.locations, locationId)?.name ?? '') : ''
  // A map is elsewhere if neither place lies within the other: the set covers a map of the
  // surroundings, and isLocationWithin a map of some part of the group's place. A map or group
  // without a location skips the question.
  if (map?.locationId && locationId && !placeIds.has(map.locationId)) {
    if (!isLocationWithin(market, map.locationId, locationId)) {
      // This comes before the road check, so a group that has both a location and a position still
      // gets the pins of a foreign map, with "on the road" as its own place.
      return {
        mode: 'away',
        placeName: findById(market.locations, map.locationId)?.name ?? map.name,
        partyPlace: position ? 'on the road' : locationName,
        rows: rowsOfMap(table, map, viewer),
      }
    }
  }
  // Position wins over location: a group that has both is on the road and gets no rows.
  if (position) return { mode: 'road', environment: partyPositionLabel(position) }
  if (!locationId) return { mode: 'nowhere' }
  const around: Surroundings = { table, viewer, groupId, placeIds }
  // The difference of ranks decides first, as with shops against services, 0 - 2 = -2. Within one
  // group it is 0, and the names decide.
  const rows = sources
    .flatMap((rowsHere) => rowsHere(around))
    .toSorted((a, b) => groupOrder.indexOf(a.group) - groupOrder.indexOf(b.group) || compareNames(a.label, b.label))
  return { mode: 'here', locationName, rows }
}

function exchangesHere({ table, viewer, groupId }: Surroundings): HereRow[] {
  const { exchanges, settings } = readTradeEconomy(table.journal.tradeEconomy)
  return exchanges.flatMap((exchange): HereRow[] => {
    const { id, name: label, offers, open, visible } = exchange
    // Both the exchange's own switch and the campaign's trade setting must be on for players. The
    // DM keeps the row either way, marked by dmOnly.
    const isShown = visible && settings.enabled
    if (!exchangeReachable(table, exchange, [groupId]) || (!isShown && viewer.role !== 'dm')) return []
    return [
      {
        reference: { kind: 'exchange', id },
        label,
        group: 'shops',
        kind: 'Trade',
        detail: `${countOf(offers.length, 'good')} quoted${open ? '' : ' · closed'}`,
        action: 'Trade',
        dmOnly: !isShown,
      },
    ]
  })
}

function peopleHere({ table, viewer, groupId, placeIds }: Surroundings): HereRow[] {
  return readWorld(table.journal.world).npcs.flatMap((npc): HereRow[] => {
    const { id, name: label, description } = npc
    const isPresent = npcPresentForGroups(npc, table, [groupId])
    if (!isPresent) {
      // Absence alone doesn't hide a person from the DM, but there must be a purse under the npc's
      // id whose location is among the group's places.
      const purse = viewer.role === 'dm' ? findById(table.purses, id) : undefined
      // The DM also sees who keeps out of sight here.
      if (!purse || !placeIds.has(characterLocationId(table, purse) ?? '')) return []
    }
    return [
      {
        reference: { kind: 'npc', id },
        label,
        group: 'people',
        kind: 'Person',
        detail: firstLine(description),
        action: 'Talk',
        dmOnly: !isPresent,
      },
    ]
  })
}

function firstLine(text: string): string {
  // A limit of 1 makes split stop after the first line, so a description that begins with a line
  // break gives an empty detail.
  const line = text.split('\n', 1)[0]?.trim() ?? ''
  return line.length > 80 ? `${cutText(line, 79)}…` : line
}

function propertiesHere({ table, viewer, placeIds }: Surroundings): HereRow[] {
  const ownerName = (purseId: string) => {
    // Ownership is tested before the role, so a DM who holds the purse also reads "Your property"
    // instead of the purse's name.
    if (viewer.purseIds.includes(purseId)) return 'Your property'
    return viewer.role === 'dm' ? (findById(table.purses, purseId)?.name ?? 'Property') : 'You have access'
  }
  // Whether a viewer may see a property is settled by propertiesOf, and this function narrows the
  // result by place.
  return propertiesOf(table, viewer)
    .filter(({ locationId }) => placeIds.has(locationId ?? ''))
    .map(({ id, name: label, purseId }) => ({
      reference: { kind: 'property', id },
      label,
      group: 'services',
      kind: 'Property',
      detail: ownerName(purseId),
      action: 'Open',
      dmOnly: false,
    }))
}

function listingsHere(around: Surroundings): HereRow[] {
  return around.table.listings
    .filter(({ locationId, quantity, status }) => {
      // Withdrawn listings and those at exactly zero are gone for the DM too, which is why these
      // rows are never dmOnly.
      return isAround(around, locationId) && quantity !== 0 && status !== 'withdrawn'
    })
    .map((listing) => ({
      reference: { kind: 'listing', id: listing.id },
      label: listing.name,
      group: 'services',
      kind: 'For sale',
      detail: `${listingStatusLabel(listing)} · ${formatCopper(listing.copper)}`,
      action: 'View',
      dmOnly: false,
    }))
}

/** What a pin promises to whoever goes there. The others are only read. */
const pinWords: Readonly<Partial<Record<RecordReference['kind'], readonly [kind: string, action: string]>>> = {
  shop: ['Shop', 'Visit to shop'],
  npc: ['Person', 'Visit to talk'],
  character: ['Person', 'Visit to talk'],
  property: ['Property', 'Visit to open'],
  listing: ['For sale', 'Visit to view'],
  exchange: ['Trade', 'Visit to trade'],
  facility: ['Dock', 'Visit to use'],
  location: ['Place', 'Visit'],
}

/** The pins of a map that shows another place than the party's. */
function rowsOfMap(table: CampaignTable, { connected }: MapRecord, { role }: PlaceViewer): PlaceServiceRow[] {
  const { offices } = readPropertyOperations(table.journal.propertyOperations).postal
  const pins = connected?.placements ?? []
  return pins.flatMap(({ record: reference, label: ownLabel, visibility }): PlaceServiceRow[] => {
    const name = mapRecordName(table, reference)
    // An empty label on the pin falls back to the record's name, which ?? would not do.
    const label = ownLabel || name
    const words = pinWords[reference.kind]
    // A pin whose record has no name is dropped even if it has a label of its own, so a deleted
    // shop doesn't linger on the map. Kinds without words in pinWords are skipped as well.
    if (!words || name === undefined || !label || (role !== 'dm' && visibility !== 'party')) return []
    // A post office is a shop that an office refers to, so its pin keeps the shop's reference and
    // changes just its words.
    const isPostOffice = reference.kind === 'shop' && offices.some(({ shopId }) => shopId === reference.id)
    const [kind, action] = isPostOffice ? ['Post office', 'Visit to send'] : words
    return [{ reference, label, kind, action, dmOnly: visibility === 'dm' }]
  })
}
