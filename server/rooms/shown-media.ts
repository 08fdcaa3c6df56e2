import { isRoomImageRef } from '#contract/rooms/room-images.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import { mediaOfMap } from '#model/records/world/map-media.ts'
import { redactedMapImage } from '#model/view/world/player-map-view.ts'
import type { Seat } from './room.ts'
import { fetchTime } from './view-sections.ts'

interface ShownFile {
  /** Until when the seat gets it. */
  until: number
  /** The map that it is the whole picture of. */
  wholeOf?: string
}

/** By seat, the map pictures and files that its last views named. */
const shownIn = remembered((_realm: RealmConditions) => new Map<string, ReadonlyMap<string, ShownFile>>())

/** What a map's file goes by here; pictures go by what the view calls them. */
export function mapFile(mapId: string, assetId: string): string {
  return `${mapId} ${assetId}`
}

/**
 * The map pictures and files that a player's seat may have: those of this view, and of its views a moment ago. Of a map
 * that has just been covered, a download of the whole picture ends there and then.
 */
export function shownMedia(seat: Pick<Seat, 'id' | 'role'>, view: CampaignTable): ReadonlyMap<string, ShownFile> {
  const seats = shownIn(view.realm)
  const now = Date.now()
  const maps = view.journal.world?.maps ?? []
  const covered = new Set(maps.flatMap(({ id, image }) => (image === redactedMapImage ? id : [])))
  const recent = [...(seats.get(seat.id) ?? [])].filter(
    ([, { until, wholeOf }]) => until > now && (wholeOf === undefined || !covered.has(wholeOf)),
  )
  const current = maps.flatMap((map) => {
    const file = { until: now + fetchTime, ...(!covered.has(map.id) && { wholeOf: map.id }) }
    const files = seat.role === 'player' ? mediaOfMap(map).map(({ id }) => mapFile(map.id, id)) : []
    return [...(isRoomImageRef(map.image) ? [map.image] : []), ...files].map((name) => [name, file] as const)
  })
  const shown = new Map([...recent, ...current])
  seats.set(seat.id, shown)
  return shown
}
