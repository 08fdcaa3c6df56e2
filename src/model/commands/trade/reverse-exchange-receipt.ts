/*
 * Undoes one exchange receipt by first proving that its ledger lines, goods and store are still as
 * the trade left them. Then it moves the coins, stock and goods back and writes the voiding lines
 * and the reversal receipt. The receipt's own copy of the lot is the measure for the goods.
 * Storage is checked last, when the draft already has the goods back, so a refusal there relies on
 * the draft being dropped.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { maxCopper } from '../../base/money/coins.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { readPropertyOperations } from '../../records/estates/property-operations.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { storageLoad } from '../../rules/estates/property-storage.ts'
import { mustReverse, refuseReversal, unworn } from '../../rules/ledger/recorded-purchase.ts'
import { isTreasuryPurse } from '../../rules/trade/exchange-movement.ts'
import { offerOf } from '../../rules/trade/exchange-offer.ts'
import { isUsableStore } from '../../rules/trade/storage-site.ts'
import { exchangeReceiptHolding } from '../../rules/trade/trade-reversal.ts'
import type { CommandContext } from '../command-context.ts'
import type { RecordedLines } from '../money/recorded-lines.ts'
import { returnCoins, writeTradeReversal, writeVoidLine } from '../money/void-line.ts'

/** Which of a command's corrections it is, and why it is made. */
interface Correction {
  /**
   * Counts the receipts undone by one command from 0 and goes into the new IDs, which would
   * otherwise clash.
   */
  turn: number
  reason: string
}

/** Takes a trade at an exchange back whole: money, goods and stock are as they were before, or nothing changes. */
export function reverseExchangeReceipt(
  context: CommandContext,
  receipt: TradeReceipt,
  recorded: RecordedLines,
  { turn, reason }: Correction,
): void {
  const { draft, run } = context
  const isPurchase = receipt.direction === 'buy'
  // For a purchase this is the lot as bought, for a sale the lot as it was before selling.
  const snapshot = exchangeReceiptHolding(receipt)
  const treasuryId = receipt.settlement?.treasuryPurseId ?? ''
  const exchange = draft.journal.tradeEconomy?.exchanges.find(({ id }) => id === receipt.exchangeId)
  const offer = exchange && offerOf(exchange, receipt.commodityId)
  // The offer must still exist, and the treasury must be the one that settled the trade and not
  // the trader's own purse.
  mustReverse(
    offer &&
      exchange.purseId === treasuryId &&
      treasuryId !== receipt.purseId &&
      isTreasuryPurse(context.find('purses', treasuryId)),
    'The original exchange stock or treasury is missing or changed.',
  )
  // These three lookups refuse on their own and come before the first write.
  const legs = findLegs(receipt, treasuryId, recorded)
  const held = findGoods(context, receipt, snapshot)
  const site = findStore(context, receipt, snapshot)
  // Undoing a purchase of 3 at a stock of 7 gives 10; undoing a sale of 1 at a stock of 8 gives 7.
  const stock = offer.stock + (isPurchase ? receipt.quantity : -receipt.quantity)
  // Others may have traded since: sold goods may have been bought up, or the shelves filled.
  mustReverse(
    stock >= 0 && stock <= offer.capacity,
    'The exchange cannot restore this quantity within its current stock and capacity.',
  )

  // Seen from the trader: a purchase for 90 gives 90 back, a sale for 20 takes 20 away. The
  // treasury gets the opposite.
  const paid = isPurchase ? receipt.copper : -receipt.copper
  returnCoins(context, receipt.purseId, paid, maxCopper)
  returnCoins(context, treasuryId, -paid, maxCopper)
  offer.stock = stock
  // A bought lot can go entirely because it was found unchanged. A sold one gets its old quantity
  // back, or is added again if nothing was left of it.
  if (isPurchase) context.remove('holdings', snapshot.id)
  else if (held) held.quantity = snapshot.quantity
  else draft.holdings.push({ ...snapshot })
  // The load is measured with the goods back in place, so it includes them; a store filled exactly
  // to its capacity passes. Undoing a purchase only takes goods out and needs no such check.
  if (!isPurchase && site && site.capacityWeight !== null) {
    const { weight, unknown } = storageLoad(draft, site.propertyId)
    mustReverse(
      !unknown && weight <= site.capacityWeight,
      'Restoring the sold goods exceeds the current property storage capacity.',
    )
  }
  const reversalId = `${run.command.id}-trade-${turn}`
  // The leg in the suffix, owner or treasury, keeps the two voiding lines of one receipt apart.
  for (const line of legs) writeVoidLine(context, line, `-ledger-${turn}-${line.trade?.leg}`, reversalId)
  writeTradeReversal(context, receipt, reversalId, reason)
}

/** What the trade moved in both purses, neither of it taken back yet. */
function findLegs(receipt: TradeReceipt, treasuryId: string, recorded: RecordedLines): LedgerLine[] {
  const { purseId, direction, copper } = receipt
  const lines = recorded.ofReceipt(receipt)
  // One voided line is enough to refuse, as giving the rest back would move money twice.
  mustReverse(
    !lines.some((line) => recorded.isVoided(line)),
    'A prior ledger void has no complete matching market correction.',
  )
  const isPurchase = direction === 'buy'
  const owed = isPurchase ? -copper : copper
  // A purchase for 90 should have -90 for the owner as a purchase and 90 for the treasury as a
  // transfer. A trade for nothing should have no lines.
  const expected =
    copper === 0
      ? []
      : [
          ['owner', purseId, owed, isPurchase ? 'purchase' : 'sale'],
          ['treasury', treasuryId, -owed, 'transfer'],
        ]
  const found = lines.map((line) => [line.trade?.leg, line.purseId, line.copper, line.transactionType])
  // The lines may come in any order, but their number must agree, so an extra line is refused as
  // well.
  mustReverse(
    found.length === expected.length && expected.every((leg) => found.some((line) => sameCanonical(line, leg))),
    'The exchange receipt is missing complete matching ledger movements.',
  )
  return lines
}

/** What the trade left of the goods, untouched since; nothing of what was sold whole. */
function findGoods(context: CommandContext, receipt: TradeReceipt, snapshot: Holding): Holding | undefined {
  const held = context.find('holdings', snapshot.id)
  // After selling 1 of 3 a lot of 2 must be there; after selling all 3 there must be none under
  // that ID.
  const quantity = snapshot.quantity - (receipt.direction === 'buy' ? 0 : receipt.quantity)
  mustReverse(
    sameCanonical(held && unworn(held), quantity > 0 ? unworn({ ...snapshot, quantity }) : undefined),
    'The traded items have changed or left this account.',
  )
  return held
}

/** The store that the goods lie in or go back to. */
function findStore({ before }: CommandContext, { direction, settlement }: TradeReceipt, { custody }: Holding) {
  // Goods that lay in no property have no store to check.
  if (!custody) return undefined
  const property = findById(before.holdings, custody.propertyId)
  const { sites } = readPropertyOperations(before.journal.propertyOperations)
  const site = sites.find(({ propertyId }) => propertyId === custody.propertyId)
  // The property must still belong to the owner noted at settlement, even when goods are only
  // taken out.
  if (!site || property?.kind !== 'property' || property.purseId !== settlement?.storageOwnerId)
    refuseReversal('The original property store or its owner changed.')
  // Only a sale puts goods back into the store, so only then must it be usable.
  mustReverse(
    direction === 'buy' || isUsableStore(before, property, site),
    'Restoring the sold goods needs active usable property storage.',
  )
  return site
}
