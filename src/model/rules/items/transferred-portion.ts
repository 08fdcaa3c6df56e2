import { parseOrRefuse } from '../../base/refusal.ts'
import type { Holding } from '../../records/items/holding.ts'
import { type GiftPortion, giftPortionSchema } from '../../records/lists/gift-record.ts'
import { usesForNewLot } from './lot-uses.ts'

/** What leaves a lot when some of it, or all, goes to another holder. */
export function transferredPortion(holding: Holding, quantity: number): GiftPortion {
  const uses = usesForNewLot(holding, holding.quantity - quantity)
  return parseOrRefuse(giftPortionSchema, { ...holding, quantity, ...(uses && { uses }) })
}
