import type { Transaction } from 'kysely'
import { type RoomResponse, viewOnlyText } from '#contract/rooms/room-answers.ts'
import type { RoomInput } from '#contract/rooms/room-inputs.ts'
import { must, Refusal, refuseFor } from '#model/base/refusal.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import { goesAlone } from '#model/commands/define-command.ts'
import { commandDefinition } from '#model/engine/vocabulary.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal, refuseBusy } from '../http-refusal.ts'
import { admitSeat, seatIn } from './admit-seat.ts'
import { applyForSeat } from './apply-for-seat.ts'
import { newArchives } from './archives.ts'
import { assertDraftFits, draftOf, withDraft, withoutCommands } from './drafts.ts'
import { withoutUnknown } from './known-commands.ts'
import { unreadTallies } from '#model/rules/treasure/fairness/loot-tally.ts'
import { readTurnState } from './map-combat.ts'
import { findLinkedSessions, hasUnreadLines, readArchives, readLines, withSessions } from './read-archives.ts'
import { batchHash, isRepeatedBatch, notYetDone, readCommands, type SentCommand, writeReceipts } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { roomAnswer } from './room-answer.ts'
import type { RoomService } from './room-service.ts'
import type { RoomChange } from './store/open-rooms.ts'
import type { StoredRoom } from './store/stored-room.ts'
import { assertTurn, passTurn } from './turns.ts'

const mostStaged = 500

type Batch = RoomInput<'submit'>

export async function submitBatch(service: RoomService, input: Batch): Promise<RoomResponse> {
  const { room, seat, done } = await applyBatch(service, input).catch(refuseForGood)
  return roomAnswer(service, room, seat, input, done)
}

/** A device takes back what was refused for its own sake, and keeps what only came at the wrong moment. */
function refuseForGood(error: unknown): never {
  throw error instanceof Refusal && !(error instanceof HttpRefusal) ? new HttpRefusal(409, error.message) : error
}

/** Does what a seat asks for, all of it or nothing, and once: what was done before is answered as done. */
export async function applyBatch(
  service: RoomService,
  input: Pick<Batch, 'code' | 'token' | 'batchId' | 'commands' | 'ages' | 'endTurn' | 'stage'>,
): Promise<{ room: StoredRoom; seat: Seat; done: string[] }> {
  const caller = await admitSeat(service, input)
  const commands = readCommands(input.commands, input.ages)
  const batch = { batchId: input.batchId, hash: batchHash(commands) }
  let done = commands
  const readsArchives = commands.some(({ command }) => commandDefinition(command)?.readsArchives?.(command))
  if (readsArchives) await readArchives(service, caller)
  await readLines(service, caller, commands)
  const sessions = await findLinkedSessions(service, caller, commands)

  const change: RoomChange = async (before, transaction) => {
    const seat = seatIn(before, caller)
    // Another process may have ended a session since.
    if (readsArchives && seat.role === 'dm' && unreadTallies(before.table).length > 0) refuseBusy()
    if (seat.role === 'dm' && hasUnreadLines(before, commands)) refuseBusy()
    if (await isRepeatedBatch(transaction, seat, batch)) return before
    const open = await notYetDone(transaction, seat, commands)
    if (open.length === 0 && !input.endTurn) return before
    if (before.viewOnly && seat.role !== 'dm') throw new HttpRefusal(400, viewOnlyText)
    assertTurn(before, seat, open, input.endTurn)
    if (seat.role === 'player') assertAlone(commands)
    const room = await withoutUnknown(transaction, withSessions(before, sessions), seat)
    const turnState = await readTurnState(transaction, room)
    // What needs no turn has no end of one to wait for, nor has anything once the DM has let everybody act at once.
    if (input.stage && room.turnSeatId === seat.id && !room.live) {
      done = commands.filter((command) => !open.includes(command))
      return stage(transaction, room, seat, open, turnState)
    }
    const table = applyForSeat(room, seat, open, turnState)
    const playedSince = newArchives(room.table, table).length > 0 ? 0 : 1
    await writeReceipts(transaction, before, seat, batch, open)
    const after = withoutCommands({ ...room, table, playedSince }, seat, commands)
    if (!input.endTurn || room.live) return after
    // What another device of the seat has just done belongs to the turn, too: left behind, it would hold up the DM.
    if (draftOf(after, seat).length > 0) refuseBusy()
    return passTurn(transaction, after)
  }
  const room = await service.rooms.change(caller.code, change, (before, after) => {
    const seat = seatIn(after, caller)
    if (seat.role === 'player') service.growthMeter.count(seat, before, after)
  })
  return { room, seat: seatIn(room, caller), done: done.map(({ id }) => id) }
}

/** Beside something that only luck allows, dice that fell badly would be refused with it, and could be thrown again. */
function assertAlone(commands: readonly SentCommand[]): void {
  if (commands.length > 1) for (const { command } of commands) refuseFor(goesAlone(commandDefinition(command), command))
}

/**
 * Keeps commands for the end of the seat's turn, with those that another of its devices left. They are tried on the
 * campaign, so that nobody plays on with what will be refused.
 */
async function stage(
  transaction: Transaction<Schema>,
  room: Room,
  seat: Seat,
  commands: readonly SentCommand[],
  turnState: ApplyOptions,
): Promise<Room> {
  const before = draftOf(room, seat)
  const draft = readCommands([...before, ...commands.map(({ sent }) => sent)])
  must(draft.length <= mostStaged, 'Submit your pending actions before adding more.')
  applyForSeat(room, seat, draft, { staged: true, ...turnState })
  const sent = draft.map((command) => command.sent)
  if (sent.length === before.length) return room
  await assertDraftFits(transaction, room, seat, sent)
  return withDraft(room, seat, sent)
}
