import type { CampaignTable } from '../../../records/campaign-table.ts'
import { type LedgerLine, leftWith } from '../../../records/ledger/ledger-line.ts'
import { learnedOfSessions } from '../../journal/learned-of-sessions.ts'
import { awardReceiptId } from '../../quests/quest-receipt.ts'
import type { Placement } from './buckets.ts'
import { type Agreements, agreementsOf } from './classification-context.ts'
import { classifyLedgerLine, transferGroupKey } from './classify-line.ts'
import { type NetWorth, partyNetWorth, partyScope } from './party-worth.ts'

/** A line of the party's money. */
export type MoneyLine = Pick<LedgerLine, 'id' | 'at' | 'summary' | 'copper'>

export interface SingleLine extends MoneyLine {
  /** None for a payment: the agreements tell what it was for. */
  placement: Placement | undefined
  receiptId: string | undefined
}

/** One movement between purses. */
export interface Transfer {
  /** The party's sides of it. */
  lines: MoneyLine[]
  /** Somebody outside the party has a side as well. */
  isMixed: boolean
  isLoan: boolean
  isRepayment: boolean
}

interface Reversal extends MoneyLine {
  reversalOf: string
}

/** The party's lines of a ledger, sorted as far as they tell it by themselves. */
export interface SortedLines {
  singles: SingleLine[]
  transfers: Transfer[]
  reversals: Reversal[]
}

/** All that the figures need of a campaign: a year of evenings leaves sixty of 5 MB behind, and this of each. */
export interface MoneyBooks {
  lines: SortedLines
  agreements: Agreements
  worth: NetWorth
}

/** What ended sessions left for the figures. */
export const sessionBooks = learnedOfSessions(({ table }) => moneyBooks(table))

function moneyBooks(table: CampaignTable): MoneyBooks {
  return {
    lines: sortLines(table.ledger, partyScope(table)),
    agreements: agreementsOf(table.journal.finance),
    worth: partyNetWorth(table),
  }
}

export function sortLines(ledger: readonly LedgerLine[], scope: ReadonlySet<string>): SortedLines {
  const [singles, reversals] = [[] as SingleLine[], [] as Reversal[]]
  const groups = new Map<string, LedgerLine[]>()
  for (const line of ledger) {
    const { copper, transactionType, reversalOf } = line
    const isOwn = copper !== 0 && scope.has(line.purseId) && !line.summary.startsWith(leftWith)
    if (transactionType === 'void' && reversalOf !== undefined) {
      if (isOwn) reversals.push({ ...moneyLine(line), reversalOf })
      continue
    }
    const key = transferGroupKey(line)
    if (key !== undefined) {
      const group = groups.get(key)
      if (group) group.push(line)
      else groups.set(key, [line])
    } else if (isOwn) singles.push(singleLine(line))
  }
  return { singles, transfers: [...groups.values()].flatMap((lines) => transferOf(lines, scope) ?? []), reversals }
}

const moneyLine = ({ id, at, summary, copper }: LedgerLine): MoneyLine => ({ id, at, summary, copper })

/** There are tens of thousands: all have the same fields, which is fastest. */
function singleLine(line: LedgerLine): SingleLine {
  const { id, at, summary, copper } = line
  return { id, at, summary, copper, placement: classifyLedgerLine(line), receiptId: awardReceiptId(line) }
}

function transferOf(group: readonly LedgerLine[], scope: ReadonlySet<string>): Transfer | undefined {
  const lines = group.filter(({ purseId, copper }) => copper !== 0 && scope.has(purseId)).map(moneyLine)
  const tells = (words: RegExp) => group.some(({ summary }) => words.test(summary))
  return lines.length === 0
    ? undefined
    : {
        lines,
        isMixed: group.some(({ purseId }) => !scope.has(purseId)),
        isLoan: tells(/loan (?:received|advanced)/),
        isRepayment: tells(/repayment/),
      }
}
