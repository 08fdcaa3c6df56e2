/*
 * Keeps a patch from reversing or altering the ledger lines of a market trade. For each line
 * written it asks which line it voids and whether that one belongs to a trade, looking in the
 * current ledger first and then in archived reports.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { fieldsOf, textOf } from '../../records/lists/stored-list.ts'
import { extractOf } from '../../rules/journal/deferred-report.ts'
import { voidedLineId } from '../../rules/ledger/voided-line.ts'
import type { PatchChange } from '../../rules/patch/diff-to-patch.ts'
import type { CommandContext } from '../command-context.ts'
import { archivedLinesWithId } from '../money/recorded-lines.ts'
import { findLineTradeReceipt } from '../trade/reverse-trade.ts'

type Guarded = Pick<CommandContext, 'before' | 'actor' | 'options'>

/** Money, goods and seasons of a market trade belong together: no hand may change its lines alone. */
export function guardTradeLedgerPatch({ before, actor, options }: Guarded, changes: readonly PatchChange[]): void {
  const written = changes.filter((change) => change.store === 'ledger')
  if (written.length === 0) return
  const lines = new Map(before.ledger.map((line) => [line.id, line]))
  const reports = before.journal.tradeEconomy ? (before.journal.reports ?? []) : []
  // From a local source every report counts; otherwise one with seats counts only if the actor is
  // among them.
  const isReadable = ({ seatIds }: CampaignReport) =>
    options.source === 'local' || !seatIds || seatIds.includes(actor.id)
  const receipts = before.journal.tradeEconomy?.receipts ?? []
  const isLeg = (line: LedgerLine) => line.trade !== undefined || findLineTradeReceipt(receipts, line) !== undefined
  const isOfTrade = (id: string) => {
    const line = lines.get(id)
    // A line that is still in the ledger settles the question by itself. Only for an id that is
    // gone are the reports searched: by the trade line ids of their extract if it has them, else
    // through the archived lines.
    if (line) return isLeg(line)
    return reports.some((report) => {
      const legs = extractOf(report)?.tradeLineIds
      return isReadable(report) && (legs ? legs.includes(id) : archivedLinesWithId(report, id).some(isLeg))
    })
  }

  for (const { id, after } of written) {
    const line = fieldsOf(after)
    const reversed = line && voidedLineId({ ...line, summary: textOf(line.summary) })
    must(
      reversed === undefined || !isOfTrade(reversed),
      'Use the reviewed ledger or market trade reversal action for this linked transaction. Its money, goods and seasonal activity must be corrected together.',
    )
    const recorded = lines.get(id)
    // Sending a recorded trade line unchanged is fine; any difference is refused.
    must(
      !recorded?.trade || sameCanonical(recorded, after),
      'Recorded trade ledger movements are immutable. Use the reviewed reversal action.',
    )
  }
}
