/*
 * Turns a player's or the DM's order to buy or sell into one exchange trade on the draft. Both
 * commands go through the same function, which hands back the price per unit; the terms then
 * compare that price with the one the sender saw. A sale first looks up whose goods they are, as
 * its order names a lot and no purse. Both also look in the ledger for a like trade from the same
 * purse.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { copper } from '../../records/fields.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { tradeCommandFields } from '../../records/trade/trade-command-fields.ts'
import type { ExchangeOrder } from '../../rules/trade/exchange-goods.ts'
import { noTradeOnPlayerLink } from '../../rules/trade/exchange-reach.ts'
import { applyExchangeTrade, tradeText } from '../../rules/trade/exchange-trade.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { sameTrade } from '../money/shop-trade.ts'
import { inCoins, readSeen, type Terms } from '../terms.ts'

/** Somebody buys a commodity at an exchange. */
export const tradeBuy = defineCommand({
  kind: 'trade-buy',
  forPlayers: true,
  ringsCoins: true,
  playerLinkRefusal: noTradeOnPlayerLink,
  schema: tradeCommandFields['trade-buy'],
  describe: ({ quantity, commodityId, purseId }) =>
    `Buy ${countOf(quantity, 'unit')} of ${commodityId} at an exchange · character ${purseId}`,
  alikeForPlayers: true,
  alike: (table, order) => sameOrder(table, order, order.purseId),
  run: trade,
  // A buyer agreed to the ask, so only a change of that price counts, not one of the bid.
  terms: (_, { before }, unitCopper) => quoteTerms(unitCopper, readSeen(before, 'ask', copper)),
})

/** Somebody sells a commodity at an exchange. */
export const tradeSell = defineCommand({
  kind: 'trade-sell',
  forPlayers: true,
  ringsCoins: true,
  playerLinkRefusal: noTradeOnPlayerLink,
  schema: tradeCommandFields['trade-sell'],
  describe: ({ quantity, commodityId, holdingId }) =>
    `Sell ${countOf(quantity, 'unit')} of ${commodityId} at an exchange · item ${holdingId}`,
  takes: (lot) => [{ ...lot, isMerchandise: true }],
  alikeForPlayers: true,
  // The purse is read from the lot, and may be unknown if the lot has gone.
  alike: (table, order) => sameOrder(table, order, findById(table.holdings, order.holdingId)?.purseId),
  run: (context, order) => {
    // The lot has to be there before trading, since its purse is the one that gets paid.
    const holding =
      context.shownHolding(order.holdingId) ??
      refuse('The goods owner is missing. This item is no longer in the inventory.')
    return trade(context, { ...order, purseId: holding.purseId })
  },
  terms: (_, { before }, unitCopper) => quoteTerms(unitCopper, readSeen(before, 'bid', copper)),
})

/** Gives back what one came to. */
function trade({ before, draft, actor, now: at, options }: CommandContext, order: ExchangeOrder): number {
  // Only a player's preview is projected: that copy may not tell what the treasury holds. A
  // preview by the DM is worked out in full.
  const isProjected = options.preview === true && actor.role === 'player'
  // The trade yields a total, but the terms speak of one unit: 90 copper for 3 sacks gives 30.
  return applyExchangeTrade(before, draft, order, { actor, at, isProjected }) / order.quantity
}

function sameOrder(
  table: CampaignTable,
  { id: commandId, commodityId, quantity, holdingId }: Omit<ExchangeOrder, 'purseId'>,
  purseId = '',
): LedgerLine | undefined {
  // Without the commodity there is no wording to look for, so no earlier trade can be found.
  const commodity = findById(table.journal.tradeEconomy?.commodities ?? [], commodityId)
  if (!commodity) return undefined
  // An order with a holding is a sale; a purchase has none.
  const deed = tradeText(commodity, quantity, holdingId !== undefined)
  // Only the end of the summary is compared, because it opens with the exchange's name or with 'A
  // merchant'. 'Corn Exchange: bought 3 × sack of Wheat' matches on what follows the name, so the
  // same deed at another exchange matches too.
  return sameTrade(table, { commandId: derivedId(commandId, '-owner'), purseId }, ({ summary }) => {
    return summary.endsWith(`: ${deed}`)
  })
}

/** What an exchange has in stock is none of it, nor that a season went by which left the price alone. */
const quoteTerms = (now: number, seen: number | undefined): Terms => ({
  'The seasonal quote changed. Review the current bid and ask before trading.': inCoins(now, seen),
})
