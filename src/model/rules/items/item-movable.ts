import { must } from '../../base/refusal.ts'
import type { Holding } from '../../records/items/holding.ts'

/** Goods that lie in a pool, a store or a workshop aren't in anybody's hands. */
export function assertItemMovable(
  holding: Pick<Holding, 'pool' | 'custody' | 'reservedFor'>,
  evenPooled = false,
): void {
  must(
    evenPooled || !holding.pool,
    'This item is in the treasure pool. The DM resolves it from Review Inbox, or takes it out of the pool first.',
  )
  must(
    !holding.custody && !holding.reservedFor,
    'Retrieve this item from its property first. Goods in storage, delivery or reserved for work cannot be equipped, consumed, sold or given remotely.',
  )
}
