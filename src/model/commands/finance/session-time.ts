/*
 * Moves the campaign clock forward by some hours during a running session and settles what those
 * hours bring. It checks the session and the resting characters, quotes the hours from the
 * unchanged state, and hands the quote to the settlement steps, which write into the draft. Only
 * then does it set the new day and minute, finish due downtimes, award rests and store a receipt.
 * The quote, the settlement and the stored receipt share the command's id.
 */
import { timeOfDay } from '../../base/campaign-time-text.ts'
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { signedMoney } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { allDistinct, id } from '../../records/fields.ts'
import { sessionTimeReceiptSchema } from '../../records/party/session-time-receipt.ts'
import { awardSheet, importedSheetOf, sheetWithoutPossessions } from '../../rules/characters/character-sheet-view.ts'
import { applyRest } from '../../rules/characters/rest.ts'
import { hourTerms } from '../../rules/finance/day-terms.ts'
import { economyFingerprints } from '../../rules/finance/economy-fingerprint.ts'
import { broughtByDays } from '../../rules/finance/passed-days.ts'
import { quoteSessionTime } from '../../rules/finance/quote-session-time.ts'
import { isInParty } from '../../rules/party/character-placement.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { financeForEdit } from '../finance-for-edit.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { writeNews } from '../write-news.ts'
import { openSession } from './end-session.ts'
import { finishDueDowntimes } from './finish-due-downtimes.ts'
import { applyDowntimeQuote } from './settlement/apply-downtime-quote.ts'

const { hours, rest, allowDowntime, note } = sessionTimeReceiptSchema.shape

/** Lets some hours of an evening pass in the campaign, as the DM reviewed them. */
export const sessionTime = defineCommand({
  kind: 'session-time',
  comesLast: true,
  schema: z.strictObject({
    /** Tells what the hours would bring, as the DM reviewed it. Older clients send the `economyFingerprint`. */
    before: z.string(),
    hours,
    rest,
    /** Who rests. */
    purseIds: z.array(id).max(500),
    allowDowntime,
    note,
  }),
  describe: (command) => `Advance session time · ${countOf(command.hours, 'hour')}`,
  // Sets the terms as the table gives them now beside the reviewed `before`. The `or` function
  // adds the other forms an answer may have, among them the fingerprints of older clients.
  terms: (table, { hours: count, allowDowntime: isAllowed, before }) => ({
    'The campaign changed. Review a fresh time preview.': [
      hourTerms(table, count, isAllowed),
      before,
      { or: () => [hourTerms(table, count, isAllowed, true), ...economyFingerprints(table)] },
    ],
  }),
  // With `id`, `kind` and `before` taken out, `time` holds just the fields that go into the stored
  // receipt below.
  run(context, { id: commandId, kind: _, before: _reviewed, ...time }) {
    const { before, now } = context
    const session = openSession(context) ?? refuse('Start a recorded play session before advancing time.')
    must(allDistinct(time.purseIds), 'Choose each rest recipient once.')
    // Recipients are checked even when `rest` is 'none', so a stale or foreign id refuses the
    // whole command.
    for (const purseId of time.purseIds) {
      const purse = findById(before.purses, purseId)
      must(purse?.kind === 'character' && isInParty(before, purse), 'Choose existing party characters for the rest.')
    }

    const { fromDay, fromMinute, toDay, toMinute, ...outcome } = quoteSessionTime(before, time.hours, {
      allowDowntime: time.allowDowntime,
      receiptId: commandId,
    })
    const finance = financeForEdit(context)
    const name = time.note || countOf(time.hours, 'session hour')
    // The clock must still show the old day here: this receipt has no `days`, so a trade season
    // settles on `finance.day` as it stands.
    applyDowntimeQuote(context, { ...outcome, receipt: { id: commandId, name }, finance })
    // Reads the ledger lines that the settlement has just added, so it has to follow it. Hours
    // within one day tell nothing.
    if (toDay > fromDay) tellOfNewDay(context, name, toDay)
    Object.assign(finance, { day: toDay, minuteOfDay: toMinute })
    // Gets `finance` with the new day and minute already set; called earlier, it would be given
    // the old time.
    finishDueDowntimes(context, finance)
    if (time.rest !== 'none') for (const purseId of time.purseIds) awardRest(context, purseId, time.rest)

    const receipt = { id: commandId, sessionId: session.id, fromDay, fromMinute, ...time, at: now }
    draftWorld(context).timeHistory.push(receipt)
    const rested = time.rest === 'none' ? '' : `; ${time.rest} rest awarded`
    context.writeEvent({
      id: derivedId(commandId, '-clock'),
      kind: 'session',
      summary: `Advanced ${countOf(time.hours, 'hour')} to day ${toDay}, ${timeOfDay(toMinute)}${rested}.`,
    })
  },
})

/** Wages, rents and instalments fall due while people play, and nothing else tells whose purse they changed. */
function tellOfNewDay(context: CommandContext, name: string, day: number): void {
  // Takes the lines past the old ledger's length, which relies on new lines being added at the
  // end.
  const { ledger } = broughtByDays(name, context.draft.ledger.slice(context.before.ledger.length), [])
  for (const { purseId, shopId, copper, summary } of ledger)
    // A purchase names its shop, which players may not know.
    if (shopId === null && copper !== 0)
      writeNews(context, purseId, {
        money: true,
        text: `Day ${day} has begun`,
        lines: [`${summary}: ${signedMoney(copper)}`],
      })
}

function awardRest(context: CommandContext, purseId: string, kind: 'short' | 'long'): void {
  // The rest is worked out from the sheet as it was before the command, while the result goes to
  // the draft's purse.
  const stored = findById(context.before.purses, purseId)
  const purse = context.find('purses', purseId)
  // Whoever has no sheet gets none from a rest: the sample's people would pass for somebody's own.
  if (!stored || !purse || !(stored.sheet ?? importedSheetOf(context.before, purseId))) return
  purse.sheet = sheetWithoutPossessions(applyRest(awardSheet(context.before, stored), kind))
  // A purse without a revision counts as 0, so its first rest gives 1.
  purse.sheetRevision = (purse.sheetRevision ?? 0) + 1
}
