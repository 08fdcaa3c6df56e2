/*
 * Stores short-lived pings in the database and answers a request with those still running on one
 * map. The request is admitted to a seat first, and a ping that it brings is stored before the
 * list is read, so the same answer can hold it. One reading of the clock dates the new ping,
 * decides what has expired and goes back as serverNow. What was read is then filtered for the
 * seat.
 */
import type { Kysely } from 'kysely'
import { type MapPing, type MapSignals, pingMs } from '#contract/maps/map-ping.ts'
import { viewOnlyText } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { mapOpenToActor } from '#model/rules/maps/movement.ts'
import { secretPeopleFor } from '#model/rules/party/secret-people.ts'
import type { Schema } from '../database/schema.ts'
import { admitSeat, roomOf } from './admit-seat.ts'
import type { Room, Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { viewOf } from './seat-view.ts'
import { actorOf } from './seats.ts'

/** Tells the pings on a map to whoever may open it, and takes one from there. */
export async function answerMapSignals(
  service: RoomService,
  { mapId, ping, ...credential }: RoomInput<'mapSignals'>,
): Promise<MapSignals> {
  const { room, seat } = await roomOf(service, await admitSeat(service, credential))
  const { db } = service
  const { code } = room
  const serverNow = Date.now()
  const map = findById(readWorld(room.table.journal.world).maps, mapId)
  // A closed or unknown map gives a mere reader an empty list, but refuses whoever sends a ping.
  const isOpen = map !== undefined && mapOpenToActor(room.table, map, seat)
  if (ping) {
    must(!room.viewOnly, viewOnlyText)
    must(isOpen && ping.mapId === mapId, 'This map is unavailable.')
    // Seat and times are spread last, so they win over the same fields in what was sent.
    await addPing(db, code, { ...ping, seatId: seat.id, createdAt: serverNow, expiresAt: serverNow + pingMs })
  }
  const pings = isOpen ? await pingsOn(db, code, mapId, serverNow) : []
  return { pings: pings.filter(isToldTo(room, seat, mapId)), serverNow }
}

/** What a group that keeps its ways to itself shows on a map is for whoever stands there, too. */
function isToldTo(room: Room, seat: Seat, mapId: string): (ping: MapPing) => boolean {
  const secret = secretPeopleFor(room.table, actorOf(room, seat))
  if (secret.size === 0) return () => true
  // Looks at the map as this seat sees it; one that is missing there counts as having no tokens.
  const { tokens = [] } = findById(readWorld(viewOf(room, seat).journal.world).maps, mapId) ?? {}
  const isHere = tokens.some(({ kind, entityId }) => kind === 'character' && entityId === seat.purseId)
  return ({ seatId }) => isHere || !secret.has(findById(room.seats, seatId)?.purseId ?? '')
}

const mostOfSeat = 20

/** Keeps a ping where every server of the room finds it, and of each seat only the newest. */
async function addPing(db: Kysely<Schema>, code: string, ping: MapPing): Promise<void> {
  const { id, seatId, createdAt, expiresAt } = ping
  const row = { code, id, seatId, expiresAt, ping: JSON.stringify(ping) }
  await db
    .insertInto('mapPing')
    .values(row)
    // Sent again, it is the same; and nobody takes away what others show.
    .onConflict((conflict) => conflict.doNothing())
    .execute()
  // The latest expiry is also the latest ping, as each lasts pingMs from its arrival.
  const newest = db
    .selectFrom('mapPing')
    .select('id')
    .where('code', '=', code)
    .where('seatId', '=', seatId)
    .orderBy('expiresAt', 'desc')
    .limit(mostOfSeat)
  // Expired pings go whoever sent them, while surplus ones go only from this seat. This runs after
  // the insert, so the new ping counts among the twenty.
  await db
    .deleteFrom('mapPing')
    .where('code', '=', code)
    .where((is) =>
      is.or([is('expiresAt', '<=', createdAt), is.and([is('seatId', '=', seatId), is('id', 'not in', newest)])]),
    )
    .execute()
}

async function pingsOn(db: Kysely<Schema>, code: string, mapId: string, now: number): Promise<MapPing[]> {
  const rows = await db
    .selectFrom('mapPing')
    .select('ping')
    .where('code', '=', code)
    .where('expiresAt', '>', now)
    .orderBy('expiresAt')
    .execute()
  const pings = rows.map(({ ping }): MapPing => JSON.parse(ping))
  // The row has no column for the map, which stands only in the JSON, so the choice is made here.
  return pings.filter((ping) => ping.mapId === mapId)
}
