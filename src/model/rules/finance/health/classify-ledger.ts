import { type Bucket, isFaucet, type Placement, unplaced } from './buckets.ts'
import { type ClassificationContext, endingIn } from './classification-context.ts'
import { classifyPayment } from './classify-line.ts'
import type { MoneyLine, SingleLine, SortedLines, Transfer } from './money-books.ts'

/** One or several lines of the party's money that belong together. */
export interface ClassifiedEntry extends Placement {
  /** Positive is money in. */
  copper: number
  /** What only changed hands within the party. */
  moved?: number
  /** None where another entry has counted them. */
  lineIds: string[]
  at: number
  summary: string
  period: string
}

/** By their ids, where lines were counted. */
export interface BucketByLineId {
  get: (id: string) => Bucket | undefined
  set: (id: string, bucket: Bucket) => void
}

type Place = Pick<ClassifiedEntry, 'at' | 'summary' | 'period'>

/** Places all lines of one ledger; those that another one had already, count there. */
export function classifyLedger(
  { singles, transfers, reversals }: SortedLines,
  context: ClassificationContext,
  periodOf: (line: MoneyLine) => string,
  buckets: BucketByLineId,
): ClassifiedEntry[] {
  const entries: ClassifiedEntry[] = []
  const placeOf = (line: MoneyLine): Place => ({ at: line.at, summary: line.summary, period: periodOf(line) })
  const count = (place: Place, placement: Placement, copper: number, lines: readonly MoneyLine[], moved?: number) => {
    for (const { id } of lines) buckets.set(id, placement.bucket)
    const lineIds = lines.map(({ id }) => id)
    entries.push({ ...placement, copper, lineIds, ...place, ...(moved !== undefined && { moved }) })
  }

  for (const line of singles)
    if (!buckets.get(line.id)) count(placeOf(line), placeSingle(line, context), line.copper, [line])

  for (const transfer of transfers) {
    const lines = transfer.lines.filter(({ id }) => !buckets.get(id))
    const [first] = lines
    if (!first) continue
    const place = placeOf(first)
    const sum = lines.reduce((total, { copper }) => total + copper, 0)
    const moved = lines.reduce((total, { copper }) => total + Math.max(0, copper), 0)
    if (sum === 0) {
      count(place, within, 0, lines, moved)
      continue
    }
    count(place, placeTransfer({ ...transfer, lines }, sum, context), sum, lines)
    const rest = moved - Math.max(0, sum)
    if (transfer.isMixed && rest > 0) count(place, within, 0, [], rest)
  }

  for (const line of reversals) {
    if (buckets.get(line.id)) continue
    const bucket = buckets.get(line.reversalOf)
    // Half a transfer that is taken back changes what the party has.
    const placement = bucket === 'transfer' ? unplaced.halfTransfer : bucket ? { bucket } : unplaced.reversalAlone
    count(placeOf(line), placement, line.copper, [line])
  }
  return entries
}

const within: Placement = { bucket: 'transfer' }

function placeSingle(line: SingleLine, context: ClassificationContext): Placement {
  const placement = line.placement ?? classifyPayment(line, context)
  const { questLines, questReceipts } = context
  const isReward = questLines.has(line.id) || (line.receiptId !== undefined && questReceipts.has(line.receiptId))
  return isReward && isFaucet(placement.bucket) ? { bucket: 'quests' } : placement
}

function placeTransfer(
  { lines, isMixed, isLoan, isRepayment }: Transfer,
  sum: number,
  { loanIds }: ClassificationContext,
): Placement {
  if (!isMixed) return unplaced.halfTransfer
  const isDebt = isRepayment || lines.some(({ id }) => endingIn(id, '-', loanIds) !== undefined)
  if (sum > 0) return { bucket: isLoan || isDebt ? 'loans' : 'from-others' }
  return { bucket: isDebt ? 'repayments' : 'to-others' }
}
