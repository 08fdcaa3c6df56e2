/*
 * Undoes a booked movement. A purchase first gives its goods back to the shop and takes the price
 * out of the merchant's purse; then, for purchases and other movements alike, the coins return and
 * a void line is written. Anything that doesn't fit the record is refused.
 */
import { must } from '../../base/refusal.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { isPurchase, mustReverse, recordedPurchase, refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { reversalFault } from '../../rules/ledger/reversal-fault.ts'
import { hasMerchantPurse, shopKeeperName } from '../../rules/market/merchant-purse.ts'
import { restoredStockQuantity } from '../../rules/market/shop-lists.ts'
import type { CommandContext } from '../command-context.ts'
import { returnCoins, writeVoidLine } from './void-line.ts'

/** The market receipt of a shop's purchase, and the id of the one that takes it back. */
interface LinkedPurchase {
  receipt: TradeReceipt
  reversalId: string
}

/** Gives back what a movement cost and takes what it brought, and books that it did. */
export function reverseLine(context: CommandContext, line: LedgerLine, linked?: LinkedPurchase): void {
  const fault = reversalFault(line)
  if (fault) refuseReversal(fault)
  if (isPurchase(line)) returnPurchase(context, line, linked?.receipt)
  returnCoins(context, line.purseId, -line.copper)
  writeVoidLine(context, line, '-ledger', linked?.reversalId)
}

function returnPurchase(context: CommandContext, line: LedgerLine, receipt: TradeReceipt | undefined): void {
  const { quantity, stock, lots } = recordedPurchase(context.before, line)
  // A purchase without a linked receipt passes; one that has a receipt must agree with it in full.
  mustReverse(
    !receipt || isReceiptOf(receipt, line, quantity, stock),
    'This shop receipt no longer matches the original linked purchase.',
  )
  // With no goods, no limited stock and no price, there is nothing to give back.
  const isFreeService = lots.length === 0 && stock.quantity === null && line.copper === 0
  if (isFreeService) refuseReversal()
  const shop = context.find('shops', stock.shopId)
  if (shop && hasMerchantPurse(shop)) {
    // A purchase has a negative amount: for -500 the merchant must still have 500, and the
    // addition below takes them out.
    must(
      shop.merchantPurse >= -line.copper,
      `${shopKeeperName(shop)} has already spent this payment from the shop's purse.`,
    )
    shop.merchantPurse += line.copper
  }
  // For 5 pieces in lots of 3 and 4, the first lot is removed, which leaves 2, and the second
  // loses 2. After that the rest is below zero, and further lots stay untouched.
  let left = quantity
  for (const { id, quantity: pieces } of lots) {
    const held = left > 0 && context.find('holdings', id)
    if (held && pieces > left) held.quantity -= left
    else if (held) context.remove('holdings', id)
    left -= pieces
  }
  const stocked = context.find('stock', stock.id)
  if (stocked && stock.quantity !== null)
    stocked.quantity = restoredStockQuantity(context.before, { ...stock, quantity: stock.quantity }, quantity)
}

/**
 * The receipt counts the price as positive and the ledger line as negative, hence the changed
 * sign. Goods without a commodity match only a receipt without one.
 */
function isReceiptOf(receipt: TradeReceipt, line: LedgerLine, quantity: number, stock: StockLine): boolean {
  return (
    receipt.origin === 'shop' &&
    receipt.direction === 'buy' &&
    receipt.propertyId === undefined &&
    receipt.purseId === line.purseId &&
    receipt.quantity === quantity &&
    receipt.copper === -line.copper &&
    receipt.commodityId === stock.commodityId &&
    receipt.exchangeId === stock.tradeExchangeId
  )
}
