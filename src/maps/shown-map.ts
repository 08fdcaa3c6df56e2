import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationChain } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { recordReferenceKey } from '#model/records/world/record-reference.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { questMapMarkers } from '#model/rules/quests/quest-map.ts'

/** What a link to the maps may ask for. */
export interface MapsAddress {
  map?: string | undefined
  /** A record that some map shows, as `recordReferenceKey` writes it. */
  record?: string | undefined
  /** The id of a quest that some map shows. */
  quest?: string | undefined
}

/** The map that a link asks for. */
export function askedMap(
  table: CampaignTable,
  maps: readonly MapRecord[],
  { map: mapId = '', record, quest: questId }: MapsAddress,
): MapRecord | undefined {
  const isQuestShown = (map: MapRecord) =>
    questMapMarkers(table, map, { role: 'dm' }).some(({ quest }) => quest.id === questId)
  return (
    findById(maps, mapId) ??
    (record ? maps.find((map) => showsRecord(map, record)) : undefined) ??
    (questId ? maps.find(isQuestShown) : undefined)
  )
}

/** The map that opens by itself: the table's scene, or the one for where the party is. */
export function usualMap({ journal }: CampaignTable, maps: readonly MapRecord[]): MapRecord | undefined {
  const { tabletop, partyPosition } = readWorld(journal.world)
  const market = readMarket(journal.market)
  const around = locationChain(market, market.currentLocationId).toReversed()
  return (
    findById(maps, tabletop?.activeMapId ?? '') ??
    findById(maps, partyPosition?.mapId ?? '') ??
    around.map(({ id }) => maps.find((map) => map.locationId === id)).find((map) => map !== undefined) ??
    maps.find((map) => map.locationId === null) ??
    maps[0]
  )
}

function showsRecord({ connected, anchors }: MapRecord, key: string): boolean {
  return (
    (connected?.placements.some(({ record }) => recordReferenceKey(record) === key) ?? false) ||
    anchors.some(({ locationId }) => `location:${locationId}` === key)
  )
}
