import { toast } from 'sonner'
import { playSound } from '#platform/sound.ts'
import { toastWithActions } from '#platform/toasts.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { roomPort } from '#rooms/room-port.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import type { CampaignEdit } from '#storage/rules/apply-edit.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { type Engine, loadEngine } from './engine.ts'
import { assertDmTurn, assertTurn } from './guards.ts'
import { publishTable } from './snapshot.ts'

/*
 * The ways an action takes: to this device's campaign, or to the room that it is played in. What this window committed
 * is shown as it is; nothing is read again.
 */

export const pendingText = 'Action saved as pending. Check sync status.'

/** What went wrong, as the user reads it. */
export function failureText(error: unknown, fallback: string): string {
  return error instanceof Error && error.message ? error.message : fallback
}

/** Does something and says whether it worked; what went wrong is told. */
export async function reportFailure(
  action: () => Promise<unknown>,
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

/** Sends a command; a refusal throws with the sentence for the user. */
export async function runCommand(command: DeviceCommand): Promise<CommandOutcome> {
  const { commandDefinition, runDeviceCommand } = await loadEngine()
  let outcome: CommandOutcome = { status: 'committed' }
  if (roomLink().joined) outcome = await roomPort().queueRoomCommand(command)
  else publishTable(await runDeviceCommand(command))
  if (outcome.status === 'committed' && commandDefinition(command)?.ringsCoins) void playSound('coins')
  return outcome
}

/** Sends several commands of the clock and the finances as one: all or none, once for the batch's id. */
export async function runBatch(batchId: string, commands: readonly DeviceCommand[]): Promise<CommandOutcome> {
  if (roomLink().joined) return roomPort().approveInOneStep(batchId, commands)
  const { runDeviceBatch } = await loadEngine()
  publishTable(await runDeviceBatch(batchId, commands))
  return { status: 'committed' }
}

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

/** Sends a command and reports how it went: true when it worked. */
export function reportCommand(
  command: DeviceCommand,
  { guard, text, undo, pending = pendingText, fallback }: Report,
): Promise<boolean> {
  return reportFailure(async () => {
    guard?.()
    const { status } = await runCommand(command)
    if (text && status === 'pending') toast.success(pending)
    else if (text) toastWithActions(text, { undo })
  }, fallback)
}

/** Sends a command for a form that shows in place what went wrong; null when it worked. */
export async function commandFault(
  command: DeviceCommand,
  { text, pending = pendingText, fallback }: { text: string; pending?: string; fallback: string },
): Promise<string | null> {
  try {
    const { status } = await runCommand(command)
    toast.success(status === 'pending' ? pending : text)
    return null
  } catch (error) {
    return failureText(error, fallback)
  }
}

/** Makes a change by hand out of the rules, which may still have to load. */
type EditMaker<Result> = (engine: Engine) => CampaignEdit<Result> | Promise<CampaignEdit<Result>>

/** Changes the campaign by hand, as only the DM may, and gives what the edit tells; a refusal throws. */
export async function runEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  assertDmTurn()
  return writeEdit(make)
}

/** The same for what players may do as well. */
export async function runOwnEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  assertTurn()
  return writeEdit(make)
}

async function writeEdit<Result>(make: EditMaker<Result>): Promise<Result> {
  const begun = captureSeatContext()
  const engine = await loadEngine()
  const { table, result } = await engine.editCampaign(await make(engine), () => assertSeatContext(begun))
  publishTable(table)
  return result
}

/** Changes the campaign by hand and reports how it went. */
export function reportEdit(make: EditMaker<unknown>, text?: string): Promise<boolean> {
  return reportFailure(async () => {
    await runEdit(make)
    if (text) toast.success(text)
  })
}
