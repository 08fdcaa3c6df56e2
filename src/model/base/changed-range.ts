/** The stretch in which two versions of a list differ: what stands before `start` and after the ends is identical. */
export interface ChangedRange {
  start: number
  endBefore: number
  endAfter: number
}

/** The last answer for a list: checks, ordering and storage all ask about the same two versions. */
const known = new WeakMap<readonly unknown[], { before: readonly unknown[]; range: ChangedRange }>()

/** Compares by identity, so that one new line among twenty thousand is found in microseconds. */
export function changedRange(before: readonly unknown[], after: readonly unknown[]): ChangedRange {
  const entry = known.get(after)
  if (entry?.before === before) return entry.range
  const range = compare(before, after)
  if (Object.isFrozen(after)) known.set(after, { before, range })
  return range
}

function compare(before: readonly unknown[], after: readonly unknown[]): ChangedRange {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  let [endBefore, endAfter] = [before.length, after.length]
  while (endBefore > start && endAfter > start && before[endBefore - 1] === after[endAfter - 1]) {
    endBefore -= 1
    endAfter -= 1
  }
  return { start, endBefore, endAfter }
}
