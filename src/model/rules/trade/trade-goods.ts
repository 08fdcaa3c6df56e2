import type { Holding } from '../../records/items/holding.ts'
import { isServiceHolding } from '../market/merchant-buys.ts'

/** Whether a lot can be tied to a commodity, and then sold as one: goods at hand that no work waits for. */
export function isTradeGoods(holding: Holding): boolean {
  const { kind, reservedFor, custody } = holding
  return kind === 'item' && !isServiceHolding(holding) && !reservedFor && custody?.kind !== 'transit'
}
