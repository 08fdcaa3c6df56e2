import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { locationChain } from '../../records/places/location-chain.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { MapAnchor, MapRecord } from '../../records/world/map-record.ts'

type MapPlaces = Pick<MapRecord, 'anchors' | 'connected'>

/** Where the places of a map lie: at a pin of their own, else at their anchor. */
function anchorsOf({ anchors, connected }: MapPlaces, isForDm: boolean): readonly MapAnchor[] {
  const pinned = (connected?.placements ?? []).flatMap(({ record, visibility, x, y }) =>
    record.kind === 'location' && (isForDm || visibility === 'party') ? [{ locationId: record.id, x, y }] : [],
  )
  const isPinned = ({ locationId }: MapAnchor) => pinned.some((pin) => pin.locationId === locationId)
  return pinned.length === 0 ? anchors : [...pinned, ...anchors.filter((anchor) => !isPinned(anchor))]
}

/** Those to which one can travel: everybody reads where a journey leads, and of some pins only the DM knows. */
export const placeAnchors = remembered((map: MapPlaces) => anchorsOf(map, false))

/** Of two anchors for one place, the first holds. */
const anchorsByPlace = remembered(
  (map: MapPlaces) =>
    new Map(
      anchorsOf(map, true)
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
