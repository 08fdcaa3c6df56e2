import type { z } from '#model/base/schema.ts'
import { type MapSignals, pingMs } from '#contract/maps/map-ping.ts'
import { viewOnlyText } from '#contract/rooms/room-answers.ts'
import type { roomInputs } from '#contract/rooms/room-inputs.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapOpenToActor } from '#model/rules/maps/movement.ts'
import { admitSeat } from './admit-seat.ts'
import { roomOf } from './read-room.ts'
import type { RoomService } from './room-service.ts'

/** Tells the pings on a map to whoever may open it, and takes one from there. */
export async function answerMapSignals(
  service: RoomService,
  { mapId, ping, ...credential }: z.output<typeof roomInputs.mapSignals>,
): Promise<MapSignals> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  const { pings } = service
  const serverNow = Date.now()
  const map = findById(readWorld(room.table.journal.world).maps, mapId)
  const isOpen = map !== undefined && mapOpenToActor(room.table, map, seat)
  if (ping) {
    must(!room.viewOnly, viewOnlyText)
    must(isOpen && ping.mapId === mapId, 'This map is unavailable.')
    pings.add(room.code, { ...ping, seatId: seat.id, createdAt: serverNow, expiresAt: serverNow + pingMs })
  }
  return { pings: isOpen ? pings.of(room.code).filter((each) => each.mapId === mapId) : [], serverNow }
}
