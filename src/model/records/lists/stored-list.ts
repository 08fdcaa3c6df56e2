import { isRecord } from '../../base/is-record.ts'

/*
 * Lists that devices kept for years, or that came from other devices: what can be read is read, and one spoilt entry
 * doesn't cost the others.
 */

export type StoredFields = Partial<Record<string, unknown>>

export function fieldsOf(value: unknown): StoredFields | undefined {
  return isRecord(value) ? value : undefined
}

/** The records of a list that comes by itself or under its name in the record that keeps it. */
export function listIn(stored: unknown, name: string): StoredFields[] {
  const list: unknown = Array.isArray(stored) ? stored : fieldsOf(stored)?.[name]
  return Array.isArray(list) ? list.map(fieldsOf).filter((entry) => entry !== undefined) : []
}

export function firstOfEach<T, K extends keyof T>(records: readonly T[], key: K): T[] {
  const seen = new Set<T[K]>()
  return records.filter((record) => !seen.has(record[key]) && seen.add(record[key]))
}

/** Text, or none where there is something else. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

export function trimmedText(value: unknown): string {
  return textOf(value).trim()
}

export function timeOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0
}
