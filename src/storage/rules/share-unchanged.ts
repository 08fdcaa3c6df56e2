import { isRecord } from '#model/base/is-record.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import { settledWhole } from '#model/base/settled.ts'

/**
 * A newly read version of a value, in which everything that is as before is the very same object as before. Checks,
 * screens and the database then have to do only with what really changed.
 */
export function shareUnchanged<T>(before: T, after: T): T {
  return deepFreeze(share(before, after) as T)
}

function share(before: unknown, after: unknown): unknown {
  if (Object.is(before, after)) return after
  if (Array.isArray(before) && Array.isArray(after)) return shareList(before, after)
  return isRecord(before) && isRecord(after) ? shareRecord(before, after) : after
}

function shareList(before: readonly unknown[], after: readonly unknown[]): readonly unknown[] {
  let counterparts: Map<unknown, unknown> | undefined
  const shared = after.map((entry, index) => {
    if (entry === before[index]) return entry
    const key = keyOf(entry)
    if (key === undefined || keyOf(before[index]) === key) return share(before[index], entry)
    // From the first record that moved on, records are found by their ids.
    counterparts ??= new Map(before.map((old) => [keyOf(old), old]))
    return share(counterparts.get(key), entry)
  })
  return settledWhole(shared, before)
}

function keyOf(value: unknown): unknown {
  return isRecord(value) ? (value.id ?? value.purseId) : undefined
}

function shareRecord(before: Record<string, unknown>, after: Record<string, unknown>): Record<string, unknown> {
  const names = Object.keys(after)
  const shared = Object.fromEntries(names.map((name) => [name, share(before[name], after[name])]))
  const same =
    names.length === Object.keys(before).length &&
    names.every((name) => shared[name] === before[name] && name in before)
  return same ? before : shared
}
