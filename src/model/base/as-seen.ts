import { canonicalHash, hashText } from './canonical-hash.ts'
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

/** Whether a value still is as somebody saw it. */
export function sameAsSeen(stored: unknown, seen: unknown): boolean {
  return sameTextAsSeen(canonicalJson(stored), canonicalJson(seen))
}

/** The same for two canonical texts. */
export function sameTextAsSeen(stored: string, seen: string): boolean {
  return stored === seen || withoutTimes(stored) === withoutTimes(seen)
}

/** What a deal is about, part by part. */
type Terms = Readonly<Record<string, unknown>>

/**
 * Whether a deal's terms still are those that somebody agreed to: what, for how much, by whom. Others deal at the same
 * moment, so how much is left, what a purse holds and what time it is don't count here: whoever takes something asks then.
 * Older clients name those as well, beside the terms. Both may be JSON.
 */
export function sameTerms(terms: Terms | string, agreed: Terms | string): boolean {
  if (terms === agreed) return true
  const [now, seen] = [readTerms(terms), readTerms(agreed)]
  return Object.keys(now).every((part) => sameAsSeen(withoutStock(now[part]), withoutStock(seen[part])))
}

/** The quantity of a thing with an id is what is left of it; what is agreed on only names the id. */
function withoutStock(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(withoutStock)
  if (!('id' in value && 'quantity' in value)) return value
  const { quantity: _, ...thing } = value
  return thing
}

function readTerms(terms: Terms | string): Terms {
  if (typeof terms !== 'string') return terms
  try {
    return Object(JSON.parse(terms)) as Terms
  } catch {
    return {}
  }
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
