import { listChange } from '../base/list-change.ts'
import { byCodeUnit } from '../base/text.ts'
import type { CampaignTable, FrozenLists } from '../records/campaign-table.ts'
import { patchedLists } from '../rules/patch/diff-to-patch.ts'

type RecordList = FrozenLists[keyof FrozenLists]
type Entry = RecordList[number]

const idOf = (record: Entry) => ('id' in record ? record.id : record.purseId)
const byId = (a: Entry, b: Entry) => byCodeUnit(idOf(a), idOf(b))

const listNames = [...patchedLists, 'notes'] as const

/**
 * The table with every list in the order of its ids, which is how a database gives them back: rules that take the first
 * match then choose alike in the window that made a change and in one that reads it later. With the table it came from,
 * only what changed is put in its place.
 */
export function inIdOrder(table: CampaignTable, before?: CampaignTable): CampaignTable {
  const changes: Partial<Record<keyof FrozenLists, RecordList>> = {}
  for (const name of listNames) {
    const list = before ? placeChanged(before[name], table[name]) : ordered(table[name])
    if (list !== table[name]) changes[name] = Object.freeze(list)
    inOrder.add(list)
  }
  return Object.keys(changes).length === 0 ? table : Object.freeze({ ...table, ...changes } as CampaignTable)
}

/** Lists known to be in order; they are frozen and stay so. */
const inOrder = new WeakSet<RecordList>()

function ordered(list: RecordList): RecordList {
  if (inOrder.has(list)) return list
  return isOrdered(list, 1, list.length) ? list : ((list as readonly Entry[]).toSorted(byId) as RecordList)
}

function isOrdered(list: readonly Entry[], from: number, to: number): boolean {
  for (let index = Math.max(1, from); index < Math.min(to, list.length); index += 1) {
    const [previous, record] = [list[index - 1], list[index]]
    if (previous && record && byId(previous, record) > 0) return false
  }
  return true
}

function placeChanged(before: RecordList, after: RecordList): RecordList {
  if (before === after) return after
  const { start, endAfter, added } = listChange<Entry>(before, after)
  if (isOrdered(after, start, endAfter + 1)) return after
  if (added.length > 20) return (after as readonly Entry[]).toSorted(byId) as RecordList
  // Spread: every other way of copying a frozen list of thousands takes many times as long.
  const list: Entry[] = [...after]
  for (const record of added) list.splice(list.indexOf(record, start), 1)
  for (const record of added) list.splice(placeOf(record, list), 0, record)
  return list as RecordList
}

/** Where a record belongs in an ordered list. */
function placeOf(record: Entry, list: readonly Entry[]): number {
  let [low, high] = [0, list.length]
  while (low < high) {
    const middle = (low + high) >>> 1
    const other = list[middle]
    if (other && byId(other, record) < 0) low = middle + 1
    else high = middle
  }
  return low
}
