import { randomId } from '#contract/cryptography.ts'
import { viewOnlyText } from '#contract/rooms/room-answers.ts'
import { must, Refusal } from '#model/base/refusal.ts'
import { countsAtOnce, goesAlone, isForAnyTurn } from '#model/commands/define-command.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { serverNow } from '#platform/server-clock.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { isSeatTakenOver } from '#storage/device/room/last-seats.ts'
import { expectRoomSeat, readRoomSeat, type RoomSeat } from '#storage/device/room/room-seat.ts'
import { sameRoomCommand } from '#storage/device/room/same-room-command.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'
import { type DeviceCommand, withBatchIds, withId } from '#storage/ops/run-command.ts'
import { applyEdit, type CampaignEdit } from '#storage/rules/apply-edit.ts'
import type { ActionContext } from '#storage/state/action-context.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { isCutOff, wayOnWithoutRoom } from '#storage/state/room-link.ts'
import type { CommandOutcome } from '../command-outcome.ts'
import { getRoomState, hasRoomCampaign, markAttention } from '../room-state-store.ts'
import { previewActor } from './apply-answer.ts'
import { type Kept, keepForRoom, type Shown, takeBack, withWaiting } from './keep-for-room.ts'
import { refreshRoom, refreshRoomState } from './refresh-room.ts'
import { commitPending, sendPending, sendWaiting, submitPending, tellRefused, wasSentInVain } from './send-pending.ts'
import { isBusy, isRefusedByRoom, isRefusedForGood, mostPending, submitAlone } from './submit.ts'
import { orWayOut } from './way-out.ts'
import { untilHeldUp, userPatience, withRoomWriteLock } from './write-lock.ts'

/*
 * What this seat does in a room: shown here at once, and sent to the room, which has the last word.
 */

/** Throws when the user has left where the action began. */
type Check = () => void

interface Turn<Outcome> {
  check: Check
  /** Comes before anything is sent, and gives what the user has heard of the action already. */
  begin: () => Promise<Outcome | undefined>
  /** Lets the user go on. What comes of the action after that, somebody else has to tell. */
  tell: (outcome: Outcome) => void
}

interface Action<Outcome> {
  inTurn: (turn: Turn<Outcome>) => Promise<Outcome>
  /** Keeps it for the room, if it can wait: others may hold up this device for long. */
  keep?: ((check: Check) => Promise<Outcome>) | undefined
}

/** Runs an action in its turn among this device's writes, unless the user left where it began. */
function act<Outcome>(context: ActionContext | undefined, { inTurn, keep }: Action<Outcome>): Promise<Outcome> {
  const begun = captureSeatContext()
  const check = () => {
    assertNotPreviewing()
    assertSameSeat(begun)
    if (context) assertSameSeat(context)
  }
  return new Promise((tell, fail) => {
    check()
    let hasBegun = false
    let kept: Promise<Outcome | undefined> | undefined
    let keptAt = 0
    const begin = async () => {
      hasBegun = true
      return kept
    }
    withRoomWriteLock(async () => {
      check()
      const known = await kept
      // Asked once more for each, a silent room would hold up all else for minutes.
      if (known && wasSentInVain(keptAt)) return known
      return inTurn({ check, begin, tell })
    })
      .finally(() => (hasBegun = true))
      .then(tell, fail)
    if (!keep) return
    void untilHeldUp(() => hasBegun).then(async () => {
      if (!(await isCampaignHere()) || hasBegun) return
      // What doesn't fit the campaign as it was last heard of may still fit the newest.
      kept = keep(check).catch(() => undefined)
      const outcome = await kept
      keptAt = performance.now()
      if (outcome) tell(outcome)
    })
  })
}

/**
 * The end of play ends the session that an action began in. Nobody has left then: players hear of the end, and the DM, who
 * may go on, is only held to all else.
 */
function assertSameSeat(begun: ActionContext | SeatContext): void {
  try {
    assertSeatContext(begun)
  } catch (error) {
    const seat = readRoomSeat()
    if (!seat || !('seatId' in begun) || seat.seatId !== begun.seatId) throw error
    assertPlaying(seat)
    if (seat.role !== 'dm') throw error
    assertSeatContext({ ...begun, sessionId: seat.sessionId ?? '' })
  }
}

function assertTurn(): void {
  const { mine, who } = getRoomState()
  must(mine, `It is ${who}'s turn.`)
}

function assertPlaying({ role }: RoomSeat): void {
  must(role === 'dm' || !getRoomState().viewOnly, viewOnlyText)
}

