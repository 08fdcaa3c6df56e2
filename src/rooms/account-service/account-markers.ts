import { sessionLife } from '#contract/session-life.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { signedInAccountId } from '#storage/device/whose.ts'

/** What this device remembers of the signed-in account. */
export const accountTokenKey = anybodysKey('coinreckon.account.token.v1')
const tokenEndKey = anybodysKey('coinreckon.account.token.until.v1')
/** The installation of the phone app that the token was issued to. */
export const tokenInstallKey = anybodysKey('coinreckon.account.token.install.v1')
/** "yes" while an account is in use here; without it, nothing tells the server that somebody is online. */
export const activeAccountKey = anybodysKey('coinreckon.account.active')
/** The room that an account played in in this window until it was signed out, or the device lent. */
export const awaitedKey = anybodysKey('coinreckon.player.awaited.v1')

/** Whether an account's session ended by itself: whoever signs out leaves no token. */
export const hasSessionEnded = () => signedInAccountId() === null && readValue(accountTokenKey) !== null

export function keepAccountToken(token: string | null): void {
  keepValue(accountTokenKey, token)
  keepValue(tokenEndKey, token && String(Date.now() + sessionLife * 1000))
}

/** Whether that was because of its age, and nobody ended it from another device. */
export const hasSessionAged = (now = Date.now()) => Number(readValue(tokenEndKey) ?? Infinity) <= now
