import { viewOnlyText } from '#contract/rooms/room-answers.ts'
import { must, Refusal } from '#model/base/refusal.ts'
import { isForAnyTurn } from '#model/commands/define-command.ts'
import { applyCommand } from '#model/engine/apply-command.ts'
import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { diffToPatch } from '#model/rules/patch/diff-to-patch.ts'
import { isSeatTakenOver } from '#storage/device/room/last-seats.ts'
import { expectRoomSeat, readRoomSeat, type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { sameRoomCommand } from '#storage/device/room/same-room-command.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { readDeviceTable } from '#storage/ops/read-device.ts'
import { type DeviceCommand, withBatchIds, withId } from '#storage/ops/run-command.ts'
import { replaceDeviceTable } from '#storage/ops/whole-campaign.ts'
import { applyEdit, type CampaignEdit } from '#storage/rules/apply-edit.ts'
import type { ActionContext } from '#storage/state/action-context.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import type { CommandOutcome } from '../command-outcome.ts'
import { getRoomState, markAttention, publishRoomState } from '../room-state-store.ts'
import { previewActor, syncStatus } from './apply-answer.ts'
import { refreshRoom, refreshRoomState } from './refresh-room.ts'
import { sendPending, submitPending } from './send-pending.ts'
import { isRefusedByRoom, mostPending, submitAlone, withNewBatch } from './submit.ts'
import { withRoomWriteLock } from './write-lock.ts'

/*
 * What this seat does in a room: shown here at once, and sent to the room, which has the last word.
 */

/** Runs an action in its turn among this device's writes, unless the user left where it began. */
function act<Result>(context: ActionContext | undefined, action: (check: () => void) => Promise<Result>) {
  const begun = captureSeatContext()
  const check = () => {
    assertNotPreviewing()
    assertSeatContext(begun)
    if (context) assertSeatContext(context)
  }
  check()
  return withRoomWriteLock(() => {
    check()
    return action(check)
  })
}

function assertTurn(): void {
  const { mine, who } = getRoomState()
  must(mine, `It is ${who}'s turn.`)
}

function assertPlaying({ role }: RoomSeat): void {
  must(role === 'dm' || !getRoomState().viewOnly, viewOnlyText)
}

/** Does something in the room. Outcome `pending`: it waits on this device, or for the end of the turn. */
export async function queueRoomCommand(input: DeviceCommand, context?: ActionContext): Promise<CommandOutcome> {
  return act(context, async (check) => {
    const seat = expectRoomSeat()
    const definition = commandDefinition(input)
    const isAnyTurn = isForAnyTurn(definition, seat)
    assertPlaying(seat)
    if (!isAnyTurn) assertTurn()
    must(seat.pending.length < mostPending, 'Submit your pending actions before adding more.')
    const command = withId(input)
    const { goesAlone: alone } = definition ?? {}
    const goesAlone = typeof alone === 'function' ? alone(command) : alone
    const same = seat.pending.find(({ id }) => id === command.id)
    if (same) {
      must(
        sameRoomCommand(same, command),
        'This action ID was already used for a different action. Refresh before retrying.',
      )
      return { status: 'pending', commandId: command.id }
    }
    if (goesAlone) must(seat.pending.length === 0, goesAlone)
    if (isAnyTurn || goesAlone) {
      await submitAlone(command.id, [command], check)
      return { status: 'committed' }
    }
    const { needsConnection = false } = definition ?? {}
    const { before, silence } = await currentTable(seat, check, needsConnection)
    if (silence && needsConnection) throw silence
    if (input.id !== undefined && commandAlreadyApplied(before, input.id)) return { status: 'committed' }
    const after = applyCommand(before, actorNow(), command, { preview: true })
    return queue(command, { before, after, check, silence })
  })
}

/** Sends several commands that only count together. */
export function approveInOneStep(
  batchId: string,
  inputs: readonly DeviceCommand[],
  context?: ActionContext,
): Promise<CommandOutcome> {
  return act(context, async (check) => {
    const seat = expectRoomSeat()
    assertPlaying(seat)
    assertTurn()
    must(seat.pending.length === 0, 'Submit or discard your pending actions before approving in one step.')
    await submitAlone(batchId, withBatchIds(batchId, inputs), check)
    return { status: 'committed' }
  })
}

/** Changes the campaign by hand, as the DM may; the room gets what came of it as one command. */
export function queueDirectEdit<Result>(
  edit: CampaignEdit<Result>,
  context?: ActionContext,
): Promise<CommandOutcome & { result: Result }> {
  return act(context, async (check) => {
    const seat = expectRoomSeat()
    must(
      seat.role === 'dm',
      'Only the DM can directly edit funds and inventory in shared modes. Use Buy, Sell, Give, or Request loan.',
    )
    assertTurn()
    must(seat.pending.length < mostPending, 'Submit your pending actions first.')
    const { before, silence } = await currentTable(seat, check)
    const { table: after, result } = applyEdit(before, actorNow(), edit)
    const patch = diffToPatch(before, after)
    if (patch.changes.length === 0) return { status: 'committed', result }
    return { ...(await queue(withId(patch), { before, after, check, silence })), result }
  })
}

/**
 * The campaign that an action begins with: the room's newest, unless others wait already and `isAsked` is false. A room
 * that can't be reached gives `silence`: the action then begins with what this device last heard, and waits.
 */
async function currentTable(seat: RoomSeat, check: () => void, isAsked = false) {
  let silence: unknown
  // Where the user went on in another tab, that one has told what waits here as lost.
  if (seat.pending.length === 0 || isAsked || isSeatTakenOver(seat)) {
    try {
      await refreshRoomState(true)
    } catch (error) {
      if (error instanceof Refusal || getRoomState().lastSync === 0) throw error
      silence = error
    }
  }
  check()
  return { before: await readDeviceTable(), silence }
}

const actorNow = () => previewActor(expectRoomSeat(), getRoomState().seats)

interface Previewed {
  before: CampaignTable
  after: CampaignTable
  check: () => void
  silence: unknown
}

/** Shows what a command does, and sends it with all that waits. */
async function queue(command: Command, { before, after, check, silence }: Previewed): Promise<CommandOutcome> {
  const { pending: others, ...seat } = expectRoomSeat()
  saveRoomSeat(withNewBatch({ ...seat, pending: [...others, command] }))
  const news = { pending: others.length + 1, status: 'pending', error: '' } as const
  try {
    await replaceDeviceTable(after, check)
    if (silence) throw silence
  } catch (error) {
    publishRoomState(news)
    markAttention(error)
    return { status: 'pending', commandId: command.id }
  }
  publishRoomState(news)
  let refusal: unknown
  try {
    const refused = await sendPending(command.id)
    refusal = refused.find((one) => one.command.id === command.id)?.reason
  } catch (error) {
    // The room has all the others already, so it is this one that it refuses. Left here, it would block the next ones.
    if (isRefusedByRoom(error) && getRoomState().staged >= others.length) {
      await takeBack(others, before)
      // What it failed at shows here at once, such as an empty shelf. Nobody waits for that to hear the reason.
      void (others.length > 0 ? submitPending() : refreshRoom()).catch(() => undefined)
      refusal = error
    }
  }
  if (refusal) throw refusal
  const isWaiting = readRoomSeat()?.pending.some(({ id }) => id === command.id)
  return isWaiting ? { status: 'pending', commandId: command.id } : { status: 'committed' }
}

async function takeBack(others: readonly Command[], before: CampaignTable): Promise<void> {
  // The room refused by what it has by now: this device reads it anew.
  saveRoomSeat(withNewBatch({ ...expectRoomSeat(), pending: others, revision: -1 }))
  await replaceDeviceTable(before)
  publishRoomState({ pending: others.length, ...syncStatus(others.length, '') })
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
