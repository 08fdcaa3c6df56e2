/*
 * Wraps view parts so that the records in them pass through the redaction for unidentified items.
 * The holdings and the journal's events make an index, the index makes a function that covers one
 * record and remembers the result, and each wrapped part applies that function to its own value.
 * Remembered results belong to one index, because the function that keeps them is made from it.
 */
import { remembered } from '../base/remembered.ts'
import { unidentifiedHoldings, unidentifiedIndex } from '../rules/items/identity-index.ts'
import { redactUnidentified } from '../rules/items/redact-unidentified.ts'
import type { PartsOf } from './assemble.ts'
import { viewPart, type ViewPart } from './viewing.ts'

const unidentified = viewPart(({ table }) => [table.holdings], unidentifiedHoldings)

/**
 * Sessions and requests go in empty, so the index rests on holdings and events alone.
 */
export const identities = viewPart(
  (viewing) => [unidentified(viewing), viewing.table.journal.events],
  (holdings, events) => unidentifiedIndex({ holdings, journal: { sessions: [], requests: [], events } }),
)

/** Covers one record, and keeps the result with it: the rest of a list isn't gone through again. */
const cover = viewPart(
  (viewing) => [identities(viewing)],
  (index) => remembered((record: object) => redactUnidentified(record, index)),
)

/** A part of the view without the truth about unidentified items, wherever it may be written. */
export function covered<R>(part: ViewPart<R>): ViewPart<R> {
  return viewPart(
    (viewing) => [part(viewing), cover(viewing)],
    (value, coverRecord) => {
      // Goes one level down: a list has its records covered one by one, a single object is covered
      // as a whole, and text, numbers and null pass through.
      const coverPart = (inner: unknown): unknown => {
        if (Array.isArray(inner))
          return inner.map((entry) => (isObject(entry) ? coverRecord(entry) : (entry as unknown)))
        return isObject(inner) ? coverRecord(inner) : inner
      }
      // A plain object counts as a bundle of parts, each covered by itself: `{ a: [x, y], b: 3 }`
      // comes out with x and y covered and 3 as it was.
      if (!isObject(value) || Array.isArray(value)) return coverPart(value) as R
      return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, coverPart(inner)])) as R
    },
  )
}

export function coveredEach<T extends object>(parts: PartsOf<T>): PartsOf<T> {
  const entries = Object.entries<ViewPart<unknown>>(parts).map(([name, part]) => [name, covered(part)])
  return Object.fromEntries(entries) as PartsOf<T>
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
