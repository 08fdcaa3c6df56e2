import { derivedId } from '../../base/derived-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { Rights } from '../../records/actor.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import { toldHolding } from '../items/told-holding.ts'
import type { Commodity } from '../../records/trade/commodity.ts'
import type { ExchangeOffer, TradeExchange } from '../../records/trade/trade-exchange.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { storageLoad, toThousandth } from '../estates/property-storage.ts'
import { checkTradeCopper } from './exchange-offer.ts'
import { type TradeManager, tradeStorageSite } from './storage-site.ts'
import { isTradeGoods } from './trade-goods.ts'

export interface ExchangeOrder extends Pick<TradeReceipt, 'exchangeId' | 'commodityId' | 'purseId' | 'quantity'> {
  /** The receipt's, too. */
  id: string
  /** Tells the quote that a player was shown. */
  before?: string
  /** What is sold; without it, the order buys. */
  holdingId?: string | undefined
  /** The property whose store bought goods go to. */
  propertyId?: string | undefined
  operationId?: string | undefined
  /** The DM trades for somebody who isn't there. */
  overrideLocation?: boolean | undefined
}

export interface Trader {
  actor: Rights
  at: number
  manager?: TradeManager
  /** On a player's copy, nobody knows what a treasury holds: whoever has the campaign decides. */
  isProjected?: boolean
}

/** An order that may go ahead, with all that it concerns. */
export interface Deal {
  /** The campaign before the command: for what no trade changes. */
  table: CampaignTable
  draft: TableDraft
  order: ExchangeOrder
  trader: Trader
  exchange: TradeExchange
  commodity: Commodity
  offer: ExchangeOffer
  purse: Purse
  treasury: Purse
  copper: number
  /** Whether the trader can know of the exchange: players read of it only then. */
  isKnown: boolean
}

/** The goods as the buyer gets them. */
export function buyGoods(deal: Deal): Holding {
  const { draft, order, exchange, commodity, offer, purse, treasury, copper, isKnown } = deal
  const { quantity, purseId, propertyId } = order
  must(offer.stock >= quantity, 'The exchange has insufficient stock.')
  must(coinsToCopper(purse.coins) >= copper, 'The buyer has insufficient funds.')
  checkTradeCopper(coinsToCopper(treasury.coins) + copper)
  if (propertyId) {
    const { site } = tradeStorageSite(deal, propertyId)
    const { weight, unknown } = storageLoad(draft, propertyId)
    const load = toThousandth(weight + commodity.weight * quantity)
    must(
      site.capacityWeight === null || (!unknown && load <= site.capacityWeight),
      'The purchase exceeds storage capacity, or stored weights need DM review.',
    )
  }
  const id = derivedId(order.id, '-goods')
  must(!draft.holdings.some((holding) => holding.id === id), 'This exchange transaction already has inventory goods.')
  const goods: Holding = {
    id,
    purseId,
    kind: 'item',
    name: commodity.name,
    quantity,
    unitCopper: offer.askCopper,
    notes: `${commodity.unit}; acquired at ${isKnown ? exchange.name : 'a merchant'}.`,
    weight: commodity.weight,
    category: commodity.category,
    commodityId: commodity.id,
    ...(commodity.materialKey && { materialKey: commodity.materialKey }),
    ...(propertyId && { custody: { kind: 'property', propertyId } }),
  }
  offer.stock -= quantity
  draft.holdings.push(goods)
  return goods
}

/** The goods as the seller had them. */
export function sellGoods(deal: Deal, holdingId: string): Holding {
  const { draft, order, trader, commodity, offer, purse, treasury, copper } = deal
  const { quantity, purseId } = order
  const holding = draft.holdings.find(({ id }) => id === holdingId)
  must(
    !holding?.pool,
    'This item is in the treasure pool. The DM resolves it from Review Inbox, or takes it out of the pool first.',
  )
  const isForSale = holding?.purseId === purseId && holding.quantity >= quantity && isTradeGoods(holding)
  if (!isForSale || toldHolding(holding).commodityId !== commodity.id)
    refuse('Sell an owned, unreserved lot explicitly linked to this commodity.')
  if (holding.custody) {
    const { site } = tradeStorageSite(deal, holding.custody.propertyId)
    must(
      !site.withdrawalApproval || trader.actor.role === 'dm',
      'This store requires withdrawal approval before a player can sell its goods.',
    )
  } else must(!trader.manager, 'Managers can sell only goods physically stored at their property.')
  must(offer.stock + quantity <= offer.capacity, 'The exchange has insufficient storage capacity.')
  must(
    trader.isProjected || coinsToCopper(treasury.coins) >= copper,
    'The exchange treasury cannot afford this purchase.',
  )
  checkTradeCopper(coinsToCopper(purse.coins) + copper)
  const sold = { ...holding }
  offer.stock += quantity
  if (holding.quantity > quantity) holding.quantity -= quantity
  else
    draft.holdings.splice(
      draft.holdings.findIndex(({ id }) => id === holdingId),
      1,
    )
  return sold
}
