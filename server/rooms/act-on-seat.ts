import { randomUUID } from 'node:crypto'
import type { Transaction } from 'kysely'
import type { RoomResponse } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { findById } from '#model/base/index-of-id.ts'
import { attempt, must, refuse } from '#model/base/refusal.ts'
import { zoneVoterLeft } from '#model/commands/groups/zone-requests.ts'
import { withTalkOf } from '#model/rules/journal/keep-talk.ts'
import { runCommand } from '../campaign-work.ts'
import type { Schema } from '../database/schema.ts'
import { admitSeat, seatIn } from './admit-seat.ts'
import { assertNoDrafts, draftOf, setDraftAside, withDraft } from './drafts.ts'
import { withRenamed } from './join-room.ts'
import { noteTakenBack } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { roomAnswer } from './room-answer.ts'
import type { RoomService } from './room-service.ts'
import { actorOf, assertDm, departed, playerSeatsOf, withSeat } from './seats.ts'
import { passTurn, seatOnTurn } from './turns.ts'

type Input = RoomInput<'seat'>
type SeatAction = (room: Room, seat: Seat, transaction: Transaction<Schema>, input: Input) => Room | Promise<Room>

/** What a seat does with itself. */
const ownActions = {
  async discard(room, seat, transaction) {
    const draft = draftOf(room, seat)
    if (draft.length === 0) return room
    await noteTakenBack(transaction, room, seat, draft)
    return withDraft(room, seat, [])
  },
  leave: (room, seat, transaction) => withoutPlayer(transaction, room, seat, 'left'),
} satisfies Record<string, SeatAction>

/** What the DM does with the seats of others. */
const dmActions = {
  invite(room, seat) {
    must(
      departed(room).includes(seat) && seat.status !== 'banned',
      'Only somebody who is gone needs a fresh invitation.',
    )
    // Whoever wasn't sent away may still come back by the secret that their old device has.
    return withSeat(room, { ...seat, invited: 1, version: seat.version + Number(seat.status === 'kicked') })
  },
  async start(room, seat, transaction) {
    must(!room.live && seat.status === 'seated', 'Only somebody at the table can have a turn, in Turn-based mode.')
    const interrupted = seatOnTurn(room)
    if (interrupted?.id === seat.id) return room
    const left = interrupted ? await setDraftAside(transaction, room, interrupted) : room
    const interruptedSeatId = seat.role === 'dm' ? (interrupted?.id ?? '') : ''
    return { ...left, turn: room.turn + 1, turnSeatId: seat.id, interruptedSeatId }
  },
  permission: (room, seat, _, { allowParty }) => withSeat(room, { ...seat, allowParty: allowParty ? 1 : 0 }),
  async release(room, seat, transaction, { isSamePlayer }) {
    const left = await withoutPlayer(transaction, room, seat, 'released')
    const released = findById(left.seats, seat.id)
    return left !== room && released && isSamePlayer ? withSeat(left, { ...released, invited: 1 }) : left
  },
  kick: async (room, seat, transaction) => withNewLink(room, await withoutPlayer(transaction, room, seat, 'kicked')),
  async ban(room, seat, transaction) {
    const left = await setDraftAside(transaction, room, seat)
    return withNewLink(room, await withoutPlayer(transaction, left, seat, 'banned'))
  },
} satisfies Record<string, SeatAction>

export async function actOnSeat(service: RoomService, input: Input): Promise<RoomResponse | null> {
  const caller = await admitSeat(service, input)
  const { action } = input
  const room = await service.rooms.change(caller.code, (before, transaction) => {
    const seat = seatIn(before, caller)
    if (action === 'discard' || action === 'rename' || action === 'leave') {
      must(input.seatId === seat.id, 'Only this seat itself can do that.')
      if (action === 'rename') return withRenamed(service, transaction, before, { seat, ...input })
      return ownActions[action](before, seat, transaction)
    }
    assertDm(seat)
    const other = findById(before.seats, input.seatId) ?? refuse('This seat is gone. Refresh the page.')
    return dmActions[action](before, other, transaction, input)
  })
  return action === 'leave' ? null : roomAnswer(service, room, seatIn(room, caller), input)
}

/** Frees a player's character, and ends the turn that the player may have had. Whoever is gone already stays gone. */
export async function withoutPlayer(
  transaction: Transaction<Schema>,
  room: Room,
  seat: Seat,
  status: Seat['status'],
): Promise<Room> {
  must(seat.role === 'player', 'The DM keeps this seat for as long as the room is open.')
  if (seat.status !== 'seated') return room
  assertNoDrafts(room, [seat])
  const table = withTalkOf(room.table, seat)
  // Who leaves between sessions isn't there for the next one.
  const since = room.viewOnly ? seat.since : Date.now()
  const left = withoutVoter(withSeat({ ...room, table }, { ...seat, status, since, version: seat.version + 1 }), seat)
  return room.live || room.turnSeatId !== seat.id ? left : passTurn(transaction, left)
}

/** No vote waits for somebody who is gone. */
function withoutVoter(room: Room, { id: seatId }: Seat): Room {
  const dm = room.seats.find(({ role }) => role === 'dm')
  const isAwaited = room.table.journal.world?.zoneRequests?.some(
    ({ status, votes }) => status === 'open' && votes?.some((vote) => vote.seatId === seatId),
  )
  // Between sessions nobody goes anywhere: the next action counts the votes.
  if (!dm || !isAwaited || room.viewOnly) return room
  const command = { id: randomUUID(), kind: zoneVoterLeft.kind }
  const options = { source: 'server', playerSeats: playerSeatsOf(room) } as const
  const table = attempt(() => runCommand(room.table, actorOf(room, dm), zoneVoterLeft, command, options))
  // Leaving must always be possible.
  return typeof table === 'string' ? room : { ...room, table }
}

/** Whoever was sent away may still have the old link. Those who sit at the table play on. */
function withNewLink(before: Room, room: Room): Room {
  return room.seats === before.seats ? room : { ...room, sessionId: randomUUID() }
}
