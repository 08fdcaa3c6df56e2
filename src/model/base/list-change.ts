/** What differs between two versions of a list, by identity. */
interface ListChange<T> {
  /** The stretch of the new version outside of which both are the same, place by place. */
  start: number
  endAfter: number
  /** Records that only the new version has, and only the old one; a changed record is in both. */
  added: readonly T[]
  removed: readonly T[]
}

/**
 * The last answer for a list: checks, ordering and storage all ask about the same two versions. It doesn't hold on to the
 * one before, or each version would keep all earlier ones in memory.
 */
const known = new WeakMap<readonly unknown[], WeakMap<readonly unknown[], ListChange<unknown>>>()

/** Compares by identity, so that one new line among twenty thousand is found without looking into any. */
export function listChange<T>(before: readonly T[], after: readonly T[]): ListChange<T> {
  if (before === after) return { start: after.length, endAfter: after.length, added: [], removed: [] }
  const last = known.get(after)?.get(before)
  if (last) return last as ListChange<T>
  const change = compare(before, after)
  if (Object.isFrozen(after)) known.set(after, new WeakMap([[before, change]]))
  return change
}

function compare<T>(before: readonly T[], after: readonly T[]): ListChange<T> {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  let [endBefore, endAfter] = [before.length, after.length]
  while (endBefore > start && endAfter > start && before[endBefore - 1] === after[endAfter - 1]) {
    endBefore -= 1
    endAfter -= 1
  }
  const [old, current] = [before.slice(start, endBefore), after.slice(start, endAfter)]
  return { start, endAfter, added: without(current, old), removed: without(old, current) }
}

function without<T>(list: readonly T[], others: readonly T[]): readonly T[] {
  if (list.length === 0 || others.length === 0) return list
  const known = new Set(others)
  return list.filter((record) => !known.has(record))
}
