import type { CampaignTable } from '#model/records/campaign-table.ts'
import { recordKey } from '#model/rules/patch/diff-to-patch.ts'
import type { RecordList, Stores } from './campaign-stores.ts'

/** A record that isn't what it was; it only came, or only went, where the other side is missing. */
interface RecordChange {
  store: string
  /** The id of its row. */
  id: string
  was?: unknown
  is?: unknown
}

const none: RecordList = { records: [] }

/** All that differs between two versions of a campaign. What is the same object is the same. */
export function changesBetween(before: Stores, after: Stores): RecordChange[] {
  const names = new Set([...before.keys(), ...after.keys()])
  return [...names].flatMap((store) => listChanges(store, before.get(store) ?? none, after.get(store) ?? none))
}

function listChanges(store: string, before: RecordList, after: RecordList): RecordChange[] {
  if (before.records === after.records && before.places === after.places) return []
  const [endBefore, endAfter] = [before.records.length, after.records.length]
  const isSame = (old: number, current: number) =>
    before.records[old] === after.records[current] && before.places?.[old] === after.places?.[current]
  let start = 0
  while (start < Math.min(endBefore, endAfter) && isSame(start, start)) start += 1
  let tail = 0
  while (tail < Math.min(endBefore, endAfter) - start && isSame(endBefore - 1 - tail, endAfter - 1 - tail)) tail += 1

  const gone = new Map<string, unknown>()
  for (let index = start; index < endBefore - tail; index += 1) gone.set(rowId(before, index), before.records[index])
  const changes: RecordChange[] = []
  for (let index = start; index < endAfter - tail; index += 1) {
    const [id, is] = [rowId(after, index), after.records[index]]
    const was = gone.get(id)
    gone.delete(id)
    if (was !== is) changes.push({ store, id, was, is })
  }
  return [...changes, ...Array.from(gone, ([id, was]) => ({ store, id, was }))]
}

function rowId({ records, places }: RecordList, index: number): string {
  return places ? String(places[index]) : recordKey(records[index] as CampaignTable['purses' | 'sheets'][number])
}

/** The stores with these records in them; one without a value is taken out. */
export function withRecords(stores: Stores, changes: readonly RecordChange[]): Stores {
  const next = new Map(stores)
  for (const [store, changed] of Map.groupBy(changes, (change) => change.store)) {
    const list = stores.get(store) ?? none
    const values = new Map(changed.map(({ id, is }) => [id, is]))
    const rows = list.records.map((record, index) => [rowId(list, index), record] as const)
    const all = [...rows.filter(([id]) => !values.has(id)), ...values].filter(([, record]) => record !== undefined)
    // The campaign's own lists are put in the order of their ids later.
    const isPlaced = store === 'realm' || store.startsWith('journal.')
    if (isPlaced) all.sort(([a], [b]) => Number(a) - Number(b))
    next.set(store, {
      records: all.map(([, record]) => record),
      ...(isPlaced && { places: all.map(([id]) => Number(id)) }),
    })
  }
  return next
}
