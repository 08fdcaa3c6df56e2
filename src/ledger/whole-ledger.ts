import { useMemo, useSyncExternalStore } from 'react'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { compareNames } from '#platform/compare-names.ts'
import { getSnapshot, subscribeSnapshot } from './snapshot.ts'
import { ledgerActions } from './use-ledger.ts'

interface Named {
  name: string
}

/** The latest sorted list in which a record stood. */
const sortedWith = new WeakMap<Named, readonly Named[]>()

/**
 * Sorted once for each list, not for each screen that shows it. It begins with the order that the list had before the
 * last change: nearly all stands right then, and thousands of goods are sorted in a tenth of the time.
 */
export const byName = remembered((list: readonly Named[]): readonly Named[] => {
  const [first] = list
  const before = (first && sortedWith.get(first)) ?? []
  const rest = new Set(list)
  const sorted = [...before.filter((record) => rest.delete(record)), ...rest].toSorted((a, b) =>
    compareNames(a.name, b.name),
  )
  if (first) sortedWith.set(first, sorted)
  return sorted
}) as <T extends Named>(list: readonly T[]) => readonly T[]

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
