import { must } from '../../base/refusal.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'

interface ShopActivity extends Pick<TradeReceipt, 'id' | 'at' | 'purseId' | 'direction' | 'quantity' | 'copper'> {
  line: Pick<StockLine, 'commodityId' | 'tradeExchangeId'>
  propertyId?: string
  operationId?: string
}

/**
 * Counts a purchase or sale at a shop in the season's trade, where the stock line belongs to it. Nothing moves at the
 * exchange itself.
 */
export function recordShopTradeReceipt(
  draft: Pick<TableDraft, 'journal'>,
  { line, ...activity }: ShopActivity,
): TradeReceipt | undefined {
  const economy = draft.journal.tradeEconomy
  const commodity = economy?.commodities.find(({ id }) => id === line.commodityId)
  if (!economy?.settings.enabled || !line.tradeExchangeId || !commodity) return undefined
  must(!economy.receipts.some(({ id }) => id === activity.id), 'This shop transaction already has a market receipt.')
  const receipt: TradeReceipt = {
    ...activity,
    epoch: economy.epoch,
    exchangeId: line.tradeExchangeId,
    commodityId: commodity.id,
    name: commodity.name,
    unit: commodity.unit,
    origin: 'shop',
  }
  economy.receipts.push(receipt)
  return receipt
}
