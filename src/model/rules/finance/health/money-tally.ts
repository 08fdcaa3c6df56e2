import type { Bucket } from './buckets.ts'
import type { ClassificationContext } from './classification-context.ts'
import { type ClassifiedEntry, classifyLedger, type CountedLines } from './classify-ledger.ts'
import { addEntry, type Flows, noFlows } from './flow-summary.ts'
import type { MoneyLine, SortedLines } from './money-books.ts'

/** The party's money by the time in which it moved. It grows ledger by ledger. */
export class MoneyTally implements CountedLines {
  readonly periods = new Map<string, Flows>()
  readonly weeks = new Map<number, Flows>()
  readonly unclassified: ClassifiedEntry[] = []
  readonly #context: ClassificationContext
  readonly #dayAt: (at: number) => number
  readonly #earlier: MoneyTally | undefined
  /** The ids of what was counted, and where: an index of them is made when somebody asks. */
  readonly #ids: string[] = []
  readonly #places: Bucket[] = []
  readonly #buckets = new Map<string, Bucket | undefined>()
  #latest: number

  constructor(context: ClassificationContext, dayAt: (at: number) => number, earlier?: MoneyTally) {
    this.#context = context
    this.#dayAt = dayAt
    this.#earlier = earlier
    this.#latest = earlier ? earlier.#latest : -Infinity
  }

  /** Begins another one, which counts nothing again. */
  next(): MoneyTally {
    return new MoneyTally(this.#context, this.#dayAt, this)
  }

  /** Ledgers follow each other, so that hardly any line has to be looked up: years of them would take a while. */
  isCounted({ id, at }: MoneyLine): boolean {
    return at <= this.#latest && this.bucketOf(id) !== undefined
  }

  bucketOf(lineId: string): Bucket | undefined {
    // Each id is there once.
    for (let index = this.#buckets.size; index < this.#ids.length; index += 1)
      this.#buckets.set(this.#ids[index] ?? '', this.#places[index])
    return this.#buckets.get(lineId) ?? this.#earlier?.bucketOf(lineId)
  }

  add(lines: SortedLines, periodOf: (line: MoneyLine) => string): void {
    let latest = this.#latest
    classifyLedger(lines, this.#context, periodOf, this, (entry) => {
      const { bucket, lineIds, at, period } = entry
      addEntry(flowsAt(this.periods, period), entry)
      addEntry(flowsAt(this.weeks, Math.floor(this.#dayAt(at) / 7)), entry)
      if (bucket === 'unclassified') this.unclassified.push(entry)
      for (const id of lineIds) {
        this.#ids.push(id)
        this.#places.push(bucket)
      }
      latest = Math.max(latest, at)
    })
    this.#latest = latest
  }
}

function flowsAt<Key>(flows: Map<Key, Flows>, key: Key): Flows {
  const known = flows.get(key)
  if (known) return known
  const found = noFlows()
  flows.set(key, found)
  return found
}
