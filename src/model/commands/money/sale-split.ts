/*
 * Sells lots from one fund to a shop and shares the proceeds among the recipients in a single
 * command. A plan made from the state before the command fixes what each lot fetches and what each
 * recipient gets. The merchant pays the whole sum into the fund, the lots leave it with a ledger
 * line each, and only then are the shares paid out. The result is held against the figures the
 * sender had seen, since prices or items may have changed meanwhile.
 */
import { derivedId } from '../../base/derived-id.ts'
import { addCopperToCoins } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { copper, id, quantity } from '../../records/fields.ts'
import { planSellAndSplit, type SaleLot } from '../../rules/market/plan-sell-and-split.ts'
import { payCoinSplit } from '../../rules/splits/pay-coin-split.ts'
import { defineCommand } from '../define-command.ts'
import { inCoins } from '../terms.ts'
import { tellOfMoves } from '../write-news.ts'
import { recordSale } from './record-sale.ts'
import { keepRotation, sameSplit, splitRecord, writeSplitNote } from './record-split.ts'
import { assertProceedsShown, itemOrShopGone, merchantPays, shopInReach } from './shop-trade.ts'
import { splitExpectation, splitRecipients, splitRemainder } from './split-fields.ts'

/** Sells what the party found and shares what it fetched, in one go. */
export const saleSplit = defineCommand({
  kind: 'sale-split',
  forPlayers: true,
  ringsCoins: true,
  playerLinkRefusal: "Sell and split isn't available on a player link. Ask the DM, or sell one item at a shop.",
  schema: z.strictObject({
    fundId: id,
    shopId: id,
    lots: z
      .array(z.strictObject({ holdingId: id, quantity }))
      .min(1)
      .max(50),
    recipientIds: splitRecipients,
    remainder: splitRemainder,
    expect: splitExpectation.extend({ proceeds: copper.min(1) }),
  }),
  describe: ({ lots, expect: { proceeds }, recipientIds, fundId }) => {
    const sold = `Sell ${countOf(lots.length, 'item')} and split ${formatCopper(proceeds)}`
    return `${sold} among ${recipientIds.length} · from ${fundId}`
  },
  alikeForPlayers: true,
  // The split's record keeps no separate proceeds: the sum that was shared stands as its copper,
  // so the expected proceeds are compared with that.
  alike: (table, { id: saleId, fundId: sourceId, recipientIds, expect: { proceeds } }) =>
    sameSplit(table, { id: saleId, sourceId, copper: proceeds, recipientIds }),
  takes: ({ lots }) => lots,
  run(context, { id: commandId, fundId, shopId, lots, recipientIds, remainder, expect }) {
    const fund = context.ownPurse(fundId)
    const shop = shopInReach(context, shopId, fundId)
    // The plan is told to skip the merchant's purse, which merchantPays deals with below.
    const plan = planSellAndSplit(
      context.before,
      { fundId, shopId, lots, recipientIds, ...remainder },
      { ...context.splitOptions(), skipPurse: true },
    )
    const { proceeds, split } = plan
    // A different sum alone doesn't end the run here. This only checks whether the sender's client
    // could have shown the reason; the comparison of the figures follows in the terms.
    if (proceeds !== expect.proceeds) {
      const sold = context.before.holdings.filter(({ id }) => lots.some(({ holdingId }) => holdingId === id))
      assertProceedsShown(context, shop, sold)
    }
    merchantPays(context, shop, proceeds)
    // The fund has to receive the proceeds before the split is paid, as the shares come out of it.
    fund.coins = addCopperToCoins(fund.coins, proceeds)
    let isShopHidden = false
    for (const [index, lot] of plan.lots.entries()) {
      const holding = context.find('holdings', lot.holdingId) ?? refuse(itemOrShopGone)
      holding.quantity -= lot.quantity
      // Each lot needs an id of its own, such as "c-sale-0" and "c-sale-1" for command "c". The
      // ledger line and the market receipt are both given it.
      const lineId = derivedId(commandId, `-sale-${index}`)
      const { hiddenShop } = context.writeLedgerLine({
        id: lineId,
        purseId: fundId,
        shopId,
        summary: `Sold ${lot.quantity} ${lot.name} to ${shop.name}`,
        copper: lot.paid,
        transactionType: 'sale',
        ...recordSale(context, { id: lineId, holding, shopId, quantity: lot.quantity, copper: lot.paid }),
      })
      // All lots go to the same shop, so the answer for the last line serves for the event.
      isShopHidden = hiddenShop === true
      // A holding sold in part stays, together with the claims on it.
      if (holding.quantity > 0) continue
      context.remove('holdings', lot.holdingId)
      // Claims point to a holding by its id, so those on a holding that is sold out must go with
      // it.
      const claims = context.draft.journal.lootClaims
      if (claims) claims.claims = claims.claims.filter((claim) => claim.holdingId !== lot.holdingId)
    }
    payCoinSplit(context.draft, split, {
      commandId,
      at: context.now,
      projected: context.splitOptions().projected,
    })
    keepRotation(context, split.rotation)
    // The event names the shop's id only if the ledger line had to hide the shop, and it is for
    // the DM only when one of the DM's characters takes part.
    context.writeEvent({
      summary: `Sold ${lotsText(plan.lots)} to ${shop.name} and split ${formatCopper(proceeds)} from ${fund.name} among ${split.n}`,
      purseId: fundId,
      split: splitRecord(commandId, { ...split, sourceId: fundId }),
      ...(isShopHidden && { shopId }),
      ...(split.npc && { dmOnly: true }),
    })
    tellOfMoves(context, `share of what ${fund.name} sold`)
    // This counts pieces, not lots: two lots of 3 and 1 make 4 items.
    const count = plan.lots.reduce((sum, lot) => sum + lot.quantity, 0)
    const sold = `${fund.name} sold ${countOf(count, 'item')} for ${formatCopper(proceeds)}`
    writeSplitNote(context, split, fundId, `${sold} and split it: ${formatCopper(split.share)}`)
    // The terms below receive this result as their third argument.
    return { proceeds, share: split.share, remainderTo: split.remainderTo }
  },
  terms: (_, { expect }, { proceeds, ...split }) => ({
    'The sale or split changed (prices, items, the party fund or recipients moved). Review it again.': inCoins(
      proceeds,
      expect.proceeds,
      split,
      { share: expect.share, remainderTo: expect.remainderTo },
    ),
  }),
})

function lotsText(lots: readonly SaleLot[]): string {
  // A single lot is named, as in "Rope ×3" for three pieces or "Rope" for one; several lots are
  // only counted.
  const [lot] = lots
  if (!lot || lots.length > 1) return countOf(lots.length, 'item')
  return lot.quantity > 1 ? `${lot.name} ×${lot.quantity}` : lot.name
}
