import { settledWhole } from '../../base/settled.ts'

/** One list of the journal under a patch: thousands of changes find their records by id, each at once. */
export class PatchedRecords {
  readonly #before: readonly unknown[]
  readonly #records = new Map<unknown, unknown>()

  constructor(list: readonly unknown[]) {
    this.#before = list
    // What has no id of its own can't be changed by id, and keeps its place.
    for (const entry of list) {
      const id = idOf(entry)
      this.#records.set(id === undefined || this.#records.has(id) ? Symbol('unnamed') : id, entry)
    }
  }

  get(id: string): unknown {
    return this.#records.get(id)
  }

  /** A record keeps its place; a new one joins at the end, and undefined takes one out. */
  set(id: string, record: unknown): void {
    if (record === undefined) this.#records.delete(id)
    else this.#records.set(id, record)
  }

  /** The very list it began with when nothing in it changed. */
  list(): readonly unknown[] {
    return settledWhole([...this.#records.values()], this.#before)
  }
}

function idOf(entry: unknown): unknown {
  return typeof entry === 'object' && entry !== null && 'id' in entry ? entry.id : undefined
}
