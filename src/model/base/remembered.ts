import { sameParts } from './same-parts.ts'
import { isFrozen } from './frozen.ts'
import { must, parseOrRefuse } from './refusal.ts'
import type { z } from './schema.ts'

/**
 * Keeps what was found out about a record with the record. A campaign's records are frozen, so it holds for as long as
 * the record exists; a change makes a new record, which is looked at again. What isn't frozen yet is never remembered.
 */
export function remembered<T extends object, R>(learn: (value: T) => R): (value: T) => R {
  const known = new WeakMap<T, { result: R }>()
  return (value) => {
    const entry = known.get(value)
    if (entry) return entry.result
    const result = learn(value)
    if (isFrozen(value)) known.set(value, { result })
    return result
  }
}

/** Turns any value into a T, or refuses it. */
export type Reader<T> = (value: unknown) => T

/**
 * Reads by a schema, filling in its defaults and dropping what it doesn't name. The result is the very same object when
 * that changes nothing: otherwise every command would rewrite, and every screen redraw, what nobody touched.
 */
export function recordReader<S extends z.ZodType>(schema: S): Reader<z.output<S>> {
  const read = (value: unknown): z.output<S> => {
    const parsed = parseOrRefuse(schema, value)
    return sameParts(parsed, value) ? (value as z.output<S>) : parsed
  }
  const readObject = remembered(read)
  return (value) => (typeof value === 'object' && value !== null ? readObject(value) : read(value))
}

/** Reads a list record by record, so that one new entry among thousands costs one check. A missing list is empty. */
export function listReader<S extends z.ZodType>(schema: S): Reader<z.output<S>[]> {
  const readEntry = recordReader(schema)
  const readList = remembered((list: readonly unknown[]) => {
    const entries = list.map((entry) => readEntry(entry))
    return entries.every((entry, index) => entry === list[index]) ? (list as z.output<S>[]) : entries
  })
  return (value = emptyList) => {
    must(Array.isArray(value), 'A list was expected here.')
    return readList(value)
  }
}

const emptyList: readonly unknown[] = Object.freeze([])
