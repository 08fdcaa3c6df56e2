import { hashText } from './canonical-hash.ts'
import { canonicalJson } from './canonical-json.ts'
import { sameParts } from './same-parts.ts'

/*
 * Many commands name what their user saw, and are refused once it is otherwise. A device shows what it did with the times
 * of its own clock until the room has answered, and its user goes on meanwhile: so when something was done never counts
 * here, only whether it was.
 */

/** Whether a field says by somebody's clock when something was done. */
export const isClockTime = (name: string, value: unknown): boolean =>
  typeof value === 'number' && (name === 'at' || name.endsWith('At'))

/** Each device counts and stamps what it changes by itself. */
export const isCount = (name: string, value: unknown): boolean => name === 'revision' || isClockTime(name, value)

/**
 * Whether a value still is as somebody saw it. They tell it as it was, as its canonical JSON, or as a hash, which older
 * clients made with the times in it.
 */
export function isAsSeen(now: unknown, seen: unknown): boolean {
  // Records can hold pictures and years of fog: most are found to be the same without writing them out.
  if (sameParts(now ?? null, seen ?? null, isClockTime)) return true
  const text = typeof now === 'string' ? now : canonicalJson(now)
  if (typeof seen !== 'string') return withoutTimes(text) === withoutTimes(canonicalJson(seen))
  return withoutTimes(text) === withoutTimes(seen) || [hashText(withoutTimes(text)), hashText(text)].includes(seen)
}

/** Tells what somebody saw, where that would be too long to send. */
export function seenHash(value: unknown): string {
  return hashText(withoutTimes(canonicalJson(value)))
}

/** Inside a text, quotes have a backslash: only the names of fields match. */
const withoutTimes = (json: string) => json.replace(/"(at|\w*At)":-?\d[^,}]*/g, '"$1":0')
