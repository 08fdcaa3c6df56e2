import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { stockOfShop } from '../../rules/market/stock-of-shop.ts'
import { recordShopTradeReceipt } from '../../rules/trade/shop-trade-receipt.ts'
import type { CommandContext } from '../command-context.ts'

interface Sale {
  id: string
  holding: Pick<Holding, 'commodityId' | 'purseId' | 'unidentified'>
  shopId: string
  quantity: number
  copper: number
}

/**
 * Goods that the shop trades in count in the season; gives the ledger line's mark of the receipt. The receipt of an item
 * that nobody identified would tell what it is.
 */
export function recordSale(
  context: CommandContext,
  { id, holding, shopId, quantity, copper }: Sale,
): Pick<LedgerLine, 'trade'> {
  const { commodityId, purseId, unidentified } = holding
  const line =
    commodityId && !unidentified
      ? stockOfShop(context.before.stock, shopId).find((stock) => stock.commodityId === commodityId)
      : undefined
  const sale = { id, at: context.now, purseId, direction: 'sell', quantity, copper } as const
  const receipt = line && recordShopTradeReceipt(context.draft, { ...sale, line })
  return receipt ? { trade: { receiptId: receipt.id, leg: 'owner' } } : {}
}
