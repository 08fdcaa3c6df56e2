import { isRecord } from '#model/base/is-record.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { patchedLists } from '#model/rules/patch/diff-to-patch.ts'

/** One list of a campaign, as its rows keep it. */
export interface RecordList {
  records: readonly unknown[]
  /** The numbers of their rows, rising, where a list has an order of its own. The others go by their records' ids. */
  places?: readonly number[]
}

/**
 * A campaign taken apart into its lists. Whatever isn't a list is the only record of one. The lists inside a section of
 * the journal stand apart from it: a map that changes doesn't write all the others again.
 */
export type Stores = ReadonlyMap<string, RecordList>

export const emptyStores: Stores = new Map([...patchedLists, 'notes'].map((name) => [name, { records: [] }]))

const none: RecordList = { records: [] }

/** All records of a campaign; what is no record holds little. */
export function allRecords(stores: Stores): object[] {
  return [...stores.values()].flatMap(({ records }) =>
    records.filter((record): record is object => typeof record === 'object' && record !== null),
  )
}

/** Takes a campaign apart. Rows keep their numbers as far as their records keep their order. */
export function storesOf({ realm, journal, ...lists }: CampaignTable, before: Stores = emptyStores): Stores {
  const stores = new Map<string, RecordList>(Object.entries(lists).map(([name, records]) => [name, { records }]))
  const add = (name: string, records: readonly unknown[]) => {
    const known = before.get(name) ?? none
    stores.set(name, known.records === records ? known : { records, places: placesAfter(known, records) })
  }
  add('realm', [realm])
  for (const [name, section] of Object.entries(journal)) {
    if (section === undefined) continue
    const { frame, lists: inner } = isFrozenObject(section) ? partsOf(section) : takenApart(section)
    add(`journal.${name}`, frame)
    for (const [member, records] of inner) add(`journal.${name}.${member}`, records)
  }
  return stores
}

/** Puts a campaign together again; nothing of it is read or checked yet. */
export function tableOf(stores: Stores): CampaignTable {
  const table: Record<string, unknown> = {}
  const journal: Record<string, unknown> = {}
  for (const [store, { records }] of stores) {
    const [top = '', section] = store.split('.', 2)
    if (section === undefined) table[top] = top === 'realm' ? records[0] : records
    else if (store === `journal.${section}` && records.length > 0) journal[section] = records[0]
  }
  for (const [store, { records }] of stores) {
    const [, section = '', member] = /^journal\.([^.]+)\.(.*)$/s.exec(store) ?? []
    if (member === undefined || records.length === 0) continue
    journal[section] = member === '' ? records : { ...(journal[section] as object), [member]: records }
  }
  return { ...table, journal } as unknown as CampaignTable
}

interface Parts {
  /** The section, with an empty list wherever one was taken out. */
  frame: readonly [unknown]
  /** Its lists by their names; a section that is a list itself has one without a name. */
  lists: readonly (readonly [string, readonly unknown[]])[]
}

const partsOf = remembered(takenApart)

function takenApart(section: unknown): Parts {
  if (isRecordList(section)) return { frame: [[]], lists: [['', section]] }
  if (!isRecord(section)) return { frame: [section], lists: [] }
  const lists = Object.entries(section).filter((entry): entry is [string, unknown[]] => isRecordList(entry[1]))
  return { frame: [{ ...section, ...Object.fromEntries(lists.map(([name]) => [name, []])) }], lists }
}

function isFrozenObject(value: unknown): value is object {
  return typeof value === 'object' && Object.isFrozen(value)
}

function isRecordList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > 0 && value.every(isRecord)
}

/** The row numbers of a list's next version. Only where records are squeezed in between do the later ones move. */
function placesAfter({ records: before, places = [] }: RecordList, after: readonly unknown[]): readonly number[] {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  let tail = 0
  while (tail < shorter - start && before.at(-1 - tail) === after.at(-1 - tail)) tail += 1

  const kept = places.slice(0, start)
  const free = places.slice(start, places.length - tail)
  const later = places.slice(places.length - tail)
  let last = kept.at(-1) ?? -1
  const between = Array.from({ length: after.length - start - tail }, (_, index) => (last = free[index] ?? last + 1))
  if (last < (later[0] ?? Infinity)) return [...kept, ...between, ...later]
  return [...kept, ...between, ...later.map(() => (last += 1))]
}
