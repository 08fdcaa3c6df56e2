import { useMemo, useSyncExternalStore } from 'react'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { getSnapshot, subscribeSnapshot } from './snapshot.ts'
import { ledgerActions } from './ledger-actions.ts'

interface Named {
  name: string
}

interface SortedList {
  list: readonly Named[]
  sorted: readonly Named[]
}

/** The latest list that began or ended with a record. */
const sortedWith = new WeakMap<Named, SortedList>()

const compare = (a: Named, b: Named) => compareNames(a.name, b.name)

/** Sorted once for each list, not for each screen that shows it. */
export const byName = remembered((list: readonly Named[]): readonly Named[] => {
  const ends = [list[0], list.at(-1)].filter((record) => record !== undefined)
  const before = ends.map((record) => sortedWith.get(record)).find((known) => known !== undefined)
  const sorted = (before && sortedLike(before, list)) ?? list.toSorted(compare)
  for (const record of ends) sortedWith.set(record, { list, sorted })
  return sorted
}) as <T extends Named>(list: readonly T[]) => readonly T[]

/** The order from before the last change, in which a few records of thousands find another place. */
function sortedLike(before: SortedList, list: readonly Named[]): readonly Named[] | undefined {
  const length = Math.min(list.length, before.list.length)
  let start = 0
  while (start < length && list[start] === before.list[start]) start += 1
  let [end, endBefore] = [list.length, before.list.length]
  while (Math.min(end, endBefore) > start && list[end - 1] === before.list[endBefore - 1]) {
    end -= 1
    endBefore -= 1
  }
  const gone = new Set(before.list.slice(start, endBefore))
  const added = list.slice(start, end).filter((record) => !gone.delete(record))
  if (gone.size + added.length > 50) return undefined
  const sorted = [...before.sorted]
  for (const record of gone) sorted.splice(sorted.indexOf(record), 1)
  for (const record of added) {
    let [from, to] = [0, sorted.length]
    while (from < to) {
      const middle = (from + to) >> 1
      const other = sorted[middle] as Named
      // Those of one name stand as in the list.
      if ((compare(other, record) || list.indexOf(other) - list.indexOf(record)) < 0) from = middle + 1
      else to = middle
    }
    sorted.splice(from, 0, record)
  }
  return sorted
}

/** What happened last comes first. */
const newestFirst = remembered((lines: CampaignTable['ledger']) => lines.toSorted((a, b) => b.at - a.at))

const none: readonly never[] = Object.freeze([])
const nothing = {
  journal: readJournal(undefined),
  realm: normalizeRealm(undefined),
  purses: none,
  holdings: none,
  shops: none,
  stock: none,
  ledger: none,
  listings: none,
  loans: none,
  sheets: none,
  notes: none,
  handouts: none,
} satisfies CampaignTable

/**
 * The whole campaign with everything that can be done to it, for screens that show most of it. Those that show one part
 * draw less often with `useLedgerValue`.
 */
export function useLedger() {
  const { ready, table = nothing } = useSyncExternalStore(subscribeSnapshot, getSnapshot)
  return useMemo(() => {
    return {
      ready,
      ...table,
      ...ledgerActions,
      // Sorted when a screen asks for them: with thousands of lines, a purchase would otherwise wait for all.
      get purses() {
        return byName(table.purses)
      },
      get holdings() {
        return byName(table.holdings)
      },
      get shops() {
        return byName(table.shops)
      },
      get stock() {
        return byName(table.stock)
      },
      get ledger() {
        return newestFirst(table.ledger)
      },
    }
  }, [ready, table])
}
