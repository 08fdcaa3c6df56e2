import { findById } from '../../base/index-of-id.ts'
import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { StandingOrder } from '../../records/estates/manager-order.ts'
import { holdingName, propertyLink, recordRule, type ReviewRule } from './review-rule.ts'

/** Goods that nobody could take in. They wait until the DM has it tried again, or takes them back. */
export const deliveryReview = recordRule({
  kind: 'delivery',
  type: 'property',
  records: ({ journal }) => journal.propertyOperations?.shipments,
  waits: ['blocked'],
  ended: { 'in-transit': 'resolved', delivered: 'resolved', cancelled: 'resolved' },
  asksDm: ({ propertyId }, table) => isOwned(table, propertyId),
  words: ({ propertyId, holdingId }, table) => {
    const goods = findById(table.holdings, holdingId)
    return {
      who: holdingName(table, propertyId, 'A property'),
      what: `Delivery held up: ${goods ? `${goods.quantity} × ${goods.name}` : 'lost goods'}`,
      propertyId,
    }
  },
  link: propertyLink,
})

const heldOrders = remembered((orders: readonly StandingOrder[]) => orders.filter(({ held }) => held))

/** What a manager was to do again and again, and couldn't. */
export const orderReview: ReviewRule = {
  kind: 'order',
  type: 'property',
  waiting: (table) => {
    const { standingOrders = [], staff = [] } = table.journal.propertyOperations ?? {}
    return heldOrders(standingOrders)
      .filter(({ propertyId }) => isOwned(table, propertyId))
      .map(({ id, propertyId, managerId }) => ({
        key: `order:${id}`,
        kind: 'order',
        type: 'property',
        id,
        who: holdingName(table, propertyId, 'A property'),
        what: `Standing order to ${findById(staff, managerId)?.name ?? 'its manager'} paused`,
        count: 1,
        propertyId,
      }))
  },
  outcome: () => 'resolved',
  link: propertyLink,
}

/** What was left open at a property that is gone waits for nobody. */
function isOwned({ holdings }: CampaignTable, propertyId: string): boolean {
  return (findById(holdings, propertyId)?.quantity ?? 0) > 0
}
