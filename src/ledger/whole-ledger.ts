import { useMemo, useSyncExternalStore } from 'react'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readJournal } from '#model/records/journal/journal.ts'
import { normalizeRealm } from '#model/rules/prices/realm-conditions.ts'
import { compareNames } from '#platform/compare-names.ts'
import { getSnapshot, subscribeSnapshot } from './snapshot.ts'
import { ledgerActions } from './use-ledger.ts'

/** Sorted once for each list, not for each screen that shows it. */
export const byName = remembered(<T extends { name: string }>(list: readonly T[]): readonly T[] =>
  list.toSorted((a, b) => compareNames(a.name, b.name)),
) as <T extends { name: string }>(list: readonly T[]) => readonly T[]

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
