/*
 * Puts requested service orders into the review queue, with the customer, what was ordered and the
 * price as money going out.
 */
import { remembered } from '../../base/remembered.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { movement, purseName, recordRule } from './review-rule.ts'

/** A coach that is booked waits as a journey, and is decided there. */
const withoutCoaches = remembered((orders: readonly ServiceOrder[]) => orders.filter(({ terms }) => !terms.route))

export const serviceReview = recordRule({
  kind: 'service',
  type: 'services',
  records: ({ journal }) => journal.services && withoutCoaches(journal.services.orders),
  waits: ['requested'],
  words: ({ purseId, terms: { offer, item, npcName, priceCopper }, history }, table) => {
    // The time comes from the first “requested” entry in the history; without one, the row has no
    // time at all, rather than one that is undefined.
    const at = history.find(({ status }) => status === 'requested')?.at
    return {
      who: purseName(table, purseId, 'A character'),
      what: `${offer.name}${item ? ` ${item.name}` : ''} from ${npcName}`,
      ...movement(table, purseId, priceCopper, 'out'),
      ...(at !== undefined && { at }),
    }
  },
  link: () => '/features/reports',
})
