import { listChange } from '#model/base/list-change.ts'
import { byId } from '#model/base/text.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { daysAsOne } from '#model/rules/ledger/daily-summary.ts'

/** The latest few, newest first. A campaign has tens of thousands of lines: only these few are put in order. */
export function latestEntries<Entry extends { readonly at: number }>(
  entries: readonly Entry[],
  count: number,
): readonly Entry[] {
  const latest: Entry[] = []
  // New entries are written at the end: from there, hardly any older one finds a place.
  for (let index = entries.length - 1; index >= 0; index -= 1) {
    const entry = entries[index] as Entry
    const last = latest[count - 1]
    if (last && entry.at < last.at) continue
    const place = latest.findIndex(({ at }) => at <= entry.at)
    latest.splice(place < 0 ? latest.length : place, 0, entry)
    latest.length = Math.min(latest.length, count)
  }
  return latest
}

/** The latest lines of a ledger, with some days of the same work as one of them. */
export function latestTransactions(ledger: readonly LedgerLine[], count: number): readonly LedgerLine[] {
  return latestEntries(daysAsOne(latestEntries(ledger, 20 * count)), count)
}

/**
 * The latest entries of a ledger that grows: a new line is held against the latest ones, and nothing else is gone through again.
 */
export function followLatestLines(count: number): (ledger: readonly LedgerLine[]) => readonly LedgerLine[] {
  let last: { ledger: readonly LedgerLine[]; latest: readonly LedgerLine[] } | undefined
  return (ledger) => {
    const { added, removed } = listChange(last?.ledger ?? [], ledger)
    const isGrown = removed.length === 0 && added.length < 100
    // The lines of one moment stand as in the ledger, which is in the order of their ids.
    const entries = last && isGrown ? [...last.latest, ...added].toSorted(byId) : ledger
    const latest = latestEntries(entries, count)
    last = { ledger, latest }
    return latest
  }
}
