/**
 * A list with a record in the place of its earlier self, at the end if it is new, or without it. Moved to the end, it would
 * tell players that something about it changed which they don't see.
 */
export function withReplaced<T extends object>(
  list: readonly T[],
  earlier: T | undefined,
  record: T | null | undefined,
): T[] {
  if (!earlier) return record ? [...list, record] : [...list]
  return list.flatMap((each) => (each === earlier ? (record ?? []) : each))
}
