import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { refuseReversal } from '../../rules/ledger/recorded-purchase.ts'
import { isVoidLine } from '../../rules/ledger/voided-line.ts'
import { tradeReversalGroup } from '../../rules/trade/trade-reversal.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { findLineTradeReceipt, reverseTrade } from '../trade/reverse-trade.ts'
import { RecordedLines, type SoughtLines } from './recorded-lines.ts'
import { reverseLine } from './reverse-line.ts'

const schema = z.strictObject({
  target: z.strictObject({ kind: z.enum(['ledger', 'trade']), id: z.string().min(1).max(300) }),
  /** The line or receipt as the DM reviewed it. */
  before: z.string(),
  reason: z.string().trim().min(1).max(2000),
})

/**
 * Corrects a recorded movement, or a market trade whole. The line stays: one with the opposite amount joins it, and what
 * a purchase brought goes back to where it came from.
 */
export const ledgerVoid = defineCommand({
  kind: 'ledger-void',
  onlyDm: 'Only the DM can reverse a ledger line or trade.',
  schema,
  findsLines: (command, table) => soughtLines(command as z.output<typeof schema>, table),
  describe: () => 'Take back a line of the ledger',
  terms: 'This receipt changed. Review its current details before reversing it.',
  run(context, { id: commandId, target, reason }) {
    const recorded = new RecordedLines(context)
    const receipts = context.before.journal.tradeEconomy?.receipts ?? []
    const line = target.kind === 'ledger' ? recorded.find(target.id) : undefined
    const reviewed = line ?? (target.kind === 'trade' ? findById(receipts, target.id) : undefined)
    // A room's device lacks older lines.
    if (!reviewed && context.options.preview) return nothingChanged
    if (!reviewed) refuseReversal('That receipt is not available in this campaign or its readable archives.')
    must(!reviewed.reversalOf && !(line && isVoidLine(line)), 'That receipt is already a void.')

    const receipt = line ? findLineTradeReceipt(receipts, line) : findById(receipts, target.id)
    if (line?.trade && !receipt) refuseReversal('The linked market receipt is missing.')
    if (receipt) {
      if (reverseTrade(context, receipt, recorded, reason) === nothingChanged) return nothingChanged
    } else if (line) {
      if (recorded.isVoided(line)) return nothingChanged
      reverseLine(context, line)
    }
    context.writeEvent({ id: derivedId(commandId, '-event'), dmOnly: true, summary: `Ledger correction: ${reason}` })
    return reviewed
  },
})

/** The line, and what else belongs to its trade. */
function soughtLines({ target }: z.output<typeof schema>, { ledger, journal }: CampaignTable): SoughtLines {
  const receipts = journal.tradeEconomy?.receipts ?? []
  const line = target.kind === 'ledger' ? findById(ledger, target.id) : undefined
  const receipt =
    target.kind === 'trade' ? findById(receipts, target.id) : findLineTradeReceipt(receipts, line ?? target)
  const group = receipt ? tradeReversalGroup(receipts, receipt) : []
  // What stands in the ledger is of no ended session. All else may be of any, whatever the clock said that dated it.
  const isHere =
    group.length > 0 ? group.every((member) => ledger.some((other) => findLineTradeReceipt([member], other))) : line
  const since = isHere ? Math.min(...[line, ...group].flatMap((record) => record?.at ?? [])) : 0
  return { ids: [target.id, ...group.map(({ id }) => id)], since }
}
