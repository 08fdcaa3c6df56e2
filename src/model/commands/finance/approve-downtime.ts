import { sameCanonical } from '../../base/canonical-json.ts'
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { DowntimeQuote, ShopRestockQuote } from '../../records/finance/downtime-quote.ts'
import { type FinanceState, parseFinance } from '../../records/finance/finance-state.ts'
import { decidedQuote } from '../../rules/finance/decided-quote.ts'
import { quoteDowntimeFinances } from '../../rules/finance/quote-downtime.ts'
import type { CommandContext } from '../command-context.ts'
import { finishDueDowntimes } from './finish-due-downtimes.ts'
import { postFinanceMovement } from './post-finance-movement.ts'

const changedSince = 'Campaign finances changed after this preview. Recalculate downtime before approving.'

/** Applies prepared days once, exactly as the DM reviewed them. */
export function approveDowntime(context: CommandContext, downtimeId: string, sessionId: string): void {
  const stored = findById(parseFinance(context.before.journal.finance).downtime, downtimeId)
  if (stored?.status !== 'pending') refuse('Downtime is missing or has already been decided.')
  const quote = quoteDowntimeFinances(context.before, stored.days)
  for (const { shopId, purse } of stored.quote.market ?? []) {
    const shop = findById(context.before.shops, shopId)
    must(
      !purse || !shop || shop.merchantPurse === purse.before,
      `${shop?.name}'s merchant purse changed after this preview (a sale or purchase there). Recalculate downtime before approving.`,
    )
  }
  must(sameCanonical(quote, stored.quote), changedSince)

  const finance = context.draft.journal.finance ?? refuse(changedSince)
  applyDowntimeQuote(context, finance, quote, stored)
  finance.day += stored.days
  const receipt = finance.downtime.find((candidate) => candidate.id === downtimeId)
  const applied = { status: 'applied', appliedAt: context.now, sessionId, quote: decidedQuote(stored.quote) } as const
  if (receipt) Object.assign(receipt, applied)
  finishDueDowntimes(context, finance)
}

/** Turns a quote that was just worked out into money, shelves and agreements. */
function applyDowntimeQuote(
  context: CommandContext,
  finance: FinanceState,
  { lines, loans, rules, market = [] }: DowntimeQuote,
  receipt: { id: string; name: string },
): void {
  for (const { id, name, purseId, kind, paid } of lines) {
    const lenderId = kind === 'loan' ? loans.find((loan) => loan.id === id)?.lenderId : undefined
    const lineId = derivedId(receipt.id, `-${id}`)
    const text = `${receipt.name}: ${name}`
    const copper = kind === 'income' ? paid : -paid
    postFinanceMovement(context, { id: lineId, purseId, copper, text, transfer: Boolean(lenderId) })
    if (lenderId)
      postFinanceMovement(context, {
        id: derivedId(receipt.id, `-${id}-lender`),
        purseId: lenderId,
        copper: paid,
        text: `${text} repayment`,
        transfer: true,
      })
  }
  for (const plan of market) openAndRestock(context, plan, receipt.id)
  finance.loans = loans
  finance.rules = rules
}

function openAndRestock(context: CommandContext, plan: ShopRestockQuote, receiptId: string): void {
  const { shopId, closed, lastRestockDay, stock, purse } = plan
  const shop = context.find('shops', shopId)
  if (!shop?.schedule) return
  shop.closed = closed
  shop.schedule.lastRestockDay = lastRestockDay
  for (const { id, after } of stock) {
    const line = context.find('stock', id)
    if (line) line.quantity = after
  }
  if (!purse) return
  must(
    shop.merchantPurse === purse.before,
    "A merchant's purse changed after this preview. Recalculate before approving.",
  )
  shop.merchantPurse = purse.after
  const refill = `${formatCopper(purse.before)} → ${formatCopper(purse.after)}`
  context.writeEvent({
    id: derivedId(receiptId, `-purse-${shopId}`),
    dmOnly: true,
    shopId,
    summary: `${shop.name}: merchant purse refilled ${refill} (scheduled restock)`,
  })
}
