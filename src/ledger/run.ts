import { randomId } from '#contract/cryptography.ts'
import { Refusal } from '#model/base/refusal.ts'
import type { CommandDefinition } from '#model/commands/define-command.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { failureText } from '#platform/failure-text.ts'
import { onePress } from '#platform/one-press.ts'
import { askingToStay, noteSave } from '#platform/saves.ts'
import { painted } from '#platform/painted.ts'
import { playSound } from '#platform/sound.ts'
import { toast, toastWithActions } from '#platform/toasts.ts'
import { type CommandOutcome, editOutcome, outcomeMessage, waitingText } from '#rooms/command-outcome.ts'
import { isInRoom, loadRoomClient } from '#rooms/resume-room.ts'
import { subscribeRoomState } from '#rooms/room-state-store.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { getSeat } from '#storage/device/seat.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { CampaignEdit } from '#storage/rules/apply-edit.ts'
import { type Engine, loadEngine } from './engine.ts'
import { assertDmTurn, assertTurn } from './guards.ts'
import { getWholeTable, publishTable, showAhead, showNewest } from './snapshot.ts'

/*
 * The ways an action takes: to this device's campaign, or to the room that it is played in. What this window committed
 * is shown as it is; nothing is read again.
 */

/** Does something and says whether it worked; what went wrong is told. */
export async function reportFailure(
  action: () => unknown,
  fallback = 'That change could not be saved.',
): Promise<boolean> {
  try {
    await action()
    return true
  } catch (error) {
    toast.error(failureText(error, fallback))
    return false
  }
}

/** Sends a command, once for a press; a refusal throws with the sentence for the user. */
export function runCommand(command: DeviceCommand): Promise<CommandOutcome> {
  return onePress(() => sendCommand(command))
}

/** The same for what is meant to be pressed fast, such as hit points: each press counts. */
export const sendCommand = (command: DeviceCommand): Promise<CommandOutcome> => noteSave(carryOut(command))

async function carryOut(input: DeviceCommand): Promise<CommandOutcome> {
  const begun = captureSeatContext()
  const shown = getWholeTable()
  const isDm = getSeat().role === 'dm'
  const { commandDefinition, runDeviceCommand } = await loadEngine()
  const definition = commandDefinition(input)
  const seen = isDm || definition?.alikeForPlayers ? shown : undefined
  const command = seen && definition ? { ...input, ...seenWith(definition, seen, input as never) } : input
  const outcome = await inRoom((room) => room.queueRoomCommand(command, begun))
  if (!outcome) {
    const running = definition?.showsAhead
      ? runDeviceCommand(command, { ahead: showAhead }).catch(takeBack)
      : runDeviceCommand(command)
    publishTable(await running)
  }
  const { status } = outcome ?? committed
  const { ringsCoins } = definition ?? {}
  const isHeard = typeof ringsCoins === 'function' ? ringsCoins(command) : ringsCoins
  if (status === 'committed' && isHeard) void playSound('coins')
  return outcome ?? committed
}

/** What the window showed its user, as far as the command is held against it. */
const seenWith = (definition: CommandDefinition, seen: CampaignTable, input: never) => ({
  ...(definition.alike && { seenAlike: definition.alike(seen, input)?.id ?? null }),
  ...(definition.shown && { seenRecord: definition.shown(seen, input) as never }),
})

/** What showed ahead of the disk, which was full, say. */
async function takeBack(error: unknown): Promise<never> {
  await showNewest().catch(() => undefined)
  throw error
}

/** Does what a campaign's own device has to do for it, whoever sits there. In a room, that is the DM's. */
export async function runForCampaign(command: DeviceCommand): Promise<CommandOutcome> {
  if (isInRoom()) return runCommand(command)
  const { runDeviceCommand } = await loadEngine()
  publishTable(await runDeviceCommand(command, { byDevice: true }))
  return committed
}

const committed: CommandOutcome = { status: 'committed' }

type RoomClient = Awaited<ReturnType<typeof loadRoomClient>>

/** Does something in the shared room that the campaign is played in, and shows what came of it; undefined outside one. */
async function inRoom<Result>(action: (room: RoomClient) => Promise<Result>): Promise<Result | undefined> {
  if (!isInRoom()) return undefined
  const result = await action(await loadRoomClient())
  publishTable(await readCampaign())
  return result
}

/** Sends several commands of the clock and the finances as one: all or none, once for the batch's id. */
export function runBatch(batchId: string, commands: readonly DeviceCommand[]): Promise<CommandOutcome> {
  const carryOutAll = async () => {
    const begun = captureSeatContext()
    const outcome = await inRoom((room) => room.approveInOneStep(batchId, commands, begun))
    if (outcome) return outcome
    const { runDeviceBatch } = await loadEngine()
    publishTable(await runDeviceBatch(batchId, commands))
    return committed
  }
  return onePress(() => noteSave(carryOutAll()))
}

