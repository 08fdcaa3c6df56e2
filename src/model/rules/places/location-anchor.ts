import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapAnchor, MapRecord } from '../../records/world/map-record.ts'

type MapPlaces = Pick<MapRecord, 'anchors' | 'connected'>

/** Where the places of a map lie: at a pin of their own, else at their anchor. */
export const placeAnchors = remembered(({ anchors, connected }: MapPlaces): readonly MapAnchor[] => {
  const pinned = (connected?.placements ?? []).flatMap(({ record, x, y }) =>
    record.kind === 'location' ? [{ locationId: record.id, x, y }] : [],
  )
  const isPinned = ({ locationId }: MapAnchor) => pinned.some((pin) => pin.locationId === locationId)
  return pinned.length === 0 ? anchors : [...pinned, ...anchors.filter((anchor) => !isPinned(anchor))]
})

/** Of two anchors for one place, the first holds. */
const anchorsByPlace = remembered(
  (map: MapPlaces) =>
    new Map(
      placeAnchors(map)
        .toReversed()
        .map((anchor) => [anchor.locationId, anchor]),
    ),
)

/** Where a map shows a location: at its own anchor, else at that of the nearest place around it. */
export function locationAnchor(
  map: MapPlaces,
  { journal }: Pick<CampaignTable, 'journal'>,
  locationId: string | null | undefined,
): MapAnchor | undefined {
  const anchors = anchorsByPlace(map)
  if (anchors.size === 0) return undefined
  const around = locationChain(readMarket(journal.market), locationId).toReversed()
  return around.map(({ id }) => anchors.get(id)).find((anchor) => anchor !== undefined)
}
