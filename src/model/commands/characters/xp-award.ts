import { findById } from '../../base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { characterSheetSchema } from '../../records/characters/character-sheet.ts'
import { id } from '../../records/fields.ts'
import { awardSheet, sheetWithoutPossessions } from '../../rules/characters/character-sheet-view.ts'
import { maxXpAward, planXpAward, xpAwardSummary } from '../../rules/characters/plan-xp-award.ts'
import { defineCommand } from '../define-command.ts'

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
  run(context, { reason, ...award }) {
    must(context.actor.role === 'dm', 'Only the DM can award XP or milestones.')
    const plan = planXpAward(context.before, award)
    for (const { purseId, after } of plan.shares) {
      const stored = findById(context.before.purses, purseId)
      const purse = context.find('purses', purseId)
      if (!stored || !purse) refuse('Account no longer exists.')
      const sheet = sheetWithoutPossessions(awardSheet(context.before, stored))
      const earned = award.unit === 'xp' ? { xp: after } : { milestoneLevel: after }
      purse.sheet = parseOrRefuse(characterSheetSchema, { ...sheet, ...earned })
      purse.sheetRevision = (purse.sheetRevision ?? 0) + 1
    }
    context.writeEvent({ summary: xpAwardSummary(plan, reason), ...(plan.npc && { dmOnly: true }) })
  },
})
