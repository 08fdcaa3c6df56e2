/*
 * Finds the receipt behind a ledger line and takes the trade back, together with the others of its
 * group. The whole group is checked before anything is written: it must be entirely open, free of
 * blockers and of one piece. Exchange receipts are then undone one by one from the last to the
 * first, while a shop purchase has a single ledger line to reverse. A trade that was already taken
 * back counts as nothing changed, not as an error.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { mustReverse, refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { tradeReversalBlocker, tradeReversalGroup } from '../../rules/trade/trade-reversal.ts'
import type { CommandContext } from '../command-context.ts'
import { nothingChanged } from '../define-command.ts'
import type { RecordedLines } from '../money/recorded-lines.ts'
import { reverseLine } from '../money/reverse-line.ts'
import { writeTradeReversal } from '../money/void-line.ts'
import { reverseExchangeReceipt } from './reverse-exchange-receipt.ts'

type Receipts = readonly TradeReceipt[]

/** The market receipt that a line belongs to. Older lines tell it only by their id. */
export function findLineTradeReceipt(
  receipts: Receipts,
  { id, trade }: Pick<LedgerLine, 'id' | 'trade'>,
): TradeReceipt | undefined {
  // A line that names its receipt is trusted on that alone; if the receipt is gone, the ID isn't
  // tried.
  if (trade) return findById(receipts, trade.receiptId)
  return receipts.find((receipt) => {
    // A shop's receipt shares its ID with the line. An exchange has two lines for each receipt, so
    // 'b-treasury' leads to receipt 'b', also with something and a dash in front.
    if (receipt.origin === 'shop') return receipt.id === id
    return [`${receipt.id}-owner`, `${receipt.id}-treasury`].some((leg) => id === leg || id.endsWith(`-${leg}`))
  })
}

/** Takes a trade back, with all that a manager traded in the same go; or does nothing where that was done before. */
export function reverseTrade(
  context: CommandContext,
  receipt: TradeReceipt,
  recorded: RecordedLines,
  reason: string,
): void | typeof nothingChanged {
  const receipts = context.before.journal.tradeEconomy?.receipts ?? []
  const group = tradeReversalGroup(receipts, receipt)
  // Receipts that reverse nothing put undefined into the set, which equals no ID.
  const reversed = new Set(receipts.map(({ reversalOf }) => reversalOf))
  const open = group.filter(({ id }) => !reversed.has(id))
  if (open.length === 0) return nothingChanged
  // Of a group of three, none open means it is done and three open means go on; one or two open is
  // refused.
  mustReverse(open.length === group.length, 'This manager operation has only a partial prior correction.')
  // Every member is checked before the first is undone.
  for (const member of group) {
    const blocker = tradeReversalBlocker(member)
    if (blocker) refuse(blocker)
    mustReverse(
      group.length === 1 || isSameWork(member, receipt),
      'This operation contains incompatible trade receipts.',
    )
  }
  // A room's device lacks older lines: the room decides.
  const isShown = (member: TradeReceipt) => member.copper === 0 || recorded.ofReceipt(member).length > 0
  // A trade for nothing has no lines to miss, so it counts as shown.
  if (context.options.preview && !group.every(isShown)) return nothingChanged

  if (receipt.origin === 'shop') return reverseShopPurchase(context, receipt, recorded, reason)
  // The latest goes first, because each one expects the goods as it left them. If 3 were bought
  // and 1 of them sold, the sale must put the lot back to 3 before the purchase can be undone. The
  // latest gets turn 0.
  for (const [turn, member] of group.toReversed().entries())
    reverseExchangeReceipt(context, member, recorded, { turn, reason })
  return undefined
}

/**
 * Members must come from a manager and share purse, property and exchange with the chosen receipt.
 * A receipt that stands alone isn't held to this.
 */
function isSameWork(member: TradeReceipt, { purseId, propertyId, exchangeId }: TradeReceipt): boolean {
  return (
    member.origin === 'manager' &&
    member.purseId === purseId &&
    member.propertyId === propertyId &&
    member.exchangeId === exchangeId
  )
}

function reverseShopPurchase(
  context: CommandContext,
  receipt: TradeReceipt,
  recorded: RecordedLines,
  reason: string,
): void {
  const linked = recorded.ofReceipt(receipt).filter(({ trade }) => trade?.leg === 'owner')
  // The line with the receipt's own ID is a fallback for when no owner line is linked, and only if
  // it names no trade itself.
  const older = linked.length === 0 ? recorded.find(receipt.id) : undefined
  const [line, ...others] = older && !older.trade ? [older] : linked
  // Exactly one line must remain, since with two it would be unclear which payment to return.
  if (!line || others.length > 0) refuseReversal('The original shop ledger receipt is missing or ambiguous.')
  mustReverse(!recorded.isVoided(line), 'A prior ledger void has no complete matching market correction.')
  const reversalId = `${context.run.command.id}-trade-0`
  // The reversed line and the new receipt get the same reversal ID, which ties them together.
  reverseLine(context, line, { receipt, reversalId })
  writeTradeReversal(context, receipt, reversalId, reason)
}
