import { randomId } from '#contract/cryptography.ts'
import { plainText } from '#model/base/search.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue, valueKeys } from '#platform/device-values.ts'
import { isOwnSeat, signedInAccountId } from '../whose.ts'
import type { RoomSeat } from './room-seat.ts'

/*
 * Phones close tabs, and a player's seat ends with its tab. So the browser remembers the seats that it had: whoever comes
 * back can go on in theirs, and two players of one phone each have one.
 */

interface Names {
  /** Who is played there, and by whom. */
  character: string
  player?: string | undefined
  campaignName: string
  /** Where whoever loses the seat can join again. */
  inviteSession?: string | undefined
}

export interface LastSeat extends Pick<RoomSeat, 'code' | 'token' | 'seatId' | 'purseIds' | 'userId'>, Names {
  /** What its tabs did and the room doesn't have yet: whoever goes on in the seat sends it. */
  waiting?: readonly Command[]
  /** The tab that plays in it, until another one goes on there. */
  holder: string
  at: number
}

const keyStart = 'coinreckon.player.last-seat.v1.'

type SeatId = Pick<RoomSeat, 'code' | 'seatId'>

const readAt = (key: KeptKey) => (parseValue(readValue(key)) ?? {}) as Partial<LastSeat>

/** Earlier versions kept one seat for each room. */
function keyOf({ code, seatId }: SeatId): KeptKey {
  const roomKey = ownersKey`${keyStart}${code}`
  return readAt(roomKey).seatId === seatId ? roomKey : ownersKey`${roomKey}.${seatId}`
}

const readKept = (seat: SeatId) => readAt(keyOf(seat))

/** Everybody's. */
export function allLastSeats(): LastSeat[] {
  const seats = valueKeys(keyStart).map((key) => readAt(key))
  // Until the room has answered, there is nobody to go on as.
  return seats.filter((seat): seat is LastSeat => Boolean(seat.token && seat.character))
}

/** Those in which whoever is here may go on, the latest first. */
export function listLastSeats(): LastSeat[] {
  return allLastSeats()
    .filter(isOwnSeat)
    .toSorted((one, other) => other.at - one.at)
}

/** Whether an account had a seat here that opens when it signs in again. */
export function hasAwaitedSeat(): boolean {
  return signedInAccountId() === null && !allLastSeats().every(isOwnSeat)
}

/** Makes this tab the one that plays in the seat, with what waits of earlier ones. */
export function holdSeat(seat: RoomSeat, names: Names = { character: '', campaignName: '' }): RoomSeat {
  const { waiting = [] } = readKept(seat)
  const isNew = ({ id }: Command) => waiting.every((command) => command.id !== id)
  const held = { ...seat, pending: [...waiting, ...seat.pending.filter(isNew)], holder: randomId() }
  remember(held, names)
  return held
}

/** Lets this tab play in the seat beside those that do already. */
export function shareSeat(seat: RoomSeat): RoomSeat {
  const { holder, waiting = [] } = readKept(seat)
  // What waits must have one tab that sends it.
  const isShared = holder && waiting.length === 0
  return isShared ? { ...seat, holder } : holdSeat(seat)
}

/** What other tabs of this seat have waiting. */
export function waitingBeside(seat: RoomSeat): readonly Command[] {
  const { waiting = [] } = seat.holder ? readKept(seat) : {}
  return waiting.filter(({ id }) => seat.pending.every((command) => command.id !== id))
}

/** Remembers what would be lost with the tab: what it has waiting now, instead of what it had `before`. */
export function keepWaiting(seat: RoomSeat, before: readonly Command[] = []): void {
  const kept = readKept(seat)
  if (!seat.holder || !kept.seatId || (before.length === 0 && seat.pending.length === 0)) return
  const isOthers = ({ id }: Command) => ![...before, ...seat.pending].some((command) => command.id === id)
  const waiting = [...(kept.waiting ?? []).filter(isOthers), ...seat.pending]
  keepValue(keyOf(seat), JSON.stringify({ ...kept, waiting: waiting.length > 0 ? waiting : undefined }))
}

/** Whether whoever goes on in the seat later sends what waits in this tab. */
export function isWaitingKept(seat: RoomSeat): boolean {
  const { waiting = [] } = readKept(seat)
  return seat.pending.every(({ id }) => waiting.some((command) => command.id === id))
}

/** Takes over what the room tells of the seat, as long as it is this tab's. */
export function updateLastSeat(seat: RoomSeat, { character = '', campaignName = '', ...others }: Partial<Names>): void {
  const kept = readKept(seat)
  if (!seat.holder || kept.holder !== seat.holder) return
  // A character that is gone leaves its name.
  const names = { ...others, character: character || (kept.character ?? ''), campaignName }
  const isSame = (Object.keys(names) as (keyof Names)[]).every((name) => kept[name] === names[name])
  // A phone may keep the tab for months, while its player comes and goes at another table.
  const isOfToday = new Date(kept.at ?? 0).toDateString() === new Date().toDateString()
  if (!isSame || !isOfToday || kept.userId !== seat.userId) remember(seat, names)
}

