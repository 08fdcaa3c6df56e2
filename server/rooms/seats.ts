import { findById } from '#model/base/index-of-id.ts'
import type { Actor } from '#model/records/actor.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import type { Room, Seat } from './room.ts'

/** Everybody who sits at the table, in the order of turns. */
export function seated({ seats }: Pick<Room, 'seats'>): Seat[] {
  return seats.filter(({ status }) => status === 'seated')
}

/** Those who left, or had to, while the room was open. */
export function departed({ seats }: Pick<Room, 'seats'>): Seat[] {
  return seats.filter(({ status }) => status !== 'seated' && status !== 'ended')
}

/** The room with a seat as it is now. */
export function withSeat<R extends Pick<Room, 'seats'>>(room: R, seat: Seat): R {
  const others = room.seats.filter(({ id }) => id !== seat.id)
  return { ...room, seats: [...others, seat].toSorted((a, b) => a.place - b.place) }
}

/** The purses that a player acts for: the own character, and the party's funds where the DM allows it. */
export function pursesOf({ table }: Pick<Room, 'table'>, { role, purseId, allowParty }: Seat): string[] {
  if (role === 'dm') return []
  return [purseId, ...(allowParty ? partyFunds(table).map(({ id }) => id) : [])]
}

export function actorOf(room: Pick<Room, 'table'>, seat: Seat): Actor {
  return { id: seat.id, name: seat.name, role: seat.role, purseIds: pursesOf(room, seat) }
}

/** The name of the seat whose turn it is. */
export function whoseTurn({ seats, turnSeatId }: Room): string {
  return findById(seats, turnSeatId)?.name ?? ''
}

/** Whether a seat may act now. */
export function mayAct({ live, turnSeatId }: Room, { id }: Seat): boolean {
  return live === 1 || turnSeatId === id
}
