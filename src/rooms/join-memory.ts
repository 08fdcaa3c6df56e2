import { cutText } from '#model/base/text.ts'
import { anybodysKey, keepValue, type KeptKey, ownersKey, readValue } from '#platform/device-values.ts'
import { earlierSeats, earlierSeatTokens, isCalled, isShared, listLastSeats } from '#storage/device/room/last-seats.ts'
import { signedInAccountId, verifiedAccountId } from '#storage/device/whose.ts'

/*
 * What this device remembers of joining a room.
 */

const tipsKey = anybodysKey('coinreckon.join.tips.v1')
const dismissedKey = anybodysKey('coinreckon.join.tips.dismissed.v1')

const longestName = 80

/** An account's name is shown to nobody who sits down after it. */
function nameKey(account = verifiedAccountId()): KeptKey {
  const guestKey = anybodysKey('coinreckon.join.name.v1')
  return account === null ? guestKey : ownersKey`${guestKey}.${account}`
}

/**
 * What the player was called the last time. Where a guest's private notes open by that name, or that guest still has a
 * seat, whoever comes next says who they are. So do guests of a device that several use: they would sit down as somebody else.
 */
export function readJoinName(room: string, characters: readonly { id: string }[]): { name: string; isAsked: boolean } {
  const name = cutText(readValue(nameKey()) ?? '', longestName)
  const isAsked =
    earlierSeats(room, name).length > 0 ||
    listLastSeats().some(({ code, player, userId }) => code === room && player === name && !userId) ||
    characters.some(({ id }) => earlierSeatTokens(id, name).length > 0)
  const isAnybodys = verifiedAccountId() === null && isShared(name)
  return { name: isAsked || isAnybodys ? '' : name, isAsked }
}

/**
 * Whether the private notes that a guest left here would open to somebody who may only be called the same. Where nobody
 * else has ever played, it is the same player; where an account is signed in, whoever has it uses the device, too, and may
 * have been that guest.
 */
export function mayBeNamesake(code: string, character: string, player: string): boolean {
  const account = signedInAccountId()
  const isOwners = account === null || isCalled({ player: readValue(nameKey(account)) ?? '' }, player)
  return (!isOwners || isShared(player)) && earlierSeatTokens(character, player, code).length > 0
}

export function rememberJoinName(name: string): void {
  const own = cutText(name.trim(), longestName)
  if (own) keepValue(nameKey(), own)
}

/** The guest who was called so has an account now. */
export function giveJoinName(name: string, account: string): void {
  keepValue(nameKey(account), name)
  if (readValue(nameKey(null)) === name) keepValue(nameKey(null), null)
}

/** Shows the tips for getting started in this window, unless somebody has had enough of them. */
export function armJoinTips(): void {
  if (readValue(dismissedKey) === null) keepValue(tipsKey, '1', 'sessionStorage')
}

export function shouldShowJoinTips(): boolean {
  return readValue(tipsKey, 'sessionStorage') === '1' && readValue(dismissedKey) === null
}

export function dismissJoinTips(): void {
  keepValue(tipsKey, null, 'sessionStorage')
  keepValue(dismissedKey, '1')
}
