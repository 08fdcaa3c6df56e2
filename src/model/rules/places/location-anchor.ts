import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapAnchor, MapRecord } from '../../records/world/map-record.ts'

const parentIds = remembered(
  (locations: readonly MarketLocation[]) => new Map(locations.map(({ id, parentId }) => [id, parentId])),
)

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
  // A map is asked for every record of the campaign.
  const parents = parentIds(readMarket(journal.market).locations)
  const anchors = anchorsByPlace(map.anchors)
  const seen = new Set<string>()
  let next = locationId
  while (next && parents.has(next) && !seen.has(next)) {
    const anchor = anchors.get(next)
    if (anchor) return anchor
    seen.add(next)
    next = parents.get(next)
  }
  return undefined
}
