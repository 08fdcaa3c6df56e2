import { derivedId } from '../../base/derived-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { coinsAfter } from '../../base/money/pay-coins.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { TradeReceipt } from '../../records/trade/trade-receipt.ts'
import { refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { awardReceiptId, findQuestReceipt } from '../../rules/quests/quest-receipt.ts'
import { receiptLinkLabel } from '../../rules/quests/receipt-link-label.ts'
import { merchantSummary } from '../../view/history/hidden-shops.ts'
import type { CommandContext } from '../command-context.ts'
import { writeNews } from '../write-news.ts'

const isTaken = 'This correction identity already exists.'

/** Writes the line that takes another one back; with a receipt, the one that takes the trade back. */
export function writeVoidLine(context: CommandContext, line: LedgerLine, suffix: string, receiptId?: string): void {
  if (context.find('ledger', derivedId(context.run.command.id, suffix))) refuseReversal(isTaken)
  context.writeLedgerLine(
    {
      purseId: line.purseId,
      shopId: line.shopId,
      summary: `Voided ${line.summary} (void:${line.id})`,
      copper: -line.copper,
      transactionType: 'void',
      reversalOf: line.id,
      ...(line.hiddenShop && { hiddenShop: true }),
      ...(receiptId !== undefined && { trade: { receiptId, leg: line.trade?.leg ?? 'owner' } }),
    },
    suffix,
  )
  if (line.copper !== 0) tellTakenBack(context, line)
  unlinkReward(context, line)
}

/** No quest goes on naming a reward that was taken back, nor more of one than is left. */
function unlinkReward({ before, draft }: CommandContext, line: LedgerLine): void {
  const receiptIds = [line.id, awardReceiptId(line)]
  for (const quest of draft.journal.quests?.quests ?? []) {
    if (!quest.rewardLinks.some(({ id }) => receiptIds.includes(id))) continue
    quest.rewardLinks = quest.rewardLinks.flatMap((link) => {
      if (!receiptIds.includes(link.id)) return link
      const left = findQuestReceipt(before, link).filter(({ id }) => id !== line.id)
      return left.length > 0 ? { ...link, label: receiptLinkLabel(link.kind, left) } : []
    })
  }
}

/** Whoever's coins changed hears of it, and no more of the shop than they know. */
function tellTakenBack(context: CommandContext, { purseId, shopId, hiddenShop, summary, copper }: LedgerLine): void {
  const what =
    hiddenShop && shopId ? merchantSummary(summary, context.before, shopId, 'A trade with a merchant') : summary
  writeNews(context, purseId, {
    money: true,
    text: 'The DM took back what the ledger had recorded',
    lines: [`${what}: ${copper < 0 ? '+' : ''}${formatCopper(-copper)}`],
  })
}

/** Counts a trade the other way round in the season that it is taken back in. */
export function writeTradeReversal(
  { draft, now }: CommandContext,
  { settlement: _, ...receipt }: TradeReceipt,
  id: string,
  reason: string,
): void {
  const economy = draft.journal.tradeEconomy
  if (economy?.receipts.some((known) => known.id === id)) refuseReversal(isTaken)
  economy?.receipts.push({
    ...receipt,
    id,
    at: now,
    epoch: economy.epoch,
    direction: receipt.direction === 'buy' ? 'sell' : 'buy',
    reversalOf: receipt.id,
    reversalReason: reason,
  })
}

/** Gives a purse back what a movement cost it, or takes what it brought. */
export function returnCoins(context: CommandContext, purseId: string, copper: number, most?: number): void {
  const purse = context.find('purses', purseId) ?? refuseReversal('This account no longer exists.')
  const held = coinsToCopper(purse.coins)
  const missing = `${purse.name} has only ${formatCopper(held)} of the ${formatCopper(-copper)}. Take a smaller payment instead, or undo this once they have the coins.`
  const short = `That account cannot cover reversing this line, or its balance would exceed the supported limit.${held + copper < 0 ? ` ${missing}` : ''}`
  purse.coins = coinsAfter(purse.coins, copper, short, most ?? Number.MAX_SAFE_INTEGER)
}
