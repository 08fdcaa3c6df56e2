import { canonicalHash, hashText } from './canonical-hash.ts'
import { canonicalJson } from './canonical-json.ts'

/*
 * Many commands name what their user saw, and are refused once it is otherwise. A device shows what it did with the times
 * of its own clock until the room has answered, and its user goes on meanwhile: so when something was done never counts
 * here, only whether it was.
 */

/** Whether a field says by somebody's clock when something was done. */
export const isClockTime = (name: string, value: unknown): boolean =>
  typeof value === 'number' && (name === 'at' || name.endsWith('At'))

/** Whether a value still is as somebody saw it. */
export function sameAsSeen(stored: unknown, seen: unknown): boolean {
  return sameTextAsSeen(canonicalJson(stored), canonicalJson(seen))
}

/** The same for two canonical texts. */
export function sameTextAsSeen(stored: string, seen: string): boolean {
  return stored === seen || withoutTimes(stored) === withoutTimes(seen)
}

/** Tells what somebody saw, where that would be too long to send. */
export function seenHash(value: unknown): string {
  return hashText(withoutTimes(canonicalJson(value)))
}

/** Whether a value still is what a hash tells. Older clients have the times in it. */
export function sameHashAsSeen(stored: unknown, seen: string): boolean {
  return seen === seenHash(stored) || seen === canonicalHash(stored)
}

/** Inside a text, quotes have a backslash: only the names of fields match. */
const withoutTimes = (json: string) => json.replace(/"(at|\w*At)":-?\d[^,}]*/g, '"$1":0')
