/*
 * Compares what simulated days made of the campaign with its journal, and boils the difference
 * down to a quote: jobs, payments, notices, work days and unpaid arrears. A hash is taken of the
 * difference itself, with new records in full, so it rests on more detail than the quote shows.
 * What counts as new is decided by object identity, so a record has to stay the very same object
 * to count as unchanged.
 */
import { canonicalHash } from '../../../base/canonical-hash.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import { isUnderWork } from '../../../records/estates/property-job.ts'
import type { PropertyOperationsQuote } from '../../../records/estates/property-operations-quote.ts'
import { emptyPropertyOperations } from '../../../records/estates/property-operations.ts'
import { readFleet } from '../../../records/fleet/fleet-state.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import { dailySummary } from '../../ledger/daily-summary.ts'
import type { EstateOutcome } from './estate-outcome.ts'

/** What the DM reviews of properties before days pass. */
export function propertyOperationsQuote({ journal }: CampaignTable, outcome: EstateOutcome): PropertyOperationsQuote {
  const { operations, fleet, goods, shelves, merchantPurses, tradeEconomy, movements, notices, workDays } = outcome
  const before = journal.propertyOperations ?? emptyPropertyOperations()
  // Holds the job objects that the journal doesn't have. A job that was just completed or blocked
  // gets into the quote through this, even if it is no longer under work.
  const moved = new Set(newIn(before.jobs, operations.jobs))
  // What rests, or stays held up for the same reason, doesn't change, and must not be forgotten.
  const jobs = operations.jobs.filter((job) => isUnderWork(job) || moved.has(job))
  const changes = {
    goods,
    shelves,
    merchantPurses,
    movements,
    operations: newRecords(before, operations),
    ...(fleet && { fleet: newRecords(readFleet(journal.fleet), fleet) }),
    exchanges: newIn(readTradeEconomy(journal.tradeEconomy).exchanges, tradeEconomy?.exchanges),
  }
  // Without a fleet the sum is 0, and the quote then has no unpaidCopper field at all.
  const unpaidCopper = (fleet?.vessels ?? []).reduce((sum, { arrearsCopper }) => sum + arrearsCopper, 0)
  return {
    jobs: jobs.map(({ id, status, stage, progress, paidCopper, message }) => ({
      id,
      status,
      stage,
      progress,
      paidCopper,
      message,
    })),
    movements: summed(movements),
    notices: notices.map(({ isProgress: _, ...notice }) => notice),
    characterWorkDays: [...workDays],
    ...(unpaidCopper > 0 && { unpaidCopper }),
    hash: canonicalHash(changes),
  }
}

/** Of each list of a section. */
function newRecords<Section extends object>(before: Section, after: Section): unknown[][] {
  // A field that is no list gives an empty one, so every field of the section keeps its place in
  // what is hashed.
  return Object.entries(after).map(([name, list]) =>
    Array.isArray(list) ? newIn<unknown>(before[name as keyof Section] as [], list) : [],
  )
}

/**
 * A missing second list falls back to the first: an outcome without a trade economy yields no new
 * exchanges.
 */
function newIn<T>(before: readonly T[], after: readonly T[] = before): T[] {
  if (before === after) return []
  // Compares objects, not ids: a copy with equal values counts as new.
  const known = new Set(before)
  return after.filter((record) => !known.has(record))
}

/** Each kind of movement once: a project or a ship that is paid for on ninety days takes one line. */
function summed(lines: readonly LedgerLine[]): PropertyOperationsQuote['movements'] {
  const sums = new Map<string, PropertyOperationsQuote['movements'][number]>()
  for (const { purseId, copper, summary: text } of lines) {
    const summary = cutText(dailySummary(text), 500)
    // The key uses the text after dailySummary and the cut, so lines that read alike by then fall
    // together, though separately for each purse.
    const key = `${purseId} ${summary}`
    const sum = sums.get(key)
    // The ledger's sign is turned round: lines of -200 and -300 copper become one movement of 500
    // with times 2.
    if (sum) Object.assign(sum, { copper: sum.copper - copper, times: sum.times + 1 })
    else sums.set(key, { purseId, copper: -copper, summary, times: 1 })
  }
  return [...sums.values()]
}
