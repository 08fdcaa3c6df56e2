import { compareNames } from '../../base/compare-names.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { partyPositionLabel } from '../../records/party/party-position.ts'
import { isLocationWithin, locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { seatStandpoints } from '../party/group-members.ts'
import { groupPlace } from '../party/party-groups.ts'
import { exchangesHere } from './exchanges-here.ts'
import { listingsHere } from './listings-here.ts'
import { peopleHere } from './people-here.ts'
import type { HereRow, PlaceServiceRow, PlaceViewer, Surroundings } from './place-service-row.ts'
import { propertiesHere } from './properties-here.ts'
import { providersHere } from './providers-here.ts'
import { rowsOfMap } from './rows-of-map.ts'
import { shopsHere } from './shops-here.ts'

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

const sources = [shopsHere, exchangesHere, peopleHere, propertiesHere, listingsHere, providersHere]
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
  const placeIds = new Set(locationChain(market, locationId).map(({ id }) => id))
  const locationName = locationId ? (findById(market.locations, locationId)?.name ?? '') : ''
  if (map?.locationId && locationId && !placeIds.has(map.locationId)) {
    if (!isLocationWithin(market, map.locationId, locationId)) {
      return {
        mode: 'away',
        placeName: findById(market.locations, map.locationId)?.name ?? map.name,
        partyPlace: position ? 'on the road' : locationName,
        rows: rowsOfMap(table, map, viewer),
      }
    }
  }
  if (position) return { mode: 'road', environment: partyPositionLabel(position) }
  if (!locationId) return { mode: 'nowhere' }
  const around: Surroundings = { table, viewer, groupId, placeIds }
  const rows = sources
    .flatMap((rowsHere) => rowsHere(around))
    .toSorted((a, b) => groupOrder.indexOf(a.group) - groupOrder.indexOf(b.group) || compareNames(a.label, b.label))
  return { mode: 'here', locationName, rows }
}
