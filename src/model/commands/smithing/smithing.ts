import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { asPlayersHave } from '../../records/who-reads.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { type BlacksmithState, emptyBlacksmith, readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { type SmithOrder, smithOrderSchema } from '../../records/smithing/smith-order.ts'
import { redactForTable } from '../../rules/items/redact-unidentified.ts'
import type { CommandContext } from '../command-context.ts'
import type { Terms } from '../terms.ts'

/** What a player's own device tells the DM's doesn't name commissions: paid there, nobody would ever forge them. */
export const playerLinkRefusal =
  "Commissions are placed and collected on the DM's device or in a shared room. Ask the DM to do it."

/** The forges and their commissions under change; not while prepared days build on them. */
export function draftBlacksmith(context: CommandContext): BlacksmithState {
  const { draft } = context
  context.assertNoDaysPrepared('Approve or cancel pending downtime before changing smith services or orders.')
  draft.journal.blacksmith ??= emptyBlacksmith()
  return draft.journal.blacksmith
}

export function assertSmithingDm({ actor }: CommandContext): void {
  must(actor.role === 'dm', 'Only the DM can configure a blacksmith or control its orders.')
}

/** Players order and fetch for their own characters only. */
export function assertCustomer({ actor }: CommandContext, payerId: string | undefined): void {
  must(
    actor.role === 'dm' || (payerId !== undefined && actor.purseIds.includes(payerId)),
    'You can only commission or collect for your assigned account.',
  )
}

const playersOrder = asPlayersHave(smithOrderSchema)

const orderChanged = 'The commission changed. Refresh before acting.'

/** A commission under change. */
export function draftOrder({ orders }: BlacksmithState, orderId: string): SmithOrder {
  return orders.find(({ id }) => id === orderId) ?? refuse(orderChanged)
}

/** A commission is decided on as it stands. What a player was shown lacks the truth about items that were covered since. */
export function orderTerms(table: CampaignTable, { orderId, before }: { orderId: string; before: SmithOrder }): Terms {
  const asShown = (order: SmithOrder) => redactForTable(table, playersOrder(order))
  const stored = findById(readBlacksmith(table.journal.blacksmith).orders, orderId)
  return { [orderChanged]: [stored && asShown(stored), asShown(before)] }
}

export function writeSmithEvent(
  context: CommandContext,
  action: 'profile' | 'order' | 'claim' | 'control',
  audience: Pick<ActivityEvent, 'dmOnly' | 'purseId'>,
): void {
  const id = derivedId(context.run.command.id, '-smith-event')
  context.writeEvent({ id, summary: `Blacksmith service: ${action}.`, ...audience })
}
