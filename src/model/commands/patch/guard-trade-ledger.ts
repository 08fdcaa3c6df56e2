import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { parseArchivedSnapshot } from '../../checks/archive/parse-archived-snapshot.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import { fieldsOf, textOf } from '../../records/lists/stored-list.ts'
import { extractOf } from '../../rules/journal/deferred-report.ts'
import { voidedLineId } from '../../rules/ledger/voided-line.ts'
import type { PatchChange } from '../../rules/patch/diff-to-patch.ts'
import type { CommandContext } from '../command-context.ts'

type Guarded = Pick<CommandContext, 'before' | 'actor' | 'options'>

/** Money, goods and seasons of a market trade belong together: no hand may change its lines alone. */
export function guardTradeLedgerPatch({ before, actor, options }: Guarded, changes: readonly PatchChange[]): void {
  const written = changes.filter((change) => change.store === 'ledger')
  if (written.length === 0) return
  const lines = new Map(before.ledger.map((line) => [line.id, line]))
  const reports = before.journal.tradeEconomy ? (before.journal.reports ?? []) : []
  const isReadable = ({ seatIds }: CampaignReport) =>
    options.source === 'local' || !seatIds || seatIds.includes(actor.id)
  const isOfTrade = (id: string) => {
    const line = lines.get(id)
    return line
      ? line.trade !== undefined
      : reports.some((report) => isReadable(report) && archivedLegs(report).has(id))
  }

  for (const { id, after } of written) {
    const line = fieldsOf(after)
    const reversed = line && voidedLineId({ ...line, summary: textOf(line.summary) })
    must(
      reversed === undefined || !isOfTrade(reversed),
      'Use the reviewed ledger or market trade reversal action for this linked transaction. Its money, goods and seasonal activity must be corrected together.',
    )
    const recorded = lines.get(id)
    must(
      !recorded?.trade || sameCanonical(recorded, after),
      'Recorded trade ledger movements are immutable. Use the reviewed reversal action.',
    )
  }
}

/** The lines of an ended session that belong to trades. A report that can't be read tells of none. */
const archivedLegs = remembered((report: CampaignReport): ReadonlySet<string> => {
  const extract = extractOf(report)
  if (extract) return new Set(extract.tradeLineIds)
  try {
    return new Set(parseArchivedSnapshot(report.snapshot).ledger.flatMap((line) => (line.trade ? [line.id] : [])))
  } catch {
    return new Set()
  }
})
