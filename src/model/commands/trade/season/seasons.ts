import { must, refuse } from '../../../base/refusal.ts'
import { readNextSeason } from '../../../records/trade/next-season.ts'
import { tradeCommandFields } from '../../../records/trade/trade-command-fields.ts'
import type { SeasonQuote } from '../../../records/trade/trade-season.ts'
import { hasPendingDowntime } from '../../../rules/finance/pending-downtime.ts'
import { planTradeSeason } from '../../../rules/trade/season/plan-season.ts'
import { prepareSeasonDraws } from '../../../rules/trade/season/season-draws.ts'
import { tradeEconomyFingerprint } from '../../../rules/trade/trade-fingerprints.ts'
import type { CommandContext } from '../../command-context.ts'
import { defineCommand } from '../../define-command.ts'
import { configureTrade, economyChanged, onlyDm } from '../configure-trade.ts'
import { applyTradeSeason, changedSince } from './apply-season.ts'

/** Rolls belong to the campaign's one authority: they are asked of it, never made on a copy. */
export const seasonGoesAlone = 'Submit or resolve pending actions before preparing authoritative seasonal rolls.'

/** The proposal that the DM decides on, if it is still the one that was seen. */
function pendingSeason({ before }: CommandContext, previewId: string): SeasonQuote {
  const { pending } = readNextSeason(before.journal.nextSeason)
  return pending?.id === previewId ? pending : refuse(economyChanged)
}

/** Works out the next season for the DM to review. A newer proposal takes the place of the last one. */
export const tradeSeasonPlan = defineCommand({
  kind: 'trade-season-plan',
  onlyDm,
  schema: tradeCommandFields['trade-season-plan'],
  goesAlone: seasonGoesAlone,
  describe: () => 'Prepare the next trade season',
  terms: economyChanged,
  run(context, { id, kind, season }) {
    configureTrade(context, kind)
    const { before, draft, options } = context
    must(!hasPendingDowntime(before), 'Cancel pending downtime before preparing a separate manual season.')
    const prepared = prepareSeasonDraws(before, options)
    const { draws } = readNextSeason(prepared.journal.nextSeason)
    draft.journal.nextSeason = { draws, pending: planTradeSeason(prepared, id, season) }
    return tradeEconomyFingerprint(before)
  },
})

/** Its rolls stay: the same season, prepared again, is the same. */
export const tradeSeasonCancel = defineCommand({
  kind: 'trade-season-cancel',
  onlyDm,
  schema: tradeCommandFields['trade-season-cancel'],
  describe: () => 'Cancel the next trade season’s preview',
  run(context, { kind, previewId }) {
    configureTrade(context, kind)
    pendingSeason(context, previewId)
    delete context.draft.journal.nextSeason?.pending
  },
})

export const tradeSeasonApprove = defineCommand({
  kind: 'trade-season-approve',
  onlyDm,
  schema: tradeCommandFields['trade-season-approve'],
  describe: ({ reason }) => `Settle a trade season · ${reason}`,
  run(context, { previewId, reason, exchanges, realm }) {
    configureTrade(context, reason)
    const quote = pendingSeason(context, previewId)
    must(!hasPendingDowntime(context.before), 'Cancel pending downtime before manually settling a season.')
    const day = context.before.journal.finance?.day ?? 0
    applyTradeSeason(context, quote, { day, source: 'manual', reason, exchanges, realm })
    return quote
  },
  terms: (table, _, quote) => ({ [changedSince]: [tradeEconomyFingerprint(table), quote.before] }),
})