/** Without a connection, nobody can submit anything. */
const orWithoutRoom = (text: string, { role }: RoomSeat) =>
  role === 'dm' && isCutOff() ? `${text} ${wayOnWithoutRoom}` : text

/** Does something in the room. Outcome `pending`: it waits on this device, or for the end of the turn. */
export async function queueRoomCommand(input: DeviceCommand, context?: ActionContext): Promise<CommandOutcome> {
  const command = withId(input)
  const definition = commandDefinition(command)
  const { needsConnection = false } = definition ?? {}
  const alone = goesAlone(definition, command)
  const waits = { status: 'pending', commandId: command.id } as const
  // What players do on a map goes by how it is now; the map tells at once where it failed.
  const isOnMap = definition?.anyTurn === 'players' && expectRoomSeat().role === 'player'
  const mayWait = !alone && !needsConnection && !isOnMap

  /** Pressed again while it waits, it is the same action. */
  const isWaiting = () => {
    const same = expectRoomSeat().pending.find(({ id }) => id === command.id)
    must(
      !same || sameRoomCommand(same, command),
      'This action ID was already used for a different action. Refresh before retrying.',
    )
    return same !== undefined
  }
  const assertAllowed = () => {
    const seat = expectRoomSeat()
    assertPlaying(seat)
    if (!isForAnyTurn(definition, seat)) assertTurn()
    const { length } = seat.pending
    const hasPlace = length < mostPending || withWaiting(seat, command).seat.pending.length === length
    must(hasPlace, orWithoutRoom('Submit your pending actions before adding more.', seat))
  }
  const show = (before: CampaignTable): Shown =>
    input.id !== undefined && commandAlreadyApplied(before, input.id)
      ? { after: before }
      : { after: applyCommand(before, actorNow(), command, { preview: true, arrivedAt: serverNow() }), command }
  const keep = async (check: Check): Promise<CommandOutcome> => {
    if (isWaiting()) return waits
    assertAllowed()
    return (await keepForRoom(show, check)).command ? waits : committed
  }

  return act(context, {
    keep: mayWait ? keep : undefined,
    async inTurn({ check, begin, tell }) {
      const seat = expectRoomSeat()
      if (isWaiting() && !isSeatTakenOver(seat)) return sendKept(waits)
      assertAllowed()
      if (alone) {
        await submitLast(command.id, [command], alone)
        return committed
      }
      const isAnyTurn = isForAnyTurn(definition, seat)
      // One that may join others is only sent where somebody hears it.
      const silence = isAnyTurn ? undefined : await hearNews(seat, check, definition?.joined !== undefined)
      const known = await begin()
      if (known) return sendKept(known)
      if (!isAnyTurn) return deliver(await keepForRoom(show, check), silence, tell)
      try {
        if (countsAtOnce(definition, seat) && getRoomState().mine) await commitPending()
        await submitAlone(command.id, [command])
        return committed
      } catch (error) {
        const { live, mine } = getRoomState()
        // It may be about what this turn has made, such as a quest's giver: the room gets that with the turn's end.
        if (mayWait && !live && mine && seat.pending.length > 0 && isRefusedForGood(error))
          return deliver(await keepForRoom(show, check), undefined, tell)
        if (!mayWait || (error instanceof Refusal && !isBusy(error))) throw error
        const outcome = await keep(check).catch(() => Promise.reject(error))
        markAttention(error)
        return outcome
      }
    },
  })
}

const committed: CommandOutcome = { status: 'committed' }

/** Sends what is made from what the room has: all that waits here counts first. A turn goes on after that. */
const submitLast = (batchId: string, commands: readonly Command[], otherwise: string) =>
  orWayOut(async () => {
    await commitPending()
    must(expectRoomSeat().pending.length === 0, otherwise)
    await submitAlone(batchId, commands)
  })

/** The same for what the room does by itself, such as handing out the loot of an encounter. */
export const sendWhatWaits = () => withRoomWriteLock(commitPending)

/** Sends several commands that only count together. */
export function approveInOneStep(
  batchId: string,
  inputs: readonly DeviceCommand[],
  context?: ActionContext,
): Promise<CommandOutcome> {
  return act(context, {
    async inTurn() {
      assertPlaying(expectRoomSeat())
      assertTurn()
      const commands = withBatchIds(batchId, inputs)
      await submitLast(batchId, commands, 'Submit or discard your pending actions before approving in one step.')
      return committed
    },
  })
}

