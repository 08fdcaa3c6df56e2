/*
 * Decides whether goods are at hand to be used or passed on. `assertItemMovable` refuses with the
 * very text that `itemMovableFault` returns, so both follow one rule.
 */
import { refuse } from '../../base/refusal.ts'
import type { Holding } from '../../records/items/holding.ts'

type Whereabouts = Pick<Holding, 'pool' | 'custody' | 'reservedFor'>

/** Goods that lie in a pool, a store or a workshop aren't in anybody's hands. */
export function itemMovableFault(holding: Whereabouts, evenPooled = false): string | undefined {
  // `evenPooled` lifts this check alone: a pooled lot in custody or reserved still gets the second
  // message.
  if (holding.pool && !evenPooled)
    return 'This item is in the treasure pool. The DM resolves it from Review Inbox, or takes it out of the pool first.'
  if (holding.custody || holding.reservedFor)
    return 'Retrieve this item from its property first. Goods in storage, delivery or reserved for work cannot be equipped, consumed, sold or given remotely.'
  return undefined
}

export function assertItemMovable(holding: Whereabouts, evenPooled = false): void {
  const fault = itemMovableFault(holding, evenPooled)
  if (fault) refuse(fault)
}
