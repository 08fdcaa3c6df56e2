/*
 * Turns a pending downtime receipt into days that have passed. `approveDowntime` works the quote
 * out again from the table before the command, applies that fresh quote to the draft, moves the
 * day on and marks the receipt as applied. It returns the terms of the fresh quote beside those of
 * the reviewed one, keyed by the message about changed finances.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { dayTerms } from '../../rules/finance/day-terms.ts'
import { decidedQuote } from '../../rules/finance/decided-quote.ts'
import { broughtByDays, earlierDays } from '../../rules/finance/passed-days.ts'
import { quotedJourneys } from '../../rules/finance/pending-downtime.ts'
import { termsWithSameCoins, workOutAgain } from '../../rules/finance/prepared-days.ts'
import { assertJourneyPayable } from '../../rules/travel/quote-journey.ts'
import type { CommandContext } from '../command-context.ts'
import type { Done } from '../define-command.ts'
import type { Terms } from '../terms.ts'
import { finishDueDowntimes } from './finish-due-downtimes.ts'
import { applyDowntimeQuote } from './settlement/apply-downtime-quote.ts'

const changedSince = 'Campaign finances changed after this preview. Recalculate downtime before approving.'

/**
 * The days that passed last, for `alike`. Devices keep them for good: a laptop that had no line for hours lets no days pass
 * that its DM has let pass on the phone meanwhile.
 */
export function lastDays({ journal }: Pick<CampaignTable, 'journal'>): Done | undefined {
  const last = journal.finance?.downtime.findLast(({ status }) => status === 'applied')
  return last && { id: last.id, at: Infinity }
}

/** Applies prepared days once, as the DM reviewed them: gives back the terms for that. */
export function approveDowntime(context: CommandContext, downtimeId: string, sessionId: string): Terms {
  const { before, draft, now } = context
  const stored = findById(parseFinance(before.journal.finance).downtime, downtimeId)
  if (stored?.status !== 'pending') refuse('Downtime is missing or has already been decided.')
  const { quote, estates } = workOutAgain(before, stored)
  for (const journey of quotedJourneys(quote)) assertJourneyPayable(before, journey)

  const finance = draft.journal.finance ?? refuse(changedSince)
  // Marks where this approval's own lines and events begin. It has to come before the quote is
  // applied, as the slices below take whatever was appended since.
  const [lines, events] = [draft.ledger.length, draft.journal.events.length]
  applyDowntimeQuote(context, { quote, estates, receipt: stored, finance })
  finance.day += stored.days
  // Runs once the day has moved on, and before `broughtByDays`, so that what it writes counts
  // among what these days brought.
  finishDueDowntimes(context, finance)
  const brought = broughtByDays(stored.name, draft.ledger.slice(lines), draft.journal.events.slice(events))
  // `stored` was parsed from the table before the command, so the receipt to change is looked up
  // anew in the draft.
  const receipt = finance.downtime.find((candidate) => candidate.id === downtimeId)
  const applied = { status: 'applied', appliedAt: now, sessionId, quote: decidedQuote(quote), brought } as const
  if (receipt) Object.assign(receipt, applied)
  for (const [id, told] of earlierDays(before.journal)) {
    const earlier = finance.downtime.find((candidate) => candidate.id === id)
    if (earlier && told) earlier.brought = told
    else delete earlier?.brought
  }
  // Being a function, it works out the second set of terms only when called.
  const or = () => [termsWithSameCoins(before, stored)]
  return { [changedSince]: [dayTerms(quote), dayTerms(stored.quote), { or }] }
}
