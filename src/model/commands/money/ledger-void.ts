import { canonicalJson } from '../../base/canonical-json.ts'
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsAfter } from '../../base/money/pay-coins.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { isPurchase, recordedPurchase, refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { isVoidLine, lineAlreadyVoided } from '../../rules/ledger/voided-line.ts'
import { hasMerchantPurse, shopKeeperName } from '../../rules/market/merchant-purse.ts'
import { restoredStockQuantity } from '../../rules/market/shop-lists.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'

/**
 * Corrects a recorded movement. The line stays: one with the opposite amount joins it, and what a purchase brought goes
 * back to where it came from.
 */
export const ledgerVoid = defineCommand({
  kind: 'ledger-void',
  schema: z.strictObject({
    target: z.strictObject({ kind: z.enum(['ledger', 'trade']), id: z.string().min(1).max(300) }),
    /** The line as the DM reviewed it. */
    before: z.string(),
    reason: z.string().trim().min(1).max(2000),
  }),
  run(context, { id: commandId, target, before, reason }) {
    must(context.actor.role === 'dm', 'Only the DM can reverse a ledger line or trade.')
    const lines = context.before.ledger
    const line = target.kind === 'ledger' ? findById(lines, target.id) : undefined
    if (!line) refuseReversal('That receipt is not available in this campaign or its readable archives.')
    must(canonicalJson(line) === before, 'This receipt changed. Review its current details before reversing it.')
    must(!isVoidLine(line), 'That receipt is already a void.')
    if (lineAlreadyVoided(lines, line.id)) return nothingChanged
    assertReversible(line)

    if (isPurchase(line)) returnPurchase(context, line)
    returnCoins(context, line.purseId, -line.copper)
    context.writeLedgerLine(
      {
        purseId: line.purseId,
        shopId: line.shopId,
        summary: `Voided ${line.summary} (void:${line.id})`,
        copper: -line.copper,
        transactionType: 'void',
        reversalOf: line.id,
        ...(line.hiddenShop && { hiddenShop: true }),
      },
      '-ledger',
    )
    context.writeEvent({ id: derivedId(commandId, '-event'), dmOnly: true, summary: `Ledger correction: ${reason}` })
    return undefined
  },
})

const neverReversed = new Set<LedgerLine['transactionType']>(['transfer', 'loan', 'sale'])
/** How the oldest lines, which don't tell their type, say the same. In a newer one the words may be anybody's note. */
const olderMovements = /^(?:Sold |Gave |Transfer sent|Transfer received|Approved a loan |Bought .* from the market)/

/** A sheet's adjustment tells only here that goods changed as well, and doesn't say which. */
const sheetGoods = /^(?:DM character-sheet|DM-authorized player) adjustment: (?:funds )?inventory$/

/**
 * Money that somebody else got too can't simply come back, nor can what settled a debt; and of goods without a receipt
 * nothing would.
 */
function assertReversible(line: LedgerLine): void {
  const { transactionType, summary } = line
  const isOlderMovement = !transactionType && olderMovements.test(summary)
  // Finances book payments as well: nothing but their text tells them.
  const isFinance = summary.startsWith('Finance:')
  if (neverReversed.has(transactionType) || line.listingPurchase || isOlderMovement || isFinance) refuseReversal()
  if (line.trade) refuseReversal('This exchange receipt has no exact inventory snapshot.')
  if (transactionType === 'purchase' && !isPurchase(line))
    refuseReversal('This purchase has no complete inventory receipt.')
  const isSheetGoods = transactionType === 'adjustment' && sheetGoods.test(summary)
  if (isSheetGoods || (line.copper === 0 && !isPurchase(line))) refuseReversal()
}

function returnPurchase(context: CommandContext, line: LedgerLine): void {
  const { quantity, stock, holding } = recordedPurchase(context.before, line)
  const isFreeService = !holding && stock.quantity === null && line.copper === 0
  if (isFreeService) refuseReversal()
  const shop = context.find('shops', stock.shopId)
  if (shop && hasMerchantPurse(shop)) {
    must(
      shop.merchantPurse >= -line.copper,
      `${shopKeeperName(shop)} has already spent this payment from the shop's purse.`,
    )
    shop.merchantPurse += line.copper
  }
  const held = holding && context.find('holdings', holding.id)
  if (held && held.quantity > quantity) held.quantity -= quantity
  else if (held) context.remove('holdings', held.id)
  const stocked = context.find('stock', stock.id)
  if (stocked && stock.quantity !== null)
    stocked.quantity = restoredStockQuantity(context.before, { ...stock, quantity: stock.quantity }, quantity)
}

function returnCoins(context: CommandContext, purseId: string, copper: number): void {
  const purse = context.find('purses', purseId) ?? refuseReversal('This account no longer exists.')
  const short = 'That account cannot cover reversing this line, or its balance would exceed the supported limit.'
  purse.coins = coinsAfter(purse.coins, copper, short, Number.MAX_SAFE_INTEGER)
}
