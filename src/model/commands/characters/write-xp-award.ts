/*
 * Carries out an award that was already planned: it puts each new total on its sheet, sends news
 * to those who gained, then records one event for the whole award. Sheets are read from the
 * campaign as it was and written to the draft. The event keeps the gains by purse, which is what
 * taking the award back later subtracts.
 */
import { formatCount } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import { findById } from '../../base/index-of-id.ts'
import { parseOrRefuse, refuse } from '../../base/refusal.ts'
import { characterSheetSchema } from '../../records/characters/character-sheet.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { awardSheet, sheetWithoutPossessions } from '../../rules/characters/character-sheet-view.ts'
import { type XpAwardPlan, xpAwardSummary } from '../../rules/characters/plan-xp-award.ts'
import type { CommandContext } from '../command-context.ts'
import { writeNews } from '../write-news.ts'

/** Writes what was earned into the sheets, and one line for everybody to read. */
export function writeXpAward(
  context: CommandContext,
  plan: XpAwardPlan,
  { reason, ...event }: Partial<ActivityEvent> & { reason?: string | undefined },
): void {
  const field = plan.unit === 'xp' ? 'xp' : 'milestoneLevel'
  for (const { purseId, after } of plan.shares) {
    const stored = findById(context.before.purses, purseId)
    const purse = context.find('purses', purseId)
    if (!stored || !purse) refuse('Account no longer exists.')
    // The sheet is built from the frozen purse and replaces the draft's whole sheet, so a change
    // made to it earlier in the same command would be lost.
    const sheet = sheetWithoutPossessions(awardSheet(context.before, stored))
    purse.sheet = parseOrRefuse(characterSheetSchema, { ...sheet, [field]: after })
    purse.sheetRevision = (purse.sheetRevision ?? 0) + 1
  }
  // The evening often ends with it, and its history with the evening.
  for (const { purseId, name, gain } of plan.shares) {
    const what = plan.unit === 'xp' ? `${formatCount(gain)} XP` : countOf(gain, 'milestone')
    const text = `${name} got ${what}${reason ? `: ${reason}` : ''}`
    // A share of nothing sends no news, though its purse still counts among the earners in the
    // event.
    if (gain > 0) writeNews(context, purseId, { text, besides: what, experience: true })
  }
  context.writeEvent({
    ...event,
    summary: xpAwardSummary(plan, reason),
    earnedBy: plan.shares.map(({ purseId }) => purseId),
    award: {
      unit: plan.unit,
      gains: plan.shares.map(({ purseId, before, after }) => {
        // Looked up in the frozen table, because the draft's sheet already has the new value by
        // now. The mark lets an undo remove the field instead of leaving a number there.
        const isFirst = findById(context.before.purses, purseId)?.sheet?.[field] === undefined
        return { purseId, gain: after - before, ...(isFirst && { isFirst }) }
      }),
    },
    ...(plan.npc ? { dmOnly: true } : { forParty: true }),
  })
}
