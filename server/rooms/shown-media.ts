import { roomImageRefs } from '#contract/rooms/room-images.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import { mediaOfMap } from '#model/records/world/map-media.ts'
import type { Seat } from './room.ts'
import { fetchTime } from './view-sections.ts'

/** By seat, the map pictures and files that its last views named, each with the time until which the seat gets it. */
const shownIn = remembered((_realm: RealmConditions) => new Map<string, ReadonlyMap<string, number>>())

/** What a map's file goes by here; pictures go by what the view calls them. */
export function mapFile(mapId: string, assetId: string): string {
  return `${mapId} ${assetId}`
}

/** The map pictures and files that a player's seat may have: those of this view, and of its views a moment ago. */
export function shownMedia(seat: Pick<Seat, 'id' | 'role'>, view: CampaignTable): ReadonlyMap<string, number> {
  const seats = shownIn(view.realm)
  const now = Date.now()
  const recent = [...(seats.get(seat.id) ?? [])].filter(([, until]) => until > now)
  const maps = (seat.role === 'player' && view.journal.world?.maps) || []
  const files = maps.flatMap((map) => mediaOfMap(map).map(({ id }) => mapFile(map.id, id)))
  const current = [...roomImageRefs(view), ...files].map((name) => [name, now + fetchTime] as const)
  const shown = new Map([...recent, ...current])
  seats.set(seat.id, shown)
  return shown
}
