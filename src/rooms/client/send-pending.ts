import { countOf } from '#model/base/text.ts'
import { randomId } from '#contract/cryptography.ts'
import { groupBy } from '#model/base/group-by.ts'
import { must } from '#model/base/refusal.ts'
import { countsAtOnce, isForAnyTurn } from '#model/commands/define-command.ts'
import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { decidedOutcome, waitingReviews } from '#model/rules/review/review-queue.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { describeRecoveryCommand } from '#storage/device/room/recovery-preview.ts'
import { closeWaiting, expectRoomSeat, readRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { handBack, standsIn } from '../hand-back.ts'
import { getRoomState, hasPendingCommands, markAttention, publishRoomState } from '../room-state-store.ts'
import { applyChange } from './apply-answer.ts'
import { isUnreached, sectionedSeatAction } from './ask-room.ts'
import { takeBack } from './keep-for-room.ts'
import { refreshRoomState } from './refresh-room.ts'
import type { SavedChange } from './saved-change.ts'
import { shareMaps } from './share-maps.ts'
import { isRefusedForGood, isTakenBatch, submitAlone, submitWithRetry, withNewBatch } from './submit.ts'
import { actAlone, withRoomWriteLock } from './write-lock.ts'
import { writtenIn } from './written-in.ts'

/*
 * The way to the room for what waits on this device.
 */

interface JustDone {
  /** The id of what was just done. If nothing else waits, its refusal throws. */
  newest?: string | undefined
  /** Whether its user still waits for what comes of it. */
  isAwaited?: (() => boolean) | undefined
}

interface Sending extends JustDone {
  endTurn?: boolean
  /** Whether it counts from now on, in turns as well. */
  commits?: boolean
}

interface RefusedAction {
  command: Command
  reason: Error
  /** What it was. */
  line?: string
}

type Send = (commands: readonly Command[]) => Promise<void>

/**
 * Sends actions in their order and gives those that are refused. The room takes a list as a whole or not at all, so what
 * it refuses goes there again in smaller parts. What was just done is the first to be suspected.
 */
async function sendInParts(commands: readonly Command[], send: Send, just: JustDone = {}): Promise<RefusedAction[]> {
  const { newest, isAwaited = () => true } = just
  try {
    await send(commands)
    return []
  } catch (error) {
    const [command, ...others] = commands
    if (!command || !isRefusedForGood(error)) throw error
    if (others.length === 0) {
      const yielding = command.id === newest && isAwaited() ? undefined : yieldToOthers(command, error)
      return yielding ? sendInParts([yielding], send) : [{ command, reason: error }]
    }
    const cut = commands.at(-1)?.id === newest ? others.length : Math.ceil(commands.length / 2)
    const before = await sendInParts(commands.slice(0, cut), send, just)
    return [...before, ...(await sendInParts(commands.slice(cut), send, just))]
  }
}

/**
 * Nobody waits to be asked any more whose change counts: others keep theirs, and all else is sent. It waits here as it is
 * sent, since the answer may be lost.
 */
function yieldToOthers(command: Command, { message }: Error): Command | undefined {
  const yielding = commandDefinition(command)?.yielding?.(command, message)
  if (!yielding) return undefined
  const next = yielding.command as Command
  const seat = expectRoomSeat()
  const pending = seat.pending.map((each) => (each.id === next.id ? next : each))
  saveRoomSeat(withNewBatch(seat, pending))
  handBack(yielding.told, yielding.left)
  return next
}

/**
 * Sends all that is pending, and takes back here what the room refuses. Until the room has judged everything, nothing
 * changes on this device: when the line breaks in between, all of it is sent again, and counts once.
 */
async function sendAll({ endTurn = false, commits = endTurn, ...just }: Sending): Promise<RefusedAction[]> {
  const seat = closeWaiting()
  const { code, token, seatId, batchId, pending } = seat
  const stage = !commits && !getRoomState().live && !pending.some((one) => countsAtOnce(commandDefinition(one), seat))
  let answer: SavedChange | undefined
  let isEnded = false
  const send: Send = async (commands) => {
    const isWhole = commands === pending
    const ends = endTurn && (isWhole || commands.length === 0)
    const batch = { code, token, batchId: isWhole ? batchId : randomId(), commands: [...commands] }
    answer = await submitWithRetry({ ...batch, ...(stage ? { stage } : { endTurn: ends }) })
    isEnded = ends
  }
  const discardDraft = async () => {
    // What is sent again next may not arrive: it must not look as if somebody had taken it back.
    saveRoomSeat({ ...expectRoomSeat(), heldByRoom: undefined })
    answer = await sectionedSeatAction({ code, token, action: 'discard', seatId })
  }

  let refused = await sendInParts(pending, send, just)
  const [first] = refused
  if (first && first.command.id === just.newest && pending.length === 1) throw first.reason
  if (stage && first && refused.length === pending.length) {
    // What the room keeps of this turn no longer fits itself, and would have everything refused that joins it.
    await discardDraft()
    refused = await sendInParts(expectRoomSeat().pending.slice(0, pending.length), send, just)
  } else if (first && !stage) await discardDraft()
  else if (endTurn && !isEnded) await send([])

  if (!answer) return []
  // The files of new maps follow them.
  if (pending.some(({ kind }) => kind === 'map-save')) void shareMaps()
  if (!first) {
    await applyChange(answer, stage ? undefined : pending)
    return []
  }
  // What it was about may have been used up here already, or made by another action that is taken back.
  const before = await readCampaign()
  await applyChange(answer, stage ? refused.map(({ command }) => command) : pending)
  const now = await readCampaign()
  return refused
    .filter(({ command }) => command.id === just.newest || !isAnsweredAlike(now, command))
    .map((one) => ({ ...one, line: describeRecoveryCommand(one.command, [now, before]) }))
}

/** Whether the DM gave a request the same answer on another device: it stands, and nothing was taken back. */
function isAnsweredAlike(table: CampaignTable, command: Command): boolean {
  const kind = commandDefinition(command)?.answers
  const { requestId, loanId, orderId, status, approve, decision } = command as Partial<Record<string, unknown>>
  const id = String(requestId ?? loanId ?? orderId)
  const isYes = status === 'approved' || approve === true || decision === 'approve'
  if (kind === undefined || waitingReviews(table).some((row) => row.kind === kind && row.id === id)) return false
  // What the DM wrote with it here may have reached nobody.
  return (
    decidedOutcome(table, { kind, id }) === (isYes ? 'approved' : 'denied') &&
    standsIn(table, writtenIn(command).join('\n\n'))
  )
}

/**
 * Sends what is pending, as the room's mode wants it, and gives what was refused and taken back. The user is told, but of
 * `newest`, which was just done: whoever did it waits for the answer.
 */
export async function sendPending(newest?: string, isAwaited?: () => boolean): Promise<RefusedAction[]> {
  const refused = await tellingFailure(async () => {
    await sendForAnyTurn()
    return hasPendingCommands() ? sendAll({ newest, isAwaited }) : []
  })
  const others = refused.filter(({ command }) => command.id !== newest)
  if (others.length > 0) tellTakenBack(others)
  return refused
}

/** Has all that is pending count now, while the turn goes on: what comes next builds on it. */
export async function commitPending(): Promise<void> {
  if (!hasPendingCommands()) return
  const refused = await tellingFailure(() => sendAll({ commits: true }))
  if (refused.length > 0) tellTakenBack(refused)
}

/** Ids of what the room refused by itself: it may build on what waits for a turn. */
const bound = new Set<string>()

/**
 * In turns, what needs none doesn't wait for the end of one either. What the room refuses may be about what waits here for
 * a turn, such as a quest's giver: then it goes along with that.
 */
export async function sendForAnyTurn(): Promise<void> {
  const { pending, ...seat } = expectRoomSeat()
  const { live, mine, staged } = getRoomState()
  if (live) return
  const isFree = (command: Command) => isForAnyTurn(commandDefinition(command), seat)
  const inTurn = pending.findIndex((command) => !isFree(command))
  for (const [index, command] of pending.entries()) {
    const mayBuild = inTurn >= 0 && inTurn < index
    if (!isFree(command) || (mayBuild && bound.has(command.id)) || (mine && index < staged)) continue
    try {
      await submitAlone(command.id, [command])
    } catch (error) {
      if (!isRefusedForGood(error)) throw error
      if (mayBuild) {
        bound.add(command.id)
        continue
      }
      await takeBack([command])
      await tellRefused(command, error)
    }
  }
}

/** Tells of a refusal that nobody waits for any more. */
export async function tellRefused(command: Command, reason: Error): Promise<void> {
  tellTakenBack([{ command, reason, line: describeRecoveryCommand(command, [await readCampaign()]) }])
}

/**
 * What somebody wrote is nowhere else any more, so it is handed back; and so is what was refused: after days without a
 * connection, it may be a long list, and nobody may be looking when the line is back.
 */
function tellTakenBack(refused: readonly RefusedAction[]): void {
  const { told, lines } = takenBack(refused)
  if (!handBackWritten(refused, [told, ...lines].join('\n'))) handBack(told, lines.join('\n'))
}

function handBackWritten(refused: readonly RefusedAction[], why: string): boolean {
  const texts = refused.flatMap(({ command }) => writtenIn(command))
  if (texts.length > 0) handBack(why, texts.join('\n\n'))
  return texts.length > 0
}

function takenBack(refused: readonly RefusedAction[]): { told: string; lines: string[] } {
  const [what, were] = refused.length === 1 ? ['an action', 'was'] : [countOf(refused.length, 'action'), 'were']
  const all = refused.map(({ line = '', reason }) => `${line}: ${reason.message}`)
  const lines = [...groupBy(all, (line) => line)].map(([line, { length }]) =>
    length > 1 ? `${length} × ${line}` : line,
  )
  return { told: `The room refused ${what}, which ${were} taken back.`, lines }
}

/**
 * Ends the turn with all that is pending. If the room refuses some of it, the turn goes on: there may be another way. Where
 * the line loses it, it is tried again: everybody waits for it, and whoever ended their turn may have put the phone away.
 */
export async function endTurn(): Promise<void> {
  const seatId = readRoomSeat()?.seatId
  let ended: number | undefined
  // Then only the answer was lost. Whoever asks the room between two tries may hear of it first.
  const isOver = () => ended !== undefined && getRoomState().turn !== ended
  const tryOnce = async () => {
    if (isOver()) return
    actAlone()
    publishRoomState({ status: 'saving', error: '' })
    // What another device of this seat has just done belongs to the turn, too.
    await tellingFailure(() => refreshRoomState(true))
    const { joined, error, turn } = getRoomState()
    // Whoever has lost the seat meanwhile reads why.
    must(joined || !error, error)
    if (isOver()) return
    ended = turn
    const refused = await tellingFailure(() => sendAll({ endTurn: true }))
    handBackWritten(refused, 'The room refused this. Copy it to keep it.')
    const { told, lines } = takenBack(refused)
    must(refused.length === 0, `${told} ${lines.join(' ')} It is still your turn.`)
  }
  for (let tries = 1; ; tries += 1)
    try {
      return await withRoomWriteLock(tryOnce)
    } catch (error) {
      // Whoever went to another table meanwhile has a turn there, too.
      if (tries === 4 || !isUnreached(error) || readRoomSeat()?.seatId !== seatId) throw error
    }
}

/** Tries again with what is pending. */
export function submitPending(): Promise<RefusedAction[]> {
  return withRoomWriteLock(async () => {
    await refreshRoomState()
    return sendWaiting()
  })
}

/** The same for callers that hold the write lock and have just heard from the room. */
export async function sendWaiting(): Promise<RefusedAction[]> {
  if (!hasPendingCommands()) return []
  publishRoomState({ status: 'saving', error: '' })
  try {
    return await sendPending()
  } catch (error) {
    if (!isTakenBatch(error)) throw error
    saveRoomSeat(withNewBatch(expectRoomSeat()))
    return sendPending()
  }
}

let lastInVain = -Infinity

/** Whether the room didn't answer when all that had been kept by then was sent. */
export const wasSentInVain = (keptAt: number): boolean => lastInVain >= keptAt

async function tellingFailure<Result>(send: () => Promise<Result>): Promise<Result> {
  const begunAt = performance.now()
  try {
    return await send()
  } catch (error) {
    if (isUnreached(error)) lastInVain = begunAt
    markAttention(error)
    throw error
  }
}
