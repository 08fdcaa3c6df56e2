import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { id, periodDays } from '../../records/fields.ts'
import type { DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import { agreementName } from '../../records/finance/finance-fields.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import { dayTerms } from '../../rules/finance/day-terms.ts'
import { decidedQuote } from '../../rules/finance/decided-quote.ts'
import { planDowntime } from '../../rules/finance/plan-downtime.ts'
import { hasTradeSeasons, isSeasonDue } from '../../rules/trade/season/season-due.ts'
import { prepareSeasonDraws } from '../../rules/trade/season/season-draws.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { draftWorld } from '../groups/draft-group.ts'
import { seasonGoesAlone } from '../trade/season/seasons.ts'
import { approveDowntime, lastDays } from './approve-downtime.ts'
import { endSession as endOpenSession, openSession } from './end-session.ts'

export const downtimePreference = defineCommand({
  kind: 'downtime-preference',
  batchable: true,
  schema: z.object({ days: z.int().min(0).max(3650) }),
  describe: () => 'Change the reminder for downtime',
  run(context, { days }) {
    const { downtimePrompt } = context.before.journal
    context.draft.journal.downtimePrompt = { ...downtimePrompt, enabled: days > 0, days }
  },
})

function cancel(receipt: DowntimeReceipt): void {
  receipt.status = 'cancelled'
  receipt.quote = decidedQuote(receipt.quote)
}

/** So many of the latest days tell what each agreement moved: of years of them, that alone would fill a shared campaign. */
const mostDetailed = 100

/**
 * Works out what some days would do, for the DM to review, and who travels meanwhile. A newer plan takes the place of the
 * last one.
 */
export const downtimePlan = defineCommand({
  kind: 'downtime-plan',
  batchable: true,
  schema: z.strictObject({
    name: agreementName,
    days: periodDays,
    /** Whether a new trade season comes with them. */
    advanceSeason: z.boolean().optional(),
    journeyId: id.optional(),
    /** Other groups' journeys on the same days. */
    journeyIds: z.array(id).max(5).optional(),
    /** Tells the quote that the DM agreed to before it was made. */
    expectedQuoteHash: z.string().max(100).optional(),
  }),
  // Left over where the same days have passed, prepared ones would hold up all else.
  alike: lastDays,
  goesAlone: (command) => ('advanceSeason' in command && command.advanceSeason ? seasonGoesAlone : undefined),
  describe: () => 'Prepare downtime',
  run(context, { id: downtimeId, name, days, advanceSeason, journeyId, journeyIds = [] }) {
    must(journeyId !== undefined || journeyIds.length === 0, 'Choose the journey to review first.')
    const prepared = advanceSeason ? withSeasonDraws(context) : context.before
    const allJourneys = [...(journeyId ? [journeyId] : []), ...journeyIds]
    const { journeys, quote } = planDowntime(prepared, days, allJourneys, advanceSeason ? downtimeId : undefined)
    context.draft.journal.finance ??= emptyFinance()
    const { finance } = context.draft.journal
    if (journeys) draftWorld(context).journeys = journeys
    const { downtimePrompt } = context.before.journal
    const isAsked = advanceSeason !== undefined && hasTradeSeasons(context.before)
    const chosen = isAsked
      ? advanceSeason !== isSeasonDue(context.before, days) && { advanceSeason }
      : downtimePrompt?.advanceSeason !== undefined && { advanceSeason: downtimePrompt.advanceSeason }
    // Whoever wanted no reminder goes on without one. Days on the road aren't a rest that the next evening could begin with.
    const rest = allJourneys.length > 0 ? (downtimePrompt?.days ?? 0) : days
    context.draft.journal.downtimePrompt = { enabled: downtimePrompt?.enabled ?? true, days: rest, ...chosen }
    for (const receipt of finance.downtime) if (receipt.status === 'pending') cancel(receipt)
    const old = finance.downtime.at(-mostDetailed)
    if (old) old.quote.lines = []
    finance.downtime.push({
      id: downtimeId,
      name,
      days,
      fromDay: finance.day,
      at: context.now,
      status: 'pending',
      quote,
    })
    context.writeEvent({ summary: `Prepared ${countOf(days, 'in-game downtime day')} for DM review` })
    return quote
  },
  terms: (_, { expectedQuoteHash }, quote) =>
    expectedQuoteHash === undefined
      ? undefined
      : {
          "Something changed since this request was drawn up (balances, the route's map or a pending preview). Open the full review.":
            [dayTerms(quote), expectedQuoteHash, { or: () => [quote] }],
        },
})

/** The campaign with the rolls of its next season, which are kept whatever becomes of these days. */
function withSeasonDraws({ before, draft, options }: CommandContext): CampaignTable {
  must(!before.journal.nextSeason?.pending, 'Cancel the manual seasonal preview before preparing seasonal downtime.')
  const prepared = prepareSeasonDraws(before, options)
  const { nextSeason } = prepared.journal
  if (nextSeason !== before.journal.nextSeason) draft.journal.nextSeason = nextSeason
  return prepared
}

export const downtimeCancel = defineCommand({
  kind: 'downtime-cancel',
  batchable: true,
  schema: z.object({ downtimeId: id }),
  describe: () => 'Cancel prepared downtime',
  run(context, { downtimeId }) {
    const receipt = context.draft.journal.finance?.downtime.find((candidate) => candidate.id === downtimeId)
    if (receipt?.status !== 'pending') refuse('This downtime is already decided.')
    cancel(receipt)
    context.writeEvent({ summary: 'Cancelled pending downtime; no funds moved' })
  },
})

export const downtimeApply = defineCommand({
  kind: 'downtime-apply',
  comesLast: true,
  batchable: true,
  schema: z.object({ downtimeId: id, endSession: z.boolean() }),
  alike: lastDays,
  describe: () => 'Approve downtime',
  run(context, { id: commandId, downtimeId, endSession }) {
    const session = openSession(context)
    must(!endSession || session, 'There is no recorded session to end.')
    const terms = approveDowntime(context, downtimeId, session?.id ?? commandId)
    context.writeEvent({ kind: 'session', summary: 'Applied approved downtime and seasonal settlement once' })
    if (endSession) endOpenSession(context)
    return terms
  },
  terms: (_, __, reviewed) => reviewed,
})
