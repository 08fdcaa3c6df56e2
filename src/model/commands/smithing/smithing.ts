import { derivedId } from '../../base/derived-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { type BlacksmithState, emptyBlacksmith, readBlacksmith } from '../../records/smithing/blacksmith-state.ts'
import { type SmithOrder, smithOrderSchema } from '../../records/smithing/smith-order.ts'
import type { CommandContext } from '../command-context.ts'
import { termsOfOrder } from '../ordered-work.ts'

/** What a player's own device tells the DM's doesn't name commissions: paid there, nobody would ever forge them. */
export const playerLinkRefusal =
  "Commissions are placed and collected on the DM's device or in a shared room. Ask the DM to do it."

/** The forges and their commissions under change; not while prepared days build on them. */
export function draftBlacksmith(context: CommandContext): BlacksmithState {
  const { draft } = context
  context.assertNoDaysPrepared('Approve or cancel pending downtime before changing smith services or orders.')
  return (draft.journal.blacksmith ??= emptyBlacksmith())
}

export const onlyDm = 'Only the DM can configure a blacksmith or control its orders.'

/** Players order and fetch for their own characters only. */
export function assertCustomer(context: CommandContext, payerId = ''): void {
  must(context.owns(payerId), 'You can only commission or collect for your assigned account.')
}

const orderChanged = 'The commission changed. Refresh before acting.'

/** A commission under change, by the DM or its customer. */
export function draftOrder(context: CommandContext, orderId: string): SmithOrder {
  const order = draftBlacksmith(context).orders.find(({ id }) => id === orderId)
  assertCustomer(context, order?.purseId)
  return order ?? refuse(orderChanged)
}

export const orderTerms = termsOfOrder(
  smithOrderSchema,
  ({ blacksmith }) => readBlacksmith(blacksmith).orders,
  orderChanged,
)

export function writeSmithEvent(
  context: CommandContext,
  action: 'profile' | 'order' | 'claim' | 'control',
  audience: Pick<ActivityEvent, 'dmOnly' | 'purseId'>,
): void {
  const id = derivedId(context.run.command.id, '-smith-event')
  context.writeEvent({ id, summary: `Blacksmith service: ${action}.`, ...audience })
}
