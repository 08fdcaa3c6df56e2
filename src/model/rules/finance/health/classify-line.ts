/*
 * Tells from a single line what its money was for. `classifyLedgerLine` goes by the recorded
 * fields first and by the summary last, and leaves payments open, because they need the campaign's
 * agreements; `classifyPayment` settles those from id and wording. In both, the first rule that
 * fits wins, so the order of the checks is part of the result. `transferGroupKey` finds the lines
 * that must be counted together.
 */
import { approvedPayment, type LedgerLine } from '../../../records/ledger/ledger-line.ts'
import { isSpendingLine } from '../../journal/period-totals.ts'
import { placedIn, type Placement, unplaced } from './buckets.ts'
import { type ClassificationContext, endingIn } from './classification-context.ts'

/** Where a line belongs that moved money in or out. Nothing for a payment: `classifyPayment` tells it. */
export function classifyLedgerLine(line: LedgerLine): Placement | undefined {
  const { copper, transactionType, summary } = line
  const isIncome = copper > 0
  // The sign decides for a trade, whatever its type says: a line of type `sale` with −500 is a
  // purchase.
  if (line.trade) return placedIn(isIncome ? 'sales' : 'purchases')
  if (line.award || (line.split && transactionType === 'adjustment')) return placedIn('encounter')
  if (transactionType === 'sale') return placedIn('sales')
  if (transactionType === 'purchase' || line.purchase || line.listingPurchase) return placedIn('purchases')
  if (transactionType === 'payment') return undefined
  if (transactionType === 'loan') return placedIn(isIncome ? 'loans' : 'repayments')
  const isLoot = summary.startsWith('Encounter loot')
  if (transactionType === 'adjustment') return placedIn(isLoot ? 'encounter' : isIncome ? 'grants' : 'deductions')
  if (transactionType) return unplaced.unknownKind
  if (isLoot) return placedIn('encounter')
  if (summary.startsWith('Bought ')) return placedIn('purchases')
  return summary.startsWith('Sold ') ? placedIn('sales') : unplaced.noKind
}

const financePrefix = 'Finance: '
/**
 * The last pattern has no start anchor, so that any name may stand before it, as in "A tavern:
 * upkeep: arrears".
 */
const upkeepTexts =
  /^Property (?:work|arrears): |: maintenance, storage and provisions|^Ship maintenance arrears$|: arrears$/
const serviceTexts = /^(?:Postage: |Rumour · |Lesson · |Commission )/

/** Payments tell what they were for only by their words, and by the agreement that their id ends in. */
export function classifyPayment(
  { id, summary, copper }: Pick<LedgerLine, 'id' | 'summary' | 'copper'>,
  { ruleKinds, ruleNames, loanIds }: ClassificationContext,
): Placement {
  const isFinance = summary.startsWith(financePrefix)
  const text = isFinance ? summary.slice(financePrefix.length) : summary
  if (isFinance) {
    // The id goes before the words, since an agreement may have been renamed: `ten-days-rent`
    // still ends in the rule id `rent`.
    const rule = endingIn(id, '-', ruleKinds)
    if (rule !== undefined) return ofRule(ruleKinds.get(rule))
    if (endingIn(id, '-', loanIds) !== undefined || /: (?:manual )?repayment$/.test(text)) return placedIn('repayments')
    if (text.endsWith(': loan received')) return placedIn('loans')
    if (id.includes(':journey') || text.endsWith(': coach fare')) return placedIn('travel')
  }
  if (text.startsWith('Property materials: ')) return placedIn('purchases')
  if (upkeepTexts.test(text)) return placedIn('upkeep')
  // Comes after the coach fare, whose id may end in `-payment` too and which belongs to travel.
  const isFee = isFinance && /-(?:payment|fee)$/.test(id)
  if (isFee || serviceTexts.test(text) || summary.startsWith(approvedPayment)) return placedIn('services')
  if (!isFinance) return placedIn(copper > 0 ? 'grants' : 'deductions')
  // Names may contain the separator themselves. In "Ten days: A house: rent" the longer ending "A
  // house: rent" is tried before "rent".
  const name = endingIn(text, ': ', ruleNames)
  return name === undefined ? unplaced.agreementGone : ofRule(ruleNames.get(name))
}

const ofRule = (kind: 'income' | 'expense' | undefined) => placedIn(kind === 'income' ? 'income' : 'upkeep')

/**
 * What the lines of one movement between purses have in common; nothing for a line that is no part of such a movement.
 * `-received` and the like tell its sides apart.
 */
export function transferGroupKey(line: LedgerLine): string | undefined {
  const { id, purseId, trade, split, transactionType } = line
  if (trade) return undefined
  if (split && transactionType !== 'adjustment') return `split:${split.id}`
  if (isSpendingLine(line)) return undefined
  const own = `-${purseId}`
  // The purse is cut off first, then the side: `g-ana` and `g-ben` both give `t:g`, and so do `g`
  // and `g-received`.
  const movement = id.endsWith(own) ? id.slice(0, -own.length) : id
  return `t:${movement.replace(/-(?:received|lender|borrower|coins-out|coins-in)$/, '')}`
}
