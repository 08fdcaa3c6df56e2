import { createHash } from 'node:crypto'
import { isRecord } from '#model/base/is-record.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ViewSection } from '#contract/rooms/room-answers.ts'
import { isSameList } from '#model/base/settled.ts'

/** A part of a view that travels by itself, and only to devices that don't hold it yet. */
interface Section extends ViewSection {
  value: unknown
}

type Content = Pick<Section, 'h' | 'b' | 'value'>

/** Records that are large for their number, such as characters with their portraits. */
const cutAfterEach = new Set(['purses', 'reports', 'pastSeasons'])

/** Takes a view apart. What is the same as in an earlier view is neither written out nor hashed again. */
export function cutView({ journal, ...members }: CampaignTable): Section[] {
  const cut = (path: readonly string[], value: unknown) =>
    value === undefined ? [] : sectionsOf(path, value, cutAfterEach.has(path.at(-1) ?? ''))
  return [
    ...Object.entries(members).flatMap(([name, value]) => cut([name], value)),
    ...Object.entries(journal).flatMap(([name, value]) => cut(['journal', name], value)),
  ]
}

function sectionsOf(p: readonly string[], value: unknown, afterEach: boolean): Section[] {
  const slices = Array.isArray(value) ? (afterEach ? singles(value) : slicesOf(value)) : []
  if (slices.length < 2) return [{ ...contentOf(value), p }]
  return slices.map((slice, c) => ({ ...contentOfSlice(slice), p, c, n: slices.length }))
}

const singles = remembered((list: readonly unknown[]) => list.map((record) => [record]))

/**
 * A list is cut where its records' ids say so, after one of 128: a record more moves no other cut, and every process
 * cuts alike.
 */
const slicesOf = remembered((list: readonly unknown[]): unknown[][] => {
  const slices: unknown[][] = []
  let start = 0
  for (const [index, record] of list.entries()) {
    if (index + 1 < list.length && !endsSlice(record)) continue
    slices.push(list.slice(start, index + 1))
    start = index + 1
  }
  return slices
})

function endsSlice(record: unknown): boolean {
  const id = isRecord(record) ? (record['id'] ?? record['purseId']) : undefined
  if (typeof id !== 'string') return false
  let hash = 0
  for (let index = 0; index < id.length; index += 1) hash = Math.imul(hash ^ id.charCodeAt(index), 0x01000193)
  // Ids that are only counted up differ in their last letters: this spreads the difference.
  return (Math.imul(hash ^ (hash >>> 15), 0x2c1b3c6d) >>> 16) % 128 === 0
}

/** What is known of slices by their first record: seats that see other records share the slices that are alike. */
const knownSlices = new WeakMap<object, Content[]>()
const mostKnown = 8

function contentOfSlice(slice: readonly unknown[]): Content {
  const [first] = slice
  if (!isRecord(first)) return written(slice)
  const known = knownSlices.get(first) ?? []
  const same = known.find(({ value }) => isSameList(value as unknown[], slice))
  if (same) return same
  const content = written(slice)
  knownSlices.set(first, [content, ...known].slice(0, mostKnown))
  return content
}

const knownContent = remembered((value: object) => written(value))

function contentOf(value: unknown): Content {
  return typeof value === 'object' && value !== null ? knownContent(value) : written(value)
}

/** 132 bits of the hash are enough, and devices send all of theirs along with every question. */
function written(value: unknown): Content {
  const text = JSON.stringify(value)
  const h = createHash('sha256').update(text).digest('base64url').slice(0, 22)
  return { h, b: Buffer.byteLength(text), value }
}
