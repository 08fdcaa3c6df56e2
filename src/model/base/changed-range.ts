/** The stretch in which two versions of a list differ: what stands before `start` and after the ends is identical. */
export interface ChangedRange {
  start: number
  endBefore: number
  endAfter: number
}

/** Compares by identity, so that one new line among twenty thousand is found in microseconds. */
export function changedRange(before: readonly unknown[], after: readonly unknown[]): ChangedRange {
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
