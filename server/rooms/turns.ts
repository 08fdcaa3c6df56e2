import type { Kysely } from 'kysely'
import { seatInSentence } from '#contract/rooms/seat-in-sentence.ts'
import { findById } from '#model/base/index-of-id.ts'
import { isForAnyTurn } from '#model/commands/define-command.ts'
import { commandDefinition } from '#model/engine/vocabulary.ts'
import type { Schema } from '../database/schema.ts'
import { currentStatus } from '../staff/standing.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { SentCommand } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { isPlayable, seated } from './seats.ts'

export function seatOnTurn({ seats, turnSeatId }: Room): Seat | undefined {
  return findById(seats, turnSeatId)
}

/** Whether a seat may act now. */
export function mayAct({ live, turnSeatId }: Room, { id }: Seat): boolean {
  return live === 1 || turnSeatId === id
}

/** Refuses what has to wait for the seat's turn. */
export function assertTurn(room: Room, seat: Seat, commands: readonly SentCommand[], endTurn = false): void {
  const needsTurn = endTurn || commands.some(({ command }) => !isForAnyTurn(commandDefinition(command), seat))
  if (needsTurn && !mayAct(room, seat))
    throw new HttpRefusal(400, `It is ${seatInSentence(seatOnTurn(room)?.name ?? '')}'s turn.`)
}

/**
 * Ends a turn: the DM's comes first, then the players' as they joined, and around again. Whose turn the DM took has it again,
 * or whoever comes next where that player has left. Nobody waits for an account that the staff has restricted, nor for whoever
 * has nobody to play any more.
 */
export async function passTurn(db: Kysely<Schema>, room: Room): Promise<Room> {
  const last = findById(room.seats, room.interruptedSeatId) ?? seatOnTurn(room)
  const restricted = await db
    .selectFrom('seat')
    .innerJoin('user', 'user.id', 'seat.userId')
    .select('seat.id')
    .where('seat.code', '=', room.code)
    .where(currentStatus(), '!=', 'active')
    .execute()
  const order = seated(room).filter(
    ({ id, role, purseId }) => !findById(restricted, id) && (role === 'dm' || isPlayable(room, purseId)),
  )
  const others = order.filter(({ id }) => id !== room.turnSeatId)
  const next =
    findById(others, room.interruptedSeatId) ??
    others.find(({ place }) => place > (last?.place ?? -1)) ??
    others[0] ??
    seated(room)[0]
  return { ...room, turn: room.turn + 1, turnSeatId: next?.id ?? '', interruptedSeatId: '' }
}
