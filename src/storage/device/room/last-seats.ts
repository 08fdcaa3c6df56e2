import { randomId } from '#contract/cryptography.ts'
import { keepValue, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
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

export interface LastSeat
  extends Pick<RoomSeat, 'code' | 'token' | 'seatId' | 'purseIds' | 'userId' | 'unsent'>, Names {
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

/** Those of all rooms, the latest first. */
export function listLastSeats(): LastSeat[] {
  const seats = valueKeys(keyStart).flatMap((key) => readLastSeat(key.slice(keyStart.length)) ?? [])
  return seats.toSorted((one, other) => other.at - one.at)
}

/** Makes this tab the one that plays in the seat. */
export function holdSeat(seat: RoomSeat, names: Names = { character: '', campaignName: '' }): RoomSeat {
  const held = { ...seat, unsent: unsentOf(seat), holder: randomId() }
  remember(held, names)
  return held
}

/** Lets this tab play in the seat beside those that do already. */
export function shareSeat(seat: RoomSeat): RoomSeat {
  const { seatId, holder } = readKept(seat.code)
  // What is told here as lost, another tab must not send after all.
  const isShared = holder && seatId === seat.seatId && unsentOf(seat) === undefined
  return isShared ? { ...seat, holder } : holdSeat(seat)
}

function unsentOf({ code, seatId }: Pick<RoomSeat, 'code' | 'seatId'>): readonly string[] | undefined {
  const kept = readKept(code)
  return kept.seatId === seatId ? kept.unsent : undefined
}

/** Remembers what would be lost with the tab: `ids` instead of those that it had waiting `before`. */
export function keepUnsent({ code, holder }: RoomSeat, ids: readonly string[], before: readonly string[]): void {
  const kept = readKept(code)
  if (!holder || kept.holder !== holder) return
  const { unsent = [] } = kept
  const next = [...new Set([...unsent.filter((id) => !before.includes(id)), ...ids])]
  if (next.join() === unsent.join()) return
  keepValue(keyStart + code, JSON.stringify({ ...kept, unsent: next.length > 0 ? next : undefined }))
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
  const kept = { code, token, seatId, purseIds, userId, holder, unsent: unsentOf(seat) }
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
