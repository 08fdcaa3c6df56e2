import { roomImageRefs } from '#contract/rooms/room-images.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import { fetchTime } from './view-sections.ts'

/** By seat, the map pictures that its last views named, each with the time until which the seat gets it. */
const shownIn = remembered((_realm: RealmConditions) => new Map<string, ReadonlyMap<string, number>>())

/** The map pictures that a seat may have: those of this view, and of its views a moment ago. */
export function shownImages(seatId: string, view: CampaignTable): ReadonlyMap<string, number> {
  const seats = shownIn(view.realm)
  const now = Date.now()
  const recent = [...(seats.get(seatId) ?? [])].filter(([, until]) => until > now)
  const current = roomImageRefs(view).map((ref) => [ref, now + fetchTime] as const)
  const shown = new Map([...recent, ...current])
  seats.set(seatId, shown)
  return shown
}
