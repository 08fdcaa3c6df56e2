import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { formatCount } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import { maxXpAward } from '../../records/encounters/encounter-xp-request.ts'
import { id } from '../../records/fields.ts'
import { planXpAward } from '../../rules/characters/plan-xp-award.ts'
import { defineCommand } from '../define-command.ts'
import { writeXpAward } from './write-xp-award.ts'

export const xpAward = defineCommand({
  kind: 'xp-award',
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
  alike: ({ journal }, { id: commandId, purseIds, unit, amount }) =>
    journal.events.findLast(
      ({ id: eventId, earnedBy, summary }) =>
        earnedBy?.length === purseIds.length &&
        earnedBy.every((purseId) => purseIds.includes(purseId)) &&
        summary.includes(unit === 'xp' ? `: ${formatCount(amount)} XP ` : 'ilestone') &&
        !eventId.startsWith(commandId),
    ),
  run(context, { reason, ...award }) {
    must(context.actor.role === 'dm', 'Only the DM can award XP or milestones.')
    const plan = planXpAward(context.before, award)
    writeXpAward(context, plan, { reason })
  },
})
