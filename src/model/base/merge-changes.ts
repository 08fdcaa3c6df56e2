import { sameParts } from './same-parts.ts'

type Fields = Partial<Record<string, unknown>>

/**
 * Writes what was edited here into what a record became meanwhile (a three-way merge). Where both changed the same
 * field, `prefer` says whose words count; without it the result is of no use, and `clashes` names those fields.
 */
export function mergeChanges(prefer?: 'mine' | 'theirs') {
  const clashes: string[] = []
  const value = <T>(name: string, was: T, own: T, other: T): T => {
    if (sameParts(own, was)) return other
    if (sameParts(other, was) || sameParts(own, other)) return own
    if (!prefer) clashes.push(name)
    return prefer === 'theirs' ? other : own
  }
  const fields = <T extends object>(was: Fields, own: Fields, other: Fields): T => {
    const names = new Set([...Object.keys(own), ...Object.keys(other)])
    const merged = [...names].map((name) => [name, value(name, was[name], own[name], other[name])] as const)
    return Object.fromEntries(merged.filter(([, kept]) => kept !== undefined)) as T
  }
  return { clashes, value, fields }
}
