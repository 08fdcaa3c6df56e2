import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapAnchor, MapRecord } from '../../records/world/map-record.ts'

/** Of two anchors for one place, the first holds. */
const anchorsByPlace = remembered(
  (anchors: readonly MapAnchor[]) => new Map(anchors.toReversed().map((anchor) => [anchor.locationId, anchor])),
)

/** Where a map shows a location: at its own anchor, else at that of the nearest place around it. */
export function locationAnchor(
  map: Pick<MapRecord, 'anchors'>,
  { journal }: Pick<CampaignTable, 'journal'>,
  locationId: string | null | undefined,
): MapAnchor | undefined {
  if (map.anchors.length === 0) return undefined
  const anchors = anchorsByPlace(map.anchors)
  const around = locationChain(readMarket(journal.market), locationId).toReversed()
  return around.map(({ id }) => anchors.get(id)).find((anchor) => anchor !== undefined)
}
