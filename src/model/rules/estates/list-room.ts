import { must } from '../../base/refusal.ts'
import { type PropertyOperationsState, mostPropertyRecords as most } from '../../records/estates/property-operations.ts'

type Lists = Pick<PropertyOperationsState, keyof typeof most>

/** What can still become of a record; all else is history. */
const open: Record<keyof Lists, readonly string[]> = {
  withdrawals: ['pending', 'approved'],
  jobs: ['draft', 'active', 'paused', 'blocked'],
  staff: ['proposed', 'active', 'paused'],
  letters: ['in-transit', 'blocked'],
  shipments: ['in-transit', 'blocked'],
}

export function isOpenRecord<K extends keyof Lists>(name: K, { status }: Pick<Lists[K][number], 'status'>): boolean {
  return open[name].includes(status)
}

/**
 * Adds a record to a list of a property's history. In a full one, the oldest that is closed makes room, unless something
 * is still owed for it.
 */
export function addInPlaceOfClosed<K extends keyof Lists>(
  operations: PropertyOperationsState,
  name: K,
  record: Lists[K][number],
  isOwed: (record: Lists[K][number]) => boolean = () => false,
): void {
  const list = operations[name] as Lists[K][number][]
  if (list.length >= most[name]) {
    const oldest = list.findIndex((known) => !isOpenRecord(name, known) && !isOwed(known))
    // Days would be refused as a whole for one record too many.
    must(oldest >= 0, 'There are too many of these already. Close some of them first.')
    list.splice(oldest, 1)
  }
  list.push(record)
}
