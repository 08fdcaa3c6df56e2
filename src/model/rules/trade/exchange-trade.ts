/*
 * Carries out one order at an exchange on a draft of the campaign. The checks come first: purse,
 * offer, treasury, prices, presence and quantity. What they find is packed into one Deal, which
 * the goods, money and receipt steps share. An order with a holdingId is a sale at the bid, one
 * without it a purchase at the ask. Places are judged by the table as it was, while purses and the
 * economy come from the draft. The receipt comes last, since it records the holding that the goods
 * step gives back.
 */
import { isAsSeen } from '../../base/as-seen.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { must, refuse } from '../../base/refusal.ts'
import { cutText } from '../../base/text.ts'
import { ownsPurse } from '../../records/actor.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Commodity } from '../../records/trade/commodity.ts'
import type { TradeEconomy } from '../../records/trade/trade-economy.ts'
import type { TradeExchange } from '../../records/trade/trade-exchange.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { purseStandpoints } from '../party/group-members.ts'
import { buyGoods, type Deal, type ExchangeOrder, sellGoods, type Trader } from './exchange-goods.ts'
import { isTreasuryPurse, postExchangeMovement, treasurySentence } from './exchange-movement.ts'
import { checkTradeCopper, maxTradeQuantity, offerOf, unitsText } from './exchange-offer.ts'
import { exchangeReachable, exchangeServes } from './exchange-reach.ts'
import { tradeQuoteFingerprint } from './trade-fingerprints.ts'

const exchangeUnavailable = 'That commodity exchange is unavailable.'

/** Buys or sells at an exchange: goods, stock, money and receipt, or nothing of it. Gives back what it came to. */
export function applyExchangeTrade(
  table: CampaignTable,
  draft: TableDraft,
  order: ExchangeOrder,
  trader: Trader,
): number {
  const economy = draft.journal.tradeEconomy
  // The receipt takes the order's id, so an order that is applied a second time stops here, before
  // goods or money move.
  must(!economy?.receipts.some(({ id }) => id === order.id), 'This exchange transaction already has a market receipt.')
  const purse = findPurse(draft, order, trader)
  const { exchange, commodity, offer } = findOffer(economy, order, trader)
  const treasury = draft.purses.find(({ id }) => id === exchange.purseId)
  if (!isTreasuryPurse(treasury)) refuse(treasurySentence)
  // The DM, a manager and whoever is at the exchange pass without proof. Anybody else must send
  // the quote they saw as order.before, and it is held against the present one. The refusal reads
  // the same as for an exchange that doesn't exist.
  must(
    economy &&
      (isMet(table, exchange, order, trader) ||
        isAsSeen(tradeQuoteFingerprint(economy, exchange, commodity), order.before)),
    exchangeUnavailable,
  )
  assertPresent(table, exchange, order, trader)
  const { quantity } = order
  must(
    Number.isInteger(quantity) && quantity >= 1 && quantity <= maxTradeQuantity,
    'Choose a valid whole-unit quantity.',
  )
  // Three units at a bid of 40 cp come to 120 cp. The quantity is checked before this, so a
  // fraction or a negative number doesn't reach the product.
  const copper = checkTradeCopper((order.holdingId ? offer.bidCopper : offer.askCopper) * quantity)
  // Asks about the purse's own surroundings, whoever gives the order. A DM can trade for a
  // character who is elsewhere or at a hidden exchange, and that character's ledger line then says
  // "A merchant" instead of the exchange's name.
  const isKnown = exchange.visible && exchangeReachable(table, exchange, purseStandpoints(table, order.purseId))
  const deal: Deal = { table, draft, order, trader, exchange, commodity, offer, purse, treasury, copper, isKnown }

  const goods = order.holdingId ? sellGoods(deal, order.holdingId) : buyGoods(deal)
  moveMoney(deal)
  economy.receipts.push(writeReceipt(deal, economy.epoch, goods))
  return copper
}

function findOffer(
  economy: TradeEconomy | undefined,
  { exchangeId, commodityId }: ExchangeOrder,
  { actor }: Trader,
): Pick<Deal, 'exchange' | 'commodity' | 'offer'> {
  const exchange = economy?.exchanges.find(({ id }) => id === exchangeId)
  const commodity = economy?.commodities.find(({ id }) => id === commodityId)
  const offer = exchange && offerOf(exchange, commodityId)
  const isOpen = economy?.settings.enabled && exchange?.open && (exchange.visible || actor.role === 'dm')
  // Closed, hidden, inactive and missing all end in one sentence, so a player can't tell a hidden
  // exchange from none. A manager's order gets no exception for hidden ones: only the DM role
  // does.
  if (!isOpen || !commodity?.active || !offer) refuse(exchangeUnavailable)
  return { exchange, commodity, offer }
}

