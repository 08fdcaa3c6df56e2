import { derivedId } from '../../base/derived-id.ts'
import type { FinanceState } from '../../records/finance/finance-state.ts'
import { campaignMinute } from '../../rules/finance/campaign-minute.ts'
import { dueCharacterDowntimes } from '../../rules/party/due-character-downtimes.ts'
import { placementAfterDowntime } from '../../rules/party/placement-after-downtime.ts'
import type { CommandContext } from '../command-context.ts'
import { storePlacement } from '../../rules/party/store-placement.ts'

/** Brings back those whose time away is over, now that the campaign's clock moved on. */
export function finishDueDowntimes(context: CommandContext, finance: FinanceState): void {
  for (const position of dueCharacterDowntimes(context.before, campaignMinute(finance))) {
    const { downtime, purseId } = position
    storePlacement(context, placementAfterDowntime(context.before, position))
    const name = context.find('purses', purseId)?.name
    context.writeEvent({
      id: derivedId(downtime.id, '-finished'),
      purseId,
      dmOnly: true,
      summary: `${name}: completed ${downtime.name}; previous placement restored.`,
    })
    // What it was about may be the DM's secret.
    context.writeEvent({ id: derivedId(downtime.id, '-back'), purseId, summary: `${name} is back from downtime.` })
  }
}
