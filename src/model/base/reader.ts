import { must, parseOrRefuse } from './refusal.ts'
import { remembered } from './remembered.ts'
import { sameParts } from './same-parts.ts'
import type { z } from './schema.ts'

/** Turns any value into a T, or refuses it. */
export type Reader<T> = (value: unknown) => T

const drafts = new WeakSet()

/**
 * What somebody still writes, such as a name that is empty for now: every reader gives it back as it is. It has to be
 * whole, since no defaults are filled in.
 */
export function beingWritten<T extends object>(draft: T): T {
  drafts.add(draft)
  return draft
}

/** Reads each record once, and no draft. */
export function readingOnce<T>(read: (value: object) => T): (value: object) => T {
  const readStored = remembered(read)
  return (value) => (drafts.has(value) ? (value as T) : readStored(value))
}

/**
 * A reader whose result is the very same object when parsing changes nothing: otherwise every command would rewrite,
 * and every screen redraw, what nobody touched.
 */
export function keepingReader<T>(parse: Reader<T>): Reader<T> {
  const read = (value: unknown): T => {
    const parsed = parse(value)
    return sameParts(parsed, value) ? (value as T) : parsed
  }
  const readObject = readingOnce(read)
  return (value) => (typeof value === 'object' && value !== null ? readObject(value) : read(value))
}

/** Reads by a schema, filling in its defaults and dropping what it doesn't name. */
export function recordReader<S extends z.ZodType>(schema: S): Reader<z.output<S>> {
  return keepingReader((value) => parseOrRefuse(schema, value))
}

/** Reads a list record by record, so that one new entry among thousands costs one check. A missing list is empty. */
export function listReader<S extends z.ZodType>(schema: S): Reader<z.output<S>[]> {
  const readEntry = recordReader(schema)
  const readList = remembered((list: readonly unknown[]) => readEntries(list, readEntry))
  return (value = emptyList) => {
    must(Array.isArray(value), 'A list was expected here.')
    return readList(value)
  }
}

/** The very same list when every entry reads as it is. */
export function readEntries<Stored, T>(list: readonly Stored[], readEntry: (stored: Stored) => T): T[] {
  const entries = list.map((entry) => readEntry(entry))
  return entries.every((entry, index) => Object.is(entry, list[index])) ? (list as unknown as T[]) : entries
}

const emptyList: readonly unknown[] = Object.freeze([])