/** Sends what one action makes: several commands go as a batch. */
export function runCommands(commands: readonly DeviceCommand[]): Promise<CommandOutcome> {
  const [only, ...others] = commands
  return only && others.length === 0 ? runCommand(only) : runBatch(randomId(), commands)
}

/** A live room is only out of reach; by turns, nothing is amiss. */
export const savedAsPending = (text = 'Action saved as pending. Check sync status.') =>
  `${text} ${roomLink().live ? 'It is sent as soon as the room can be reached.' : 'Others see it once you submit your turn.'}`

interface Report {
  /** Throws where this seat may not do it. */
  guard?: () => void
  /** Told when it worked. */
  text?: string | undefined
  /** The way back, offered with the text. */
  undo?: () => void
  /** Told when it waits for the room. */
  pending?: string
  /** Told when it failed without words. */
  fallback?: string
}

type ToastActions = Parameters<typeof toastWithActions>[1]

/** Tells how an action went. One that waits has done nothing yet: it gets no tick. */
export function tellOutcome(
  outcome: CommandOutcome,
  text: string,
  { pending = waitingText(), ...actions }: Pick<Report, 'pending'> & ToastActions = {},
): void {
  if (outcome.status === 'pending') followWaiting(toast.info(pending), outcome, text, actions)
  // What changed is seen first: to place a message, its library has the page laid out twice.
  else void painted().then(() => toastWithActions(text, actions))
}

/** What waited is told as done as soon as the room has it, for as long as its message is there. */
function followWaiting(id: string | number, outcome: CommandOutcome, text: string, actions: ToastActions): void {
  if (outcome.commandId === undefined) return
  const stop = subscribeRoomState(() => {
    const isTold = toast.getToasts().some((message) => message.id === id)
    const now = isTold ? outcomeMessage(outcome, text) : ''
    if (now === text) toastWithActions(text, { ...actions, id })
    else if (now === '') toast.dismiss(id)
    else return
    stop()
  })
}

/** Sends a command and reports how it went: true when it worked. */
export function reportCommand(
  command: DeviceCommand,
  { guard, text, fallback, pending, ...report }: Report,
): Promise<boolean> {
  return reportFailure(async () => {
    guard?.()
    const outcome = await runCommand(command)
    if (text) tellOutcome(outcome, text, { ...report, pending: savedAsPending(pending) })
  }, fallback)
}

interface FormReport extends Pick<Report, 'text' | 'pending'> {
  fallback: string
  /** How a refusal is told, such as that nothing moved. After a lost answer nobody knows. */
  refused?: (reason: string) => string
}

/** Sends a command for a form that shows in place what went wrong; null when it worked. */
export async function commandFault(
  command: DeviceCommand,
  { text, fallback, refused, pending }: FormReport,
): Promise<string | null> {
  try {
    const outcome = await runCommand(command)
    if (text) tellOutcome(outcome, text, { pending: savedAsPending(pending) })
    return null
  } catch (error) {
    const fault = failureText(error, fallback)
    const isSure = error instanceof Refusal || !isInRoom()
    return isSure && refused ? refused(fault) : fault
  }
}

/** Makes a change by hand out of the rules, which may still have to load. */
type EditMaker<Result> = (engine: Engine) => CampaignEdit<Result> | Promise<CampaignEdit<Result>>

/** Changes the campaign by hand, as only the DM may, once for a press, and gives what the edit tells; a refusal throws. */
export function runEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  return onePress(async () => {
    assertDmTurn()
    return writeEdit(make)
  })
}

/** The same for what players may do as well. */
export function runOwnEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  return onePress(async () => {
    assertTurn()
    return writeEdit(make)
  })
}

function writeEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  const save = noteSave(carryOutEdit(make))
  // Until its turn comes, only this page knows of it: the last price of a shop, for whoever types fast on a slow line.
  void askingToStay(async () => {
    await Promise.allSettled([save])
  })
  return save
}

async function carryOutEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  const begun = captureSeatContext()
  const engine = await loadEngine()
  const edit = await make(engine)
  const queued = await inRoom((room) => room.queueDirectEdit(edit, begun))
  if (queued) return queued.result
  const { table, result } = await engine.editCampaign(edit, () => assertSeatContext(begun))
  publishTable(table)
  return result
}

/** Changes the campaign by hand and reports how it went. */
export function reportEdit(make: EditMaker<unknown>, text?: string): Promise<boolean> {
  return reportFailure(async () => {
    await runEdit(make)
    if (text) tellSaved(text)
  })
}

/**
 * Tells of a change by hand, with a tick only when nothing waits: in a room, that may be for the end of the turn. What
 * waits can be undone as well.
 */
export function tellSaved(text: string, undo?: () => void): void {
  const outcome = editOutcome()
  const actions = undo && { undo }
  if (outcome.status === 'committed') return toastWithActions(text, actions)
  const waiting = toast.info(savedAsPending(), undo && { duration: 10_000, action: { label: 'Undo', onClick: undo } })
  return followWaiting(waiting, outcome, text, actions)
}
