import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapAnchor, MapRecord } from '../../records/world/map-record.ts'

/** Where a map shows a location: at its own anchor, else at that of the nearest place around it. */
export function locationAnchor(
  map: Pick<MapRecord, 'anchors'>,
  { journal }: Pick<CampaignTable, 'journal'>,
  locationId: string | null | undefined,
): MapAnchor | undefined {
  for (const { id } of locationChain(readMarket(journal.market), locationId).toReversed()) {
    const anchor = map.anchors.find((candidate) => candidate.locationId === id)
    if (anchor) return anchor
  }
  return undefined
}