function remember(seat: RoomSeat, names: Names): void {
  const { code, token, seatId, purseIds, userId, holder } = seat
  const kept = { code, token, seatId, purseIds, userId, holder, waiting: readKept(seat).waiting }
  const text = JSON.stringify({ ...kept, ...names, at: Date.now() })
  // What is left of an earlier one would say that another tab has the seat.
  if (!keepValue(keyOf(seat), text)) forgetLastSeat(seat)
}

/** A guest's seat is an account's from now on, and shown to nobody else. */
export function giveSeatToAccount(seat: SeatId, userId: string): void {
  keepValue(keyOf(seat), JSON.stringify({ ...readKept(seat), userId }))
}

/** Where a seat's player can join again: a page that was just loaded hasn't heard it from the room. */
export const invitationOf = (seat: SeatId) => readKept(seat).inviteSession

/** Forgets a seat that is gone, but for what proves a guest's private notes theirs once they take the character again. */
export function forgetLastSeat(seat: SeatId): void {
  const { token, player, userId, purseIds: [character = ''] = [] } = readKept(seat)
  keepValue(keyOf(seat), null)
  if (!token || !player || userId) return
  // Only the last secret counts, and the name may have been written otherwise before.
  for (const key of valueKeys(`${earlierStart}${seat.code}.`))
    if (readValue(key)?.startsWith(`${seat.seatId}.`)) keepValue(key, null)
  keepValue(earlierKey(seat.code, character, player), token)
}

const earlierStart = 'coinreckon.player.earlier-seat.v1.'

/** Who somebody without an account is, for as long as they use this window. */
export const guestName = (code: string, player: string) => `${code}/${player}`

/** Others who use the device have a name of their own. */
const earlierKey = (...of: [code: string, character: string, player: string]) =>
  ownersKey`${earlierStart}${of.join('.')}`

/** The seats that guests of this device gave up. */
function earlierGuests() {
  return valueKeys(earlierStart).map((key) => {
    const [code = '', character = '', ...name] = key.slice(earlierStart.length).split('.')
    const [player, token] = [name.join('.'), readValue(key) ?? '']
    return { code, character, player, token, seatId: token.replace(/\..*/, ''), guest: guestName(code, player) }
  })
}

/** Whether a guest of this device has played the character, or anybody, in whichever room, and has no seat there now. */
export function wasGuests(character?: string): boolean {
  return earlierGuests().some((seat) => character === undefined || seat.character === character)
}

/**
 * The seats that a guest of that name once had in the room, or as the character in whichever: what they wrote privately is
 * kept for them. `guest` is who they were there.
 */
export function earlierSeats(code: string, player: string, character?: string) {
  return earlierGuests().filter(
    (seat) => isCalled(seat, player) && (seat.code === code || seat.character === character),
  )
}

/**
 * The secrets of seats that a guest of that name had as the character, first those given up: in a room that is made anew,
 * they prove whose the private notes of earlier ones are. In the same room, those of characters that are gone do, too.
 */
export function earlierSeatTokens(character: string, player: string, code = ''): string[] {
  const kept = allLastSeats().filter((seat) => !seat.userId && isCalled(seat, player) && seat.purseIds[0] === character)
  return [...earlierSeats(code, player, character), ...kept].map(({ token }) => token)
}

/** Whether anybody else has played on this device, as on a club's tablet. */
export const isShared = (player: string) =>
  [...earlierGuests(), ...allLastSeats()].some((seat) => !isCalled(seat, player))

/**
 * What a room is shown of them: as many as it reads. Where nobody else has ever played, it picks out the campaign's by itself:
 * whose character died between two rooms comes as the next one.
 */
export function tokensToShow(...of: Parameters<typeof earlierSeatTokens>): string {
  const own = isShared(of[1]) ? [] : [...earlierGuests(), ...allLastSeats().filter(({ userId }) => !userId)]
  return [...new Set([...earlierSeatTokens(...of), ...own.map(({ token }) => token)])].slice(0, 40).join(' ')
}

/** Months later, hardly anybody knows whether they were “Wren” or “wren”, and may have been both. */
export const isCalled = ({ player = '' }: Pick<LastSeat, 'player'>, name: string) =>
  plainText(player) === plainText(name)

/** Whether another tab of this browser has gone on in this tab's seat. */
export function isSeatTakenOver(seat: RoomSeat): boolean {
  const { holder } = readKept(seat)
  return seat.holder !== undefined && holder !== undefined && holder !== seat.holder
}
