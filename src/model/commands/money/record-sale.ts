/*
 * Records a receipt for goods sold to a shop, provided that the shop had a stock line for the same
 * commodity before the command. The caller spreads the result into its ledger line, which ties the
 * line to the receipt.
 */
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { stockOfShop } from '../../rules/market/stock-of-shop.ts'
import { recordShopTradeReceipt } from '../../rules/trade/shop-trade-receipt.ts'
import { toldHolding } from '../../rules/items/told-holding.ts'
import type { CommandContext } from '../command-context.ts'

interface Sale {
  id: string
  holding: Holding
  shopId: string
  quantity: number
  copper: number
}

/** Goods that the shop trades in count in the season; gives the ledger line's mark of the receipt. */
export function recordSale(
  context: CommandContext,
  { id, holding, shopId, quantity, copper }: Sale,
): Pick<LedgerLine, 'trade'> {
  const { commodityId, purseId } = toldHolding(holding)
  const line = commodityId
    ? stockOfShop(context.before.stock, shopId).find((stock) => stock.commodityId === commodityId)
    : undefined
  const sale = { id, at: context.now, purseId, direction: 'sell', quantity, copper } as const
  const receipt = line && recordShopTradeReceipt(context.draft, { ...sale, line })
  // An empty object adds nothing when spread, so a sale without a receipt still gets its plain
  // ledger line.
  return receipt ? { trade: { receiptId: receipt.id, leg: 'owner' } } : {}
}
