import { randomUUID } from 'node:crypto'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import type { Actor } from '#model/records/actor.ts'
import { askDmForAbsent } from '#model/engine/steps/ask-dm-for-absent.ts'
import { playerAnswersFor } from '#model/rules/party/character-placement.ts'
import { pursesOfPlayer } from '#model/rules/party/party-funds.ts'
import type { Room, Seat } from './room.ts'

/** Everybody who sits at the table, in the order of turns. */
export function seated({ seats }: Pick<Room, 'seats'>): Seat[] {
  return seats.filter(({ status }) => status === 'seated')
}

/** Those who left, or had to, while the room was open. */
export function departed({ seats }: Pick<Room, 'seats'>): Seat[] {
  return seats.filter(({ status }) => status !== 'seated' && status !== 'ended')
}

export function assertDm({ role }: Seat): void {
  must(role === 'dm', 'Only the DM can perform this action.')
}

/** The room with a seat as it is now, and with what somebody who has left or come back makes others wait for. */
export function withSeat(before: Room, seat: Seat): Room {
  const others = before.seats.filter(({ id }) => id !== seat.id)
  const room = { ...before, seats: [...others, seat].toSorted((a, b) => a.place - b.place) }
  return { ...room, table: askDmForAbsent(room.table, { options: { playerSeats: playerSeatsOf(room) } }) }
}

/** Whether a player can have a character: it is there, and the DM neither plays nor hides it. */
export function isPlayable({ table }: Pick<Room, 'table'>, purseId: string): boolean {
  const purse = findById(table.purses, purseId)
  return purse !== undefined && playerAnswersFor(table, purse)
}

export const pursesOf = ({ table }: Pick<Room, 'table'>, { role, purseId, allowParty }: Seat): string[] =>
  role === 'dm' ? [] : pursesOfPlayer(table, purseId, allowParty === 1)

/** The players at the table, with whom they act for: votes wait for them. */
export function playerSeatsOf(room: Room): NonNullable<ApplyOptions['playerSeats']> {
  const players = seated(room).filter(({ role }) => role === 'player')
  return players.map((player) => ({ id: player.id, purseIds: pursesOf(room, player) }))
}

export function actorOf(room: Pick<Room, 'table'>, seat: Seat): Actor {
  const { id, name, role, userId } = seat
  return { id, name, role, purseIds: pursesOf(room, seat), ...(userId && { accountId: userId }) }
}

/** A seat that nobody has used yet. */
export function newSeat(seat: Pick<Seat, 'code' | 'place' | 'role' | 'name' | 'userId'> & Partial<Seat>): Seat {
  return {
    id: randomUUID(),
    purseId: '',
    allowParty: 0,
    status: 'seated',
    version: 1,
    invited: 0,
    called: 0,
    since: Date.now(),
    ...seat,
  }
}
