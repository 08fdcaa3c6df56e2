import { randomId } from '#contract/cryptography.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { keepValue, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { isOwnSeat } from '../whose.ts'
import type { RoomSeat } from './room-seat.ts'

/*
 * Phones close tabs, and a player's seat ends with its tab. So the browser remembers, for each room, the last one that it
 * had there: whoever comes back can go on in it.
 */

interface Names {
  /** Who is played there. */
  character: string
  campaignName: string
}

export interface LastSeat extends Pick<RoomSeat, 'code' | 'token' | 'seatId' | 'purseIds' | 'userId'>, Names {
  /** What its tabs did and the room doesn't have yet: whoever goes on in the seat sends it. */
  waiting?: readonly Command[]
  /** The tab that plays in it, until another one goes on there. */
  holder: string
  at: number
}

const keyStart = 'coinreckon.player.last-seat.v1.'

function readKept(code: string): Partial<LastSeat> {
  return (parseValue(readValue(keyStart + code)) ?? {}) as Partial<LastSeat>
}

export function readLastSeat(code: string): LastSeat | undefined {
  const seat = readKept(code)
  // Until the room has answered, there is nobody to go on as.
  return seat.token && seat.character ? (seat as LastSeat) : undefined
}

/** Those of all rooms and people. */
export function allLastSeats(): LastSeat[] {
  return valueKeys(keyStart).flatMap((key) => readLastSeat(key.slice(keyStart.length)) ?? [])
}

/** Those that whoever is here may go on in, the latest first. */
export function listLastSeats(): LastSeat[] {
  return allLastSeats()
    .filter(isOwnSeat)
    .toSorted((one, other) => other.at - one.at)
}

/** Makes this tab the one that plays in the seat, with what waits of earlier ones. */
export function holdSeat(seat: RoomSeat, names: Names = { character: '', campaignName: '' }): RoomSeat {
  const waiting = waitingOf(seat)
  const isNew = ({ id }: Command) => waiting.every((command) => command.id !== id)
  const held = { ...seat, pending: [...waiting, ...seat.pending.filter(isNew)], holder: randomId() }
  remember(held, names)
  return held
}

/** Lets this tab play in the seat beside those that do already. */
export function shareSeat(seat: RoomSeat): RoomSeat {
  const { seatId, holder } = readKept(seat.code)
  // What waits must have one tab that sends it.
  const isShared = holder && seatId === seat.seatId && waitingOf(seat).length === 0
  return isShared ? { ...seat, holder } : holdSeat(seat)
}

function waitingOf({ code, seatId }: Pick<RoomSeat, 'code' | 'seatId'>): readonly Command[] {
  const { waiting = [], ...kept } = readKept(code)
  return kept.seatId === seatId ? waiting : []
}

/** Remembers what would be lost with the tab: what it has waiting now, instead of what it had `before`. */
export function keepWaiting(seat: RoomSeat, before: readonly Command[] = []): void {
  const kept = readKept(seat.code)
  if (!seat.holder || kept.seatId !== seat.seatId || (before.length === 0 && seat.pending.length === 0)) return
  const isOthers = ({ id }: Command) => ![...before, ...seat.pending].some((command) => command.id === id)
  const waiting = [...waitingOf(seat).filter(isOthers), ...seat.pending]
  keepValue(keyStart + seat.code, JSON.stringify({ ...kept, waiting: waiting.length > 0 ? waiting : undefined }))
}

/** Takes over what the room tells of the seat, as long as it is this tab's. */
export function updateLastSeat(seat: RoomSeat, { character = '', campaignName = '' }: Partial<Names>): void {
  const kept = readKept(seat.code)
  if (!seat.holder || kept.holder !== seat.holder) return
  // A character that is gone leaves its name.
  const names = { character: character || (kept.character ?? ''), campaignName }
  const isSame = kept.character === names.character && kept.campaignName === campaignName && kept.userId === seat.userId
  if (!isSame) remember(seat, names)
}

function remember(seat: RoomSeat, names: Names): void {
  const { code, token, seatId, purseIds, userId, holder } = seat
  const kept = { code, token, seatId, purseIds, userId, holder, waiting: waitingOf(seat) }
  const text = JSON.stringify({ ...kept, ...names, at: Date.now() })
  // What is left of an earlier one would say that another tab has the seat.
  if (!keepValue(keyStart + code, text)) keepValue(keyStart + code, null)
}

/** Forgets a seat that is gone, unless another one in its room is remembered by now. */
export function forgetLastSeat({ code, seatId }: Pick<RoomSeat, 'code' | 'seatId'>): void {
  if (readKept(code).seatId === seatId) keepValue(keyStart + code, null)
}

/** Whether another tab of this browser has gone on in this tab's seat. */
export function isSeatTakenOver({ code, seatId, holder }: RoomSeat): boolean {
  const kept = readKept(code)
  return holder !== undefined && kept.seatId === seatId && kept.holder !== holder
}
