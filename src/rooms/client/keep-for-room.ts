import { type Command, commandDefinition } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { noteDone } from '#storage/device/room/done-at.ts'
import { expectRoomSeat, type RoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { changeOnce } from '#storage/ops/change-once.ts'
import { publishRoomState } from '../room-state-store.ts'
import { rewriteDeviceCopy, syncStatus } from './apply-answer.ts'
import { withNewBatch } from './submit.ts'

/*
 * What is done here stands on this device, and is kept for the room, before the room has heard of it.
 */

/** What an action makes of the campaign. Without a command, there is nothing left to do. */
export interface Shown {
  after: CampaignTable
  command?: Command
}

export interface Kept extends Pick<Shown, 'command'> {
  /** How many others waited before it. */
  others: number
  /** Why it can't be shown: the device has no room left, say. */
  fault?: unknown
}

/**
 * Shows an action on this device's copy and keeps it for the room, in one transaction: an answer of the room that is taken
 * over at that moment neither misses it nor takes it away.
 */
export async function keepForRoom(show: (before: CampaignTable) => Shown, check: () => void): Promise<Kept> {
  let kept: Kept | undefined
  const keep = (before: CampaignTable) => {
    const { after, command } = show(before)
    const seat = expectRoomSeat()
    const others = seat.pending.length
    if (command) {
      const next = withWaiting(seat, command)
      noteDone(next.command.id)
      saveRoomSeat(next.seat)
      kept = { command: next.command, others }
    } else kept = { others }
    return after
  }
  try {
    await changeOnce({ check }, keep)
  } catch (fault) {
    if (!kept?.command) throw fault
    kept.fault = fault
  }
  if (kept?.command) publishRoomState({ pending: expectRoomSeat().pending.length, status: 'pending', error: '' })
  return kept ?? { others: 0 }
}

/** The seat with one more action, or with an earlier one that this one has joined. */
export function withWaiting(seat: RoomSeat, command: Command): { seat: RoomSeat; command: Command } {
  const { pending, neverSent = [] } = seat
  const definition = commandDefinition(command)
  if (!definition?.joined) return { seat: withNewBatch(seat, [...pending, command]), command }
  // A fight is hits and steps in turn: neither minds what was done of the other between.
  const latest = pending.slice(pending.findLastIndex(({ id }) => !neverSent.includes(id)) + 1)
  const alike = latest.filter(({ kind }) => kind === command.kind)
  const joined = definition.joined(alike, command) as Command | undefined
  if (joined) {
    const next = pending.map((earlier) => (earlier.id === joined.id ? joined : earlier))
    return { seat: withNewBatch(seat, next), command: joined }
  }
  return { seat: { ...withNewBatch(seat, [...pending, command]), neverSent: [...neverSent, command.id] }, command }
}

/** Takes actions back that the room refused. It did so by what it has by now: this device reads it anew. */
export async function takeBack(refused: readonly Command[]): Promise<void> {
  const isLeft = ({ id }: Command) => refused.every((command) => command.id !== id)
  const { pending } = expectRoomSeat()
  saveRoomSeat(withNewBatch(expectRoomSeat(), pending.filter(isLeft)))
  // Where the others don't fit any more, the next answer says so.
  await rewriteDeviceCopy().catch(() => undefined)
  const seat = expectRoomSeat()
  saveRoomSeat({ ...seat, revision: -1 })
  publishRoomState({ pending: seat.pending.length, ...syncStatus(seat.pending.length, '') })
}