/** Whether somebody may know of an exchange who doesn't know its prices: players see those where they are. */
function isMet(
  table: CampaignTable,
  exchange: TradeExchange,
  { purseId }: ExchangeOrder,
  { actor, manager }: Trader,
): boolean {
  if (actor.role === 'dm' || manager) return true
  return exchangeReachable(table, exchange, purseStandpoints(table, purseId, actor.purseIds))
}

function assertPresent(
  table: CampaignTable,
  exchange: TradeExchange,
  { purseId, overrideLocation }: ExchangeOrder,
  { actor, manager }: Trader,
): void {
  // Comes before the question of place, so a player who sends the override is refused even when
  // standing at the exchange.
  must(!overrideLocation || actor.role === 'dm', 'Only the DM can override physical presence.')
  const isThere = () => {
    if (!manager) return exchangeReachable(table, exchange, purseStandpoints(table, purseId, seatPurses(actor)))
    return exchangeServes(readMarket(table.journal.market), exchange, manager.locationId)
  }
  must(
    overrideLocation || isThere(),
    exchange.locationId === null
      ? 'Visit a city to access the global commodity exchange.'
      : "Visit the exchange's location to trade.",
  )
}

/**
 * Hands on the purse ids for players only; for other roles the argument stays undefined, as in the
 * call that works out isKnown.
 */
const seatPurses = ({ role, purseIds }: Trader['actor']) => (role === 'player' ? purseIds : undefined)

function findPurse(draft: TableDraft, { purseId }: ExchangeOrder, { actor }: Trader): Deal['purse'] {
  const purse = draft.purses.find(({ id }) => id === purseId)
  const isTheirs = ownsPurse(actor, purseId)
  // A non-party purse is refused even to its owner. As a treasury has to be non-party, the
  // trader's purse can't be the treasury too, and the two legs of a trade touch different purses.
  if (!purse || purse.nonParty || !isTheirs) refuse('Trade only from an assigned party or character account.')
  return purse
}

export const tradeText = ({ unit, name }: Commodity, quantity: number, isSale: boolean) =>
  `${isSale ? 'sold' : 'bought'} ${unitsText(quantity, unit)} of ${name}`

/** The buyer pays the treasury, or it pays the seller. */
function moveMoney({ draft, order, trader, exchange, commodity, copper, isKnown }: Deal): void {
  const { id: receiptId, purseId, quantity, holdingId } = order
  // Seen from the trader: a sale for 120 cp books +120 here and -120 at the treasury, a purchase
  // the reverse. Both legs use this one figure, so together they come to zero. The suffixes keep
  // their ledger ids apart.
  const received = holdingId ? copper : -copper
  const deed = tradeText(commodity, quantity, Boolean(holdingId))
  postExchangeMovement(draft, receiptId, '-owner', {
    purseId,
    copper: received,
    summary: cutText(`${isKnown ? exchange.name : 'A merchant'}: ${deed}`, 450),
    at: trader.at,
    transactionType: holdingId ? 'sale' : 'purchase',
    trade: { receiptId, leg: 'owner' },
  })
  // A projected trade books the trader's leg alone; the treasury's coins and ledger stay as they
  // are.
  if (trader.isProjected) return
  postExchangeMovement(draft, receiptId, '-treasury', {
    purseId: exchange.purseId,
    copper: -received,
    summary: cutText(`${exchange.name}: ${deed}`, 450),
    at: trader.at,
    transactionType: 'transfer',
    trade: { receiptId, leg: 'treasury' },
  })
}

function writeReceipt(
  { draft, order, trader, exchange, commodity, copper }: Deal,
  epoch: number,
  goods: Holding,
): TradeReceipt {
  const { id, purseId, quantity, holdingId, operationId } = order
  // Read after the goods have moved, so it is the place where the traded goods lie now. Without
  // one, propertyId and storageOwnerId are left out of the receipt altogether, not stored as
  // undefined.
  const propertyId = goods.custody?.propertyId
  const storageOwnerId = draft.holdings.find((holding) => holding.id === propertyId)?.purseId
  return {
    id,
    at: trader.at,
    epoch,
    exchangeId: exchange.id,
    commodityId: commodity.id,
    name: commodity.name,
    unit: commodity.unit,
    purseId,
    direction: holdingId ? 'sell' : 'buy',
    quantity,
    copper,
    origin: trader.manager ? 'manager' : 'exchange',
    ...(propertyId && { propertyId }),
    ...(operationId && { operationId }),
    settlement: {
      version: 1,
      treasuryPurseId: exchange.purseId,
      holding: canonicalJson(goods),
      ...(storageOwnerId && { storageOwnerId }),
    },
  }
}
