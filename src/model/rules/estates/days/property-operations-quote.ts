import { canonicalHash } from '../../../base/canonical-hash.ts'
import { cutText } from '../../../base/text.ts'
import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { PropertyOperationsQuote } from '../../../records/estates/property-operations-quote.ts'
import { emptyPropertyOperations, type PropertyOperationsState } from '../../../records/estates/property-operations.ts'
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import type { EstateOutcome } from './estate-outcome.ts'

/** What the DM reviews of properties before days pass. A hash tells the rest: another outcome isn't the reviewed one. */
export function propertyOperationsQuote({ journal }: CampaignTable, outcome: EstateOutcome): PropertyOperationsQuote {
  const { operations, goods, sold, tradeEconomy, movements, notices, workDays } = outcome
  const before = journal.propertyOperations ?? emptyPropertyOperations()
  const moved = new Set(newIn(before.jobs, operations.jobs))
  // What stays held up for the same reason doesn't change, and must not be forgotten.
  const jobs = operations.jobs.filter((job) => job.status === 'blocked' || moved.has(job))
  const changes = {
    goods,
    sold,
    movements,
    operations: Object.entries(operations).map(([name, list]) =>
      Array.isArray(list) ? newIn<unknown>(before[name as keyof PropertyOperationsState] as [], list) : [],
    ),
    exchanges: newIn(readTradeEconomy(journal.tradeEconomy).exchanges, tradeEconomy?.exchanges),
  }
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
    notices: [...notices],
    characterWorkDays: [...workDays],
    hash: canonicalHash(changes),
  }
}

function newIn<T>(before: readonly T[], after: readonly T[] = before): T[] {
  if (before === after) return []
  const known = new Set(before)
  return after.filter((record) => !known.has(record))
}

/** Each kind of movement once: a project that is paid for on ninety days takes one line. */
function summed(lines: readonly LedgerLine[]): PropertyOperationsQuote['movements'] {
  const sums = new Map<string, PropertyOperationsQuote['movements'][number]>()
  for (const { purseId, copper, summary: text } of lines) {
    const summary = cutText(text.replace(/, day \d+$/, ''), 500)
    const key = `${purseId} ${summary}`
    const sum = sums.get(key)
    if (sum) Object.assign(sum, { copper: sum.copper - copper, times: sum.times + 1 })
    else sums.set(key, { purseId, copper: -copper, summary, times: 1 })
  }
  return [...sums.values()]
}
