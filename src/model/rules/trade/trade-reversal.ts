/*
 * Tells whether a trade receipt can be taken back, which receipts go back with it, and which goods
 * an exchange receipt was about. The goods are read from the JSON snapshot in the receipt's
 * settlement and must agree with the receipt's own figures before they are returned. A snapshot
 * that fails at any step ends in a refusal, so a caller never gets goods that contradict the
 * receipt.
 */
import { isRecord } from '../../base/is-record.ts'
import { remembered } from '../../base/remembered.ts'
import type { Holding } from '../../records/items/holding.ts'
import { holdingSchema } from '../../records/items/holding.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { refuseReversal, reversalGuidance } from '../ledger/recorded-purchase.ts'
import { isTradeGoods } from './trade-goods.ts'

/** Why a market receipt can never be taken back, if so. */
export function tradeReversalBlocker(
  receipt: Pick<TradeReceipt, 'reversalOf' | 'origin' | 'propertyId' | 'direction' | 'settlement'>,
): string | undefined {
  const { reversalOf, origin, propertyId, direction, settlement } = receipt
  if (reversalOf) return 'This receipt is already a reversal.'
  // Exchange receipts are settled here, so the two checks below concern shops alone. What remains
  // free to be reversed there is a purchase without a property.
  if (origin !== 'shop')
    return settlement ? undefined : `This older exchange receipt has no exact inventory snapshot. ${reversalGuidance}`
  if (propertyId) return `This supplier delivery has transport obligations. ${reversalGuidance}`
  return direction === 'sell' ? `This shop sale has no complete goods-return receipt. ${reversalGuidance}` : undefined
}

/** All that is taken back together with a receipt: what a manager traded in one go belongs together. */
export function tradeReversalGroup(receipts: readonly TradeReceipt[], receipt: TradeReceipt): readonly TradeReceipt[] {
  const { operationId } = receipt
  if (operationId === undefined) return [receipt]
  // Reversals are left out, so that one sharing the operation isn't reversed in turn.
  return receipts.filter((member) => member.operationId === operationId && member.reversalOf === undefined)
}

/** The goods of an exchange's receipt, as they were before a sale or after a purchase. */
export const exchangeReceiptHolding = remembered((receipt: TradeReceipt): Holding => {
  const read = holdingSchema.safeParse(parseSnapshot(receipt.settlement?.holding))
  if (!read.success) refuseReversal('This exchange receipt has an invalid inventory snapshot.')
  const holding = read.data
  if (!agrees(receipt, holding)) refuseReversal('This exchange receipt has conflicting inventory or payment details.')
  return holding
})

function parseSnapshot(text = ''): unknown {
  try {
    const value: unknown = JSON.parse(text)
    if (isRecord(value)) return value
  } catch {
    // The same sentence as for what is no record.
  }
  return refuseReversal('This exchange receipt has an unreadable inventory snapshot.')
}

function agrees(receipt: TradeReceipt, holding: Holding): boolean {
  const { direction, quantity, copper, settlement, propertyId } = receipt
  const { custody } = holding
  // A purchase's snapshot holds just what was bought: 3 units at 20 copper must have cost 60. A
  // sale's snapshot is from before it, so it may hold more than was sold, and the price must
  // divide evenly: 4 units for 100 copper pass at 25 each, but 102 copper leave 2 over and are
  // refused.
  const isPaidInFull =
    direction === 'buy'
      ? holding.quantity === quantity && holding.unitCopper * quantity === copper
      : holding.quantity >= quantity && copper % quantity === 0
  // Custody and the storage owner must be both present or both absent.
  return (
    settlement !== undefined &&
    receipt.reversalOf === undefined &&
    isTradeGoods(holding) &&
    holding.purseId === receipt.purseId &&
    holding.commodityId === receipt.commodityId &&
    isPaidInFull &&
    custody?.propertyId === propertyId &&
    (custody === undefined) === (settlement.storageOwnerId === undefined)
  )
}
