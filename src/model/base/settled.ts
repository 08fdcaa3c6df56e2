import { unfrozen } from './frozen.ts'
import { sameParts } from './same-parts.ts'

/**
 * A new result with all that it has in common with the one before as the very same objects; the one before itself when
 * nothing differs. Lists are compared from both ends, since one record comes, goes or changes at a time.
 */
export function settled<T>(result: T, before: T | undefined): T {
  if (before === undefined || result === before) return result
  if (result instanceof Set && before instanceof Set) return sameMembers(result, before) ? before : result
  if (result instanceof Map && before instanceof Map) return sameEntries(result, before) ? before : result
  if (Array.isArray(result) && Array.isArray(before)) return settledList(result, before) as T
  return sameParts(result, before) ? before : result
}

/**
 * The result before when the new one consists of the very same parts. It looks into none of them, which is all that
 * records put together from finished parts need.
 */
export function settledWhole<T extends object>(result: T, before: T | undefined): T {
  if (!before) return result
  if (Array.isArray(result) && Array.isArray(before)) return isSameList(result, before) ? before : result
  const [parts, partsBefore] = [Object.entries(result), Object.entries(before)]
  const isSame = parts.length === partsBefore.length && parts.every(([name, part]) => before[name as keyof T] === part)
  return isSame ? before : result
}

/** Whether two lists have the very same entries. */
export function isSameList(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((entry, index) => entry === b[index])
}

/** A record or a list with its members changed; the very same object where none is. */
export function changeMembers<T>(value: T, change: (member: unknown, name?: string) => unknown): T {
  if (Array.isArray(value)) return settledWhole(value.map((entry: unknown) => change(entry)) as T & object, value)
  if (typeof value !== 'object' || value === null) return value
  let changed: T | undefined
  for (const [name, member] of Object.entries(value)) {
    const next = change(member, name)
    if (next !== member) changed = { ...(changed ?? value), [name]: next }
  }
  return changed ?? value
}

function sameMembers(a: ReadonlySet<unknown>, b: ReadonlySet<unknown>): boolean {
  return a.size === b.size && [...a].every((member) => b.has(member))
}

function sameEntries(a: ReadonlyMap<unknown, unknown>, b: ReadonlyMap<unknown, unknown>): boolean {
  return a.size === b.size && [...a].every(([key, value]) => b.has(key) && sameParts(value, b.get(key)))
}

function settledList(result: readonly unknown[], before: readonly unknown[]): readonly unknown[] {
  const [parts, known] = [unfrozen(result), unfrozen(before)]
  const shorter = Math.min(parts.length, known.length)
  let start = 0
  while (start < shorter && isAlike(parts[start], known[start])) start += 1
  if (start === parts.length && start === known.length) return before
  let [end, endBefore] = [parts.length, known.length]
  while (end > start && endBefore > start && isAlike(parts[end - 1], known[endBefore - 1])) {
    end -= 1
    endBefore -= 1
  }
  return known.slice(0, start).concat(parts.slice(start, end), known.slice(endBefore))
}

/** Nearly all parts of a long list are the same objects. */
const isAlike = (a: unknown, b: unknown) => a === b || sameParts(a, b)
