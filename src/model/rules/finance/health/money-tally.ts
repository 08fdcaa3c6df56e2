import type { Bucket } from './buckets.ts'
import type { ClassificationContext } from './classification-context.ts'
import { type ClassifiedEntry, classifyLedger } from './classify-ledger.ts'
import { addEntry, type Flows, noFlows } from './flow-summary.ts'
import type { MoneyLine, SortedLines } from './money-books.ts'

/** The party's money by the time in which it moved. It grows ledger by ledger. */
export class MoneyTally {
  readonly periods = new Map<string, Flows>()
  readonly weeks = new Map<number, Flows>()
  readonly unclassified: ClassifiedEntry[] = []
  readonly #context: ClassificationContext
  readonly #buckets = new Map<string, Bucket>()
  readonly #dayAt: (at: number) => number
  readonly #earlier: MoneyTally | undefined

  constructor(context: ClassificationContext, dayAt: (at: number) => number, earlier?: MoneyTally) {
    this.#context = context
    this.#dayAt = dayAt
    this.#earlier = earlier
  }

  /** Begins another one, which counts nothing again. */
  next(): MoneyTally {
    return new MoneyTally(this.#context, this.#dayAt, this)
  }

  get(lineId: string): Bucket | undefined {
    return this.#buckets.get(lineId) ?? this.#earlier?.get(lineId)
  }

  set(lineId: string, bucket: Bucket): void {
    this.#buckets.set(lineId, bucket)
  }

  add(lines: SortedLines, periodOf: (line: MoneyLine) => string): void {
    for (const entry of classifyLedger(lines, this.#context, periodOf, this)) {
      addEntry(flowsAt(this.periods, entry.period), entry)
      addEntry(flowsAt(this.weeks, Math.floor(this.#dayAt(entry.at) / 7)), entry)
      if (entry.bucket === 'unclassified') this.unclassified.push(entry)
    }
  }
}

function flowsAt<Key>(flows: Map<Key, Flows>, key: Key): Flows {
  const found = flows.get(key) ?? noFlows()
  flows.set(key, found)
  return found
}
