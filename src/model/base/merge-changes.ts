import { findById } from './index-of-id.ts'
import { isRecord } from './is-record.ts'
import { sameParts } from './same-parts.ts'

/** What counts where both sides changed the same, somewhere in a field of the record; it may also refuse. */
export type Decide = <T>(mine: T, theirs: T, field: string) => T

type Fields = Partial<Record<string, unknown>>
type Entry = { readonly id: string }

/**
 * What was changed here, on top of what a record became meanwhile (a three-way merge): field by field, and in lists
 * whose entries have ids, entry by entry. Where both made the same of a value they agree.
 */
export function mergeChanges<T extends object>(base: T, mine: T, theirs: T, decide: Decide): T {
  const mergeValue = (was: unknown, own: unknown, other: unknown, field: string): unknown => {
    if (sameParts(own, was)) return other
    if (sameParts(other, was)) return own
    if (isEntryList(was) && isEntryList(own) && isEntryList(other)) return mergeEntries(was, own, other, field)
    return sameParts(own, other) ? own : decide(own, other, field)
  }
  const mergeFields = (was: Fields, own: Fields, other: Fields, within?: string): object => {
    const names = new Set([...Object.keys(own), ...Object.keys(other)])
    const merged = Array.from(names, (name) => {
      return [name, mergeValue(was[name], own[name], other[name], within ?? name)] as const
    })
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined))
  }
  const mergeEntries = (was: readonly Entry[], own: readonly Entry[], other: readonly Entry[], field: string) => {
    const [first, second] = isReordered(was, own) ? [own, other] : [other, own]
    const added = second.filter(({ id }) => !findById(first, id))
    return [...first, ...added].flatMap(({ id }) => {
      const [before, here, there] = [was, own, other].map((list) => findById(list, id))
      if (before && here && there) return mergeFields({ ...before }, { ...here }, { ...there }, field)
      return mergeValue(before, here, there, field) ?? []
    })
  }
  return mergeFields({ ...base }, { ...mine }, { ...theirs }) as T
}

/** The same, but nothing where both changed the same field, unless it is told which counts. */
export function mergeUnlessClashing<T extends object>(
  base: T,
  mine: T,
  theirs: T,
  prefer?: 'mine' | 'theirs',
): T | undefined {
  let isClear = true
  const merged = mergeChanges(base, mine, theirs, (own, other) => {
    // A phone's keyboard puts a space after each word. What was just saved comes back without it.
    if (typeof own === 'string' && typeof other === 'string' && own.trim() === other.trim()) return own
    if (!prefer) isClear = false
    return prefer === 'theirs' ? other : own
  })
  return isClear ? merged : undefined
}

/** The same for a record with lists whose entries have no ids: `keys` says of each which field tells its entries apart. */
export function mergeByKeys<T extends object>(keys: { readonly [List in keyof T]?: string }) {
  const lists = Object.entries<string | undefined>(keys)
  const withEntries = (record: T, change: (entry: Fields, key: string) => Fields): T => {
    const changed = lists.flatMap(([list, key = '']) => {
      const entries = (record as Partial<Record<string, readonly Fields[]>>)[list]
      return entries ? [[list, entries.map((entry) => change(entry, key))] as const] : []
    })
    return { ...record, ...Object.fromEntries(changed) }
  }
  const withIds = (record: T) => withEntries(record, (entry, key) => ({ id: entry[key], ...entry }))
  return (base: T, mine: T, theirs: T, prefer?: 'mine' | 'theirs'): T | undefined => {
    const merged = mergeUnlessClashing(withIds(base), withIds(mine), withIds(theirs), prefer)
    return merged && withEntries(merged, ({ id: _, ...entry }) => entry)
  }
}

function isEntryList(value: unknown): value is readonly Entry[] {
  return Array.isArray(value) && value.every((entry) => isRecord(entry) && typeof entry['id'] === 'string')
}

/** Whether it isn’t just the same order with new entries at its end. */
function isReordered(was: readonly Entry[], own: readonly Entry[]): boolean {
  const kept = was.filter(({ id }) => findById(own, id))
  return kept.some(({ id }, index) => own[index]?.id !== id)
}
