import type { SeatCredential } from '#contract/rooms/room-answers.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { seatToken } from './credentials.ts'
import type { Room, Seat } from './room.ts'
import type { RoomService } from './room-service.ts'
import { seated } from './seats.ts'
import type { StoredRoom } from './store/stored-room.ts'

/** The seat that an account has in a room, with the secret that speaks for it. */
export interface AccountSeat {
  credential: SeatCredential
  room: StoredRoom
  seat: Seat
}

/** Whoever has no seat hears the same of every campaign, or they could be found by asking. */
export function refuseCampaign(): never {
  throw new HttpRefusal(403, 'Your account has no seat in this campaign. Refresh the page.')
}

/** An account's seats in all rooms that are open, or in one of them; one after the other, since each has its campaign. */
export async function* accountSeats(service: RoomService, userId: string, code?: string): AsyncGenerator<AccountSeat> {
  const { db, hash, rooms } = service
  const open = db
    .selectFrom('seat')
    .innerJoin('room', 'room.code', 'seat.code')
    .select(['seat.id', 'seat.code', 'seat.version', 'room.revision'])
    .where('seat.userId', '=', userId)
    .where('seat.status', '=', 'seated')
    .where('room.closed', '=', 0)
    .orderBy('seat.since', 'desc')
  const found = await (code === undefined ? open : open.where('seat.code', '=', code)).execute()
  for (const each of found) {
    const room = await rooms.read(each.code, each.revision)
    // Somebody may just have left.
    const seat = room.closed
      ? undefined
      : seated(room).find(({ id, version }) => id === each.id && version === each.version)
    if (seat) yield { credential: { code: each.code, token: seatToken(hash, each) }, room, seat }
  }
}

export async function findAccountSeat(
  service: RoomService,
  userId: string,
  code: string,
): Promise<AccountSeat | undefined> {
  for await (const seat of accountSeats(service, userId, code)) return seat
  return undefined
}

export async function accountSeat(service: RoomService, userId: string, code: string): Promise<AccountSeat> {
  return (await findAccountSeat(service, userId, code)) ?? refuseCampaign()
}

interface AssignedCharacter {
  id: string
  userId: string
  purseId: string
}

/** The purse that plays a character of an account, for as long as both belong together. */
export function assignedPurse(room: Room, { id, userId, purseId }: AssignedCharacter): Purse | undefined {
  const seat = room.closed ? undefined : seated(room).find((each) => each.userId === userId)
  const purse = seat && (seat.role === 'dm' || seat.purseId === purseId) && findById(room.table.purses, purseId)
  return purse && purse.profileId === id ? purse : undefined
}
