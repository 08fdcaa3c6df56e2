import type { Kysely, SqlBool } from 'kysely'
import { roomClosedText, type SeatCredential, seatSinceBackup } from '#contract/rooms/room-answers.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { currentStatus } from '../staff/standing.ts'
import { claimedSeatId, sameSecret, seatToken, signedVersion } from './credentials.ts'
import type { Room, Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { withSeat } from './seats.ts'
import type { StoredRoom } from './store/stored-room.ts'

/** A seat whose secret was right, and its room as it is stored at this moment. */
export type Caller = Pick<Seat, 'id' | 'code' | 'version' | 'status' | 'called' | 'userId'> &
  Pick<StoredRoom, 'revision' | 'sessionId' | 'encounterActive' | 'closed'> & {
    /** How much was rolled in the room; null where nothing was. */
    rolls: number | null
    /** Whether an encounter that the room keeps is being played, but for one that the DM keeps from the players. */
    isFighting: SqlBool
  }

/** Whoever has no seat hears the same for every code, or codes could be found by asking. */
export function refuseStranger(): never {
  throw new HttpRefusal(403, 'This browser is not seated at that table.')
}

export function refuseClosed(): never {
  throw new HttpRefusal(403, roomClosedText)
}

/** Finds the seat that a credential speaks for. One row by its key is all that an unchanged room costs. */
export async function findSeat({ db, hash }: RoomService, { code, token }: SeatCredential): Promise<Caller> {
  const caller = await db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .leftJoin('rollCount', 'rollCount.code', 'seat.code')
    .leftJoin('user', 'user.id', 'seat.userId')
    .select(['seat.id', 'seat.code', 'seat.version', 'seat.status', 'seat.called', 'seat.userId'])
    .select(['room.revision', 'room.sessionId', 'room.encounterActive', 'room.closed', 'rollCount.rolls'])
    .select(currentStatus().as('accountStatus'))
    .select((of) =>
      of
        .exists(
          of
            .selectFrom('encounter')
            .select('id')
            .whereRef('encounter.code', '=', 'seat.code')
            .whereRef('encounter.id', '!=', 'room.hiddenEncounterId')
            .where('status', '=', 'active'),
        )
        .as('isFighting'),
    )
    .where('seat.id', '=', claimedSeatId(token))
    .where('seat.code', '=', code)
    .executeTakeFirst()
  if (!caller || !sameSecret(token, seatToken(hash, caller))) {
    await refuseIfOlder(db, caller, signedVersion(hash, { code, token }), code)
    refuseStranger()
  }
  if (caller.userId && caller.accountStatus !== 'active')
    throw new HttpRefusal(403, 'This campaign seat belongs to a restricted account.')
  return caller
}

/**
 * A server that was set back to an earlier copy of its data lacks what it gave since then. That ends no seat: its owner may
 * still bring back the newer data. No room and no secret of a seat is ever forgotten otherwise.
 */
async function refuseIfOlder(
  db: Kysely<Schema>,
  seat: Pick<Caller, 'version'> | undefined,
  signed: number | undefined,
  code: string,
): Promise<void> {
  if (signed === undefined || (seat && signed <= seat.version)) return
  if (!seat && (await db.selectFrom('room').select('code').where('code', '=', code).executeTakeFirst())) return
  throw new HttpRefusal(500, seatSinceBackup)
}

/** The same for whoever wants to go on: not in a room that is closed, or from a seat that is gone. */
export async function admitSeat(service: RoomService, credential: SeatCredential): Promise<Caller> {
  const caller = await findSeat(service, credential)
  if (caller.closed) refuseClosed()
  if (caller.status !== 'seated') refuseStranger()
  return caller
}

/** The same in a room that is read, or held by the lock of a change: it may have moved on since the seat was admitted. */
export function seatIn(room: Room, { id, version }: Pick<Seat, 'id' | 'version'>): Seat {
  const seat = room.seats.find((one) => one.id === id)
  if (room.closed) refuseClosed()
  if (seat?.status !== 'seated' || seat.version !== version) refuseStranger()
  return seat
}

/** The caller's room as it is now, and the seat in it. */
export async function roomOf({ rooms }: RoomService, caller: Caller): Promise<{ room: StoredRoom; seat: Seat }> {
  const { code, revision, called } = caller
  // From its first call on, a seat is known to have reached its device, and nobody else gets it.
  const room = called
    ? await rooms.read(code, revision)
    : await rooms.change(code, (before) => withSeat(before, { ...seatIn(before, caller), called: 1 }))
  return { room, seat: seatIn(room, caller) }
}
