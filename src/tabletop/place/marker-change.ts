import { reportCommand } from '#ledger/run.ts'
import type { MapMarker } from '#model/records/world/map-record.ts'

/** The command that changes a marker of a map or, with null, removes it. */
export const changeMarker = (mapId: string, before: MapMarker, marker: MapMarker | null) => ({
  kind: 'map-marker' as const,
  mapId,
  markerId: before.id,
  before,
  marker,
})

/** The same marker, hidden from players if they saw it, and the other way round. */
export const turnedMarker = (marker: MapMarker): MapMarker => ({
  ...marker,
  visibility: marker.visibility === 'dm' ? 'party' : 'dm',
})

/** Takes a marker off its map, with a way back: it may say more than its name. */
export function removeMarker(mapId: string, marker: MapMarker): void {
  const undo = () => void reportCommand({ ...changeMarker(mapId, marker, marker), before: null }, {})
  void reportCommand(changeMarker(mapId, marker, null), { text: `${marker.label} removed`, undo })
}
