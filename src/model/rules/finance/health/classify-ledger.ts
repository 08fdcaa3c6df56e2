/*
 * Sorts the lines of one ledger into buckets and hands each result to `onEntry` at once, instead
 * of returning a list. Single lines go first, then transfers, then reversals: a reversal takes the
 * bucket that its original got, so the original has to be placed before it. What an earlier ledger
 * counted is skipped, but its buckets can still be asked for through `CountedLines`.
 */
import { type Bucket, isFaucet, placedIn, type Placement, unplaced } from './buckets.ts'
import { type ClassificationContext, endingIn } from './classification-context.ts'
import { classifyPayment } from './classify-line.ts'
import type { MoneyLine, SingleLine, SortedLines, Transfer } from './money-books.ts'

/** One or several lines of the party's money that belong together. */
export interface ClassifiedEntry extends Placement {
  /** Positive is money in. */
  copper: number
  /** What only changed hands within the party. */
  moved: number
  /** None where another entry has counted them. */
  lineIds: string[]
  at: number
  summary: string
  period: string
}

type Counted = Pick<ClassifiedEntry, 'copper' | 'moved' | 'lineIds'>

/** What earlier ledgers counted. */
export interface CountedLines {
  isCounted: (line: MoneyLine) => boolean
  bucketOf: (lineId: string) => Bucket | undefined
}

/**
 * Places all lines of one ledger, and counts each entry as it comes: years of them would fill the memory. Lines that
 * another ledger had already, count there.
 */
export function classifyLedger(
  { singles, transfers, reversals }: SortedLines,
  context: ClassificationContext,
  periodOf: (line: MoneyLine) => string,
  earlier: CountedLines,
  onEntry: (entry: ClassifiedEntry) => void,
): void {
  // Holds just the ids that some reversal names, so that not every line's bucket has to be kept.
  // `count` fills in the bucket when such a line comes by; until then it is undefined.
  const reversed = new Map<string, Bucket | undefined>(reversals.map(({ reversalOf }) => [reversalOf, undefined]))
  const count = (
    line: MoneyLine,
    period: string,
    { bucket, reason }: Placement,
    { copper, moved, lineIds }: Counted,
  ) => {
    if (reversed.size > 0) for (const id of lineIds) if (reversed.has(id)) reversed.set(id, bucket)
    onEntry({ bucket, reason, copper, moved, lineIds, at: line.at, summary: line.summary, period })
  }

  for (const line of singles)
    if (!earlier.isCounted(line))
      count(line, periodOf(line), placeSingle(line, context), { copper: line.copper, moved: 0, lineIds: [line.id] })

  for (const transfer of transfers) {
    // If an earlier ledger counted one side, the other is left here alone, and the sum below is no
    // longer nought.
    const lines = transfer.lines.filter((line) => !earlier.isCounted(line))
    const [first] = lines
    if (!first) continue
    const period = periodOf(first)
    const lineIds = lines.map(({ id }) => id)
    const copper = lines.reduce((total, line) => total + line.copper, 0)
    const moved = lines.reduce((total, line) => total + Math.max(0, line.copper), 0)
    if (copper === 0) {
      count(first, period, within, { copper, moved, lineIds })
      continue
    }
    count(first, period, placeTransfer({ ...transfer, lines }, copper, context), { copper, moved: 0, lineIds })
    // With −300 and +100 in the party, 200 went out and 100 stayed within it. The second entry
    // names no lines, for the first has counted them, and a reversal must find the first one's
    // bucket.
    const rest = moved - Math.max(0, copper)
    if (transfer.isMixed && rest > 0) count(first, period, within, { copper: 0, moved: rest, lineIds: [] })
  }

  for (const line of reversals) {
    if (earlier.isCounted(line)) continue
    const bucket = reversed.get(line.reversalOf) ?? earlier.bucketOf(line.reversalOf)
    // Half a transfer that is taken back changes what the party has.
    const placement = bucket === 'transfer' ? unplaced.halfTransfer : bucket ? placedIn(bucket) : unplaced.reversalAlone
    count(line, periodOf(line), placement, { copper: line.copper, moved: 0, lineIds: [line.id] })
  }
}

const within = placedIn('transfer')

/**
 * A quest link moves money that came in, nothing else: a linked payment of −500 stays a deduction.
 */
function placeSingle(line: SingleLine, context: ClassificationContext): Placement {
  const placement = line.placement ?? classifyPayment(line, context)
  const { questLines, questReceipts } = context
  const isReward = questLines.has(line.id) || (line.receiptId !== undefined && questReceipts.has(line.receiptId))
  return isReward && isFaucet(placement.bucket) ? placedIn('quests') : placement
}

/**
 * Expects a sum other than nought. Without `isMixed` that means a side is missing. Debts are known
 * by `isRepayment` or by a loan's id at the end of a line's id; `isLoan` matters just for money
 * that came in.
 */
function placeTransfer(
  { lines, isMixed, isLoan, isRepayment }: Transfer,
  sum: number,
  { loanIds }: ClassificationContext,
): Placement {
  if (!isMixed) return unplaced.halfTransfer
  const isDebt = isRepayment || lines.some(({ id }) => endingIn(id, '-', loanIds) !== undefined)
  if (sum > 0) return placedIn(isLoan || isDebt ? 'loans' : 'from-others')
  return placedIn(isDebt ? 'repayments' : 'to-others')
}
