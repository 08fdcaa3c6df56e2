import { canonicalJson } from '../../base/canonical-json.ts'
import { isRecord } from '../../base/is-record.ts'
import { sameParts } from '../../base/same-parts.ts'
import { isSameList } from '../../base/settled.ts'
import type { JournalPath, JournalStep } from './journal-path.ts'

interface JournalPathChange {
  path: JournalPath
  /** Null where there was, or is to be, nothing. */
  before: unknown
  after: unknown
}

type Fields = Partial<Record<string, unknown>>

/** Up to this length a value travels whole, however little of it changed. */
const wholeLength = 4096

/** What turns one journal into another, each change as deep inside as its size is worth it. */
export function journalPathDiff(before: unknown, after: unknown): JournalPathChange[] {
  const changes: JournalPathChange[] = []
  if (isRecord(before) && isRecord(after)) compareFields(before, after, [], changes)
  else compare(before, after, [], changes)
  return changes
}

function compareFields(before: Fields, after: Fields, path: JournalPath, changes: JournalPathChange[]): void {
  for (const name of unionOf(Object.keys(before), Object.keys(after)))
    compare(before[name], after[name], [...path, name], changes)
}

function compare(before: unknown, after: unknown, path: JournalPath, changes: JournalPathChange[]): void {
  if (sameParts(before, after)) return
  if (isLong(before) || isLong(after)) {
    if (isRecord(before) && isRecord(after)) return compareFields(before, after, path, changes)
    const [recordsBefore, recordsAfter] = [recordsById(before), recordsById(after)]
    if (recordsBefore && recordsAfter && keepsOrder(recordsBefore.keys(), recordsAfter.keys()))
      return compareRecords(recordsBefore, recordsAfter, path, changes)
  }
  changes.push({ path, before: before ?? null, after: after ?? null })
}

function compareRecords(
  before: ReadonlyMap<string, Fields>,
  after: ReadonlyMap<string, Fields>,
  path: JournalPath,
  changes: JournalPathChange[],
): void {
  const at = (id: string): JournalStep[] => [...path, { id }]
  for (const [id, record] of before) if (!after.has(id)) changes.push({ path: at(id), before: record, after: null })
  for (const [id, record] of after) {
    const earlier = before.get(id)
    if (earlier && isLong(earlier)) compare(earlier, record, at(id), changes)
    else if (!sameParts(earlier, record)) changes.push({ path: at(id), before: earlier ?? null, after: record })
  }
}

/** A list whose entries are all records with an id of their own, by that id. */
export function recordsById(list: unknown): Map<string, Fields> | undefined {
  if (!Array.isArray(list)) return undefined
  const records = new Map<string, Fields>()
  for (const record of list as unknown[]) {
    if (!isRecord(record) || typeof record.id !== 'string' || !record.id || records.has(record.id)) return undefined
    records.set(record.id, record)
  }
  return records
}

/** Records can be removed anywhere and added at the end; any other order travels as the whole list. */
export function keepsOrder(before: Iterable<string>, after: Iterable<string>): boolean {
  const [old, current] = [new Set(before), new Set(after)]
  const ids = [...current]
  const firstNew = ids.findIndex((id) => !old.has(id))
  const kept = firstNew < 0 ? ids : ids.slice(0, firstNew)
  const surviving = [...old].filter((id) => current.has(id))
  return isSameList(surviving, kept)
}

/** Whether a value's text is too long to travel whole. With pictures it takes megabytes, so only a short one is written. */
function isLong(value: unknown): boolean {
  const open = [value]
  let least = 0
  for (let next = open.pop(); next !== undefined; next = open.pop()) {
    least += typeof next === 'string' ? next.length : 1
    if (least > wholeLength) return true
    if (typeof next === 'object' && next !== null)
      for (const part of Object.values(next)) if (part !== undefined) open.push(part)
  }
  return value !== undefined && canonicalJson(value).length > wholeLength
}

function unionOf(first: readonly string[], second: readonly string[]): Set<string> {
  return new Set([...first, ...second])
}
