/*
 * Awards XP or milestones to characters, and takes such an award back. Awarding plans the shares
 * from the campaign as it was and leaves the writing to `writeXpAward`. Undoing reads the gains
 * from the recorded event, subtracts them from the sheets as they are now, and marks the award so
 * that a second attempt changes nothing.
 */
import { findById } from '../../base/index-of-id.ts'
import { refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { formatCount } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import { maxXpAward } from '../../records/encounters/encounter-xp-request.ts'
import { id } from '../../records/fields.ts'
import { activityEventSchema } from '../../records/journal/activity-event.ts'
import { earnedText } from '../../rules/characters/experience.ts'
import { isTakenBack, planXpAward } from '../../rules/characters/plan-xp-award.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { writeNews } from '../write-news.ts'
import { writeXpAward } from './write-xp-award.ts'

export const xpAward = defineCommand({
  kind: 'xp-award',
  onlyDm: 'Only the DM can award XP or milestones.',
  schema: z.strictObject({
    unit: z.enum(['xp', 'milestone']),
    rule: z.enum(['each', 'split']),
    amount: z.int().min(1).max(maxXpAward),
    purseIds: z.array(id).min(1).max(20),
    remainderTo: id.nullable().optional(),
    reason: z.string().trim().max(120).optional(),
  }),
  describe: ({ unit, amount, purseIds }) => {
    const what = unit === 'xp' ? `${amount} XP` : countOf(amount, 'milestone')
    return `Award ${what} · ${countOf(purseIds.length, 'character')}`
  },
  // Searches from the newest event for one with equally many earners, all of them among these
  // purses. For XP the formatted amount must stand in the summary; for milestones the word is
  // enough, and leaving off its first letter matches it with or without a capital. Events whose id
  // begins with this command's own id don't count.
  alike: ({ journal }, { id: commandId, purseIds, unit, amount }) =>
    journal.events.findLast(
      ({ id: eventId, earnedBy, summary }) =>
        earnedBy?.length === purseIds.length &&
        earnedBy.every((purseId) => purseIds.includes(purseId)) &&
        summary.includes(unit === 'xp' ? `: ${formatCount(amount)} XP ` : 'ilestone') &&
        !eventId.startsWith(commandId),
    ),
  run(context, { reason, ...award }) {
    const plan = planXpAward(context.before, award)
    writeXpAward(context, plan, { reason })
  },
})

/** Takes an award back, once. Levels that somebody has risen to since stay: the sheet says what else came with them. */
export const xpAwardUndo = defineCommand({
  kind: 'xp-award-undo',
  schema: z.strictObject({
    eventId: id,
    /** What the history of an ended session says of it: the campaign's own begins anew with each. */
    ended: activityEventSchema.pick({ summary: true, award: true, dmOnly: true, forParty: true }).optional(),
  }),
  describe: () => 'Take back an award of XP or milestones',
  run(context, { eventId, ended }) {
    const { journal } = context.draft
    const current = journal.events.find((entry) => entry.id === eventId)
    // The journal's own event wins; what was sent along as `ended` serves only when the journal
    // has none with this id.
    const event =
      current ??
      ended ??
      refuse('This award isn’t in the session any more. Take it back in the report of the session that had it.')
    const { award, summary, dmOnly, forParty } = event
    const { takenBackAwards = [] } = journal
    if (!award || isTakenBack(event) || takenBackAwards.includes(eventId)) return nothingChanged
    // An event still in the journal is marked by emptying its gains, while `award` goes on holding
    // the old ones for the loop below. For an ended session there is no event here to change, so
    // the journal remembers its id.
    if (current) current.award = { ...award, gains: [] }
    else journal.takenBackAwards = [...takenBackAwards, eventId]
    // The floor below which no total falls: 0 for XP, 1 for a milestone level.
    const [field, least] = award.unit === 'xp' ? (['xp', 0] as const) : (['milestoneLevel', 1] as const)
    for (const { purseId, gain, isFirst } of award.gains) {
      const was = findById(context.before.purses, purseId)?.sheet
      const purse = context.find('purses', purseId)
      if (!purse?.sheet || was?.[field] === undefined) continue
      // Less than the level of whoever has risen since: back at the old one, they aren't told to rise again.
      const left = Math.max(least, was[field] - gain)
      const text = earnedText(was, { ...was, [field]: left })
      // The numbers on its sheets say how a party rises.
      if (isFirst && left <= (field === 'xp' ? least : was.level)) delete purse.sheet[field]
      else purse.sheet[field] = left
      purse.sheetRevision = (purse.sheetRevision ?? 0) + 1
      if (text) writeNews(context, purseId, { text: `${purse.name} ${text}`, experience: true })
    }
    // The line goes to the same readers as the award did, so voiding one that only the DM could
    // see doesn't tell the party.
    context.writeEvent({ summary: `Voided ${summary}`, ...(dmOnly ? { dmOnly } : { forParty }) })
  },
})