/** Changes the campaign by hand, as the DM may; the room gets what came of it as one command. */
export function queueDirectEdit<Result>(
  edit: CampaignEdit<Result>,
  context?: ActionContext,
): Promise<CommandOutcome & { result: Result }> {
  const id = randomId()
  const assertAllowed = () => {
    const seat = expectRoomSeat()
    must(
      seat.role === 'dm',
      'Only the DM can directly edit funds and inventory in shared modes. Use Buy, Sell, Give, or Request loan.',
    )
    assertTurn()
    must(seat.pending.length < mostPending, orWithoutRoom('Submit your pending actions first.', seat))
    return seat
  }
  let result: Result
  const show = (before: CampaignTable): Shown => {
    const edited = applyEdit(before, actorNow(), edit, randomId(), serverNow())
    ;({ result } = edited)
    const patch = diffToPatch(before, edited.table)
    return patch.changes.length === 0 ? { after: before } : { after: edited.table, command: withId(patch, id) }
  }
  return act(context, {
    async keep(check) {
      assertAllowed()
      const { command } = await keepForRoom(show, check)
      return { ...(command ? { status: 'pending', commandId: id } : committed), result }
    },
    async inTurn({ check, begin, tell }) {
      const silence = await hearNews(assertAllowed(), check)
      const known = await begin()
      if (known) return sendKept(known)
      const kept = await keepForRoom(show, check)
      return { ...(await deliver(kept, silence, (outcome) => tell({ ...outcome, result }))), result }
    },
  })
}

/**
 * Has an action begin with the room's newest campaign, unless others wait already and `isAsked` is false. Gives why the
 * room can't be reached: the action then begins with what this device last heard, and waits.
 */
async function hearNews(seat: RoomSeat, check: Check, isAsked = false): Promise<unknown> {
  let silence: unknown
  // Where the user went on in another tab, that one has told what waits here as lost.
  if (seat.pending.length === 0 || isAsked || isSeatTakenOver(seat)) {
    try {
      await refreshRoomState(true)
    } catch (error) {
      if ((error instanceof Refusal && !isBusy(error)) || !(await isCampaignHere())) throw error
      silence = error
    }
  }
  check()
  return silence
}

/** Without its campaign, nothing that is done on this device could be shown. */
const isCampaignHere = () => readCampaign().then(hasRoomCampaign, () => false)

const actorNow = () => previewActor(expectRoomSeat(), getRoomState().seats)

/** Sends what was kept while others held up this device. What the room refuses of it is told like all that waited. */
async function sendKept<Outcome>(outcome: Outcome): Promise<Outcome> {
  await sendWaiting().catch(() => undefined)
  return outcome
}

/** Sends a command with all that waits. `tell` lets the user go on where that takes long. */
async function deliver(
  { command, others, fault }: Kept,
  silence: unknown,
  tell?: (outcome: CommandOutcome) => void,
): Promise<CommandOutcome> {
  if (!command) return committed
  const { id: commandId } = command
  const waits = { status: 'pending', commandId } as const
  if (silence ?? fault) {
    markAttention(silence ?? fault)
    return waits
  }
  let refusal: Error | undefined
  let isTold = false
  const timer = setTimeout(() => {
    isTold = tell !== undefined
    tell?.(waits)
  }, userPatience)
  try {
    const refused = await sendPending(commandId, () => !isTold)
    refusal = refused.find((one) => one.command.id === commandId)?.reason
  } catch (error) {
    // The room has all the others already, so it is this one that it refuses. Left here, it would block the next ones.
    if (isRefusedByRoom(error) && getRoomState().staged >= others) {
      await takeBack([command])
      // What it failed at shows here at once, such as an empty shelf. Nobody waits for that to hear the reason.
      void (others > 0 ? submitPending() : refreshRoom()).catch(() => undefined)
      refusal = error
    }
  }
  clearTimeout(timer)
  if (refusal && isTold) await tellRefused(command, refusal)
  else if (refusal) throw refusal
  const isWaiting = readRoomSeat()?.pending.some(({ id }) => id === commandId)
  return isWaiting ? waits : committed
}

/**
 * Whether the campaign holds what a command leaves: its answer was lost, and it is sent again. Everything that a command
 * writes is named after it.
 */
export function commandAlreadyApplied({ ledger, holdings, notes, journal }: CampaignTable, commandId: string): boolean {
  const isNamedAfter = ({ id }: { id: string }) => id === commandId || id.startsWith(`${commandId}-`)
  return (
    [ledger, holdings, notes].some((records: readonly { id: string }[]) => records.some(isNamedAfter)) ||
    journal.events.some(({ id }) => id.startsWith(`${commandId}-event-`))
  )
}
