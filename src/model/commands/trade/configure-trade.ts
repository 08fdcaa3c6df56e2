import { derivedId } from '../../base/derived-id.ts'
import { emptyTradeEconomy, type TradeEconomy } from '../../records/trade/trade-economy.ts'
import type { CommandContext } from '../command-context.ts'

export const onlyDm = 'Only the DM can configure or settle the campaign economy.'

/** The trade economy for the DM to change, with a line in the history that says why. */
export function configureTrade(context: CommandContext, reason: string): TradeEconomy {
  context.writeEvent({
    id: derivedId(context.run.command.id, '-event'),
    summary: describeReason({ reason }),
    dmOnly: true,
  })
  return (context.draft.journal.tradeEconomy ??= emptyTradeEconomy())
}

export const economyChanged = 'The economy changed. Review fresh values before saving.'

export const describeReason = ({ reason }: { reason: string }) => `Campaign economy: ${reason}`
