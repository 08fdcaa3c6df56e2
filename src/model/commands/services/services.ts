import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { must, refuse } from '../../base/refusal.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { type ServiceOrder, serviceOrderSchema } from '../../records/places/service-order.ts'
import { emptyServices, readServices, type ServicesState } from '../../records/places/services-state.ts'
import { isShown } from '../../view/player-view.ts'
import type { CommandContext } from '../command-context.ts'
import { postFinanceMovement } from '../finance/post-finance-movement.ts'
import { termsOfOrder } from '../ordered-work.ts'

/** A player's own device reports money and goods, not orders: what was paid there, nobody would ever do. */
export const playerLinkRefusal = "Services are ordered on the DM's device or in a shared room. Ask the DM to order it."

/** The services under change; not while prepared days build on them. */
export function draftServices(context: CommandContext): ServicesState {
  const { draft } = context
  context.assertNoDaysPrepared('Approve or cancel pending downtime before changing services or orders.')
  return (draft.journal.services ??= emptyServices())
}

export const onlyDm = 'Only the DM can set up services or decide requests.'

/** Players order, cancel and collect for their own characters only. */
export function assertCustomer(context: CommandContext, payerId = ''): void {
  must(context.owns(payerId), 'You can only order, cancel or collect for your own character.')
}

/** Players deal with those whom they meet: anybody else's services answer as none. */
export function assertProviderShown({ before, actor }: CommandContext, providerId: string): void {
  must(isShown(before, actor, 'providers', providerId), "This service isn't offered where you are.")
}

const orderChanged = 'This order changed. Refresh before acting.'

/** An order under change, by the DM or its customer. */
export function draftOrder(context: CommandContext, orderId: string): ServiceOrder {
  const order = draftServices(context).orders.find(({ id }) => id === orderId)
  assertCustomer(context, order?.purseId)
  return order ?? refuse(orderChanged)
}

export const orderTerms = termsOfOrder(
  serviceOrderSchema,
  ({ services }) => readServices(services).orders,
  orderChanged,
)

/** The campaign's clock, as orders note it. */
export function clockOf({ before }: CommandContext): { day: number; minute: number } {
  const { day, minuteOfDay: minute = 0 } = parseFinance(before.journal.finance)
  return { day, minute }
}

/** Takes the price of a service from its customer, with the shop's line in the ledger; nobody of the campaign gets it. */
export function chargeService(
  context: CommandContext,
  { id, purseId, copper, text, shopId }: { id: string; purseId: string; copper: number; text: string; shopId: string },
  what: string,
): void {
  const purse = findById(context.before.purses, purseId) ?? refuse('The paying character no longer exists.')
  must(coinsToCopper(purse.coins) >= copper, `${purse.name} can't afford ${formatCopper(copper)} for this ${what}.`)
  postFinanceMovement(context, { id, purseId, copper: -copper, text, shopId })
}

export function writeServiceEvent(
  context: CommandContext,
  summary: string,
  audience: Pick<ActivityEvent, 'dmOnly' | 'purseId'>,
): void {
  context.writeEvent({ id: derivedId(context.run.command.id, '-service-event'), summary, ...audience })
}
