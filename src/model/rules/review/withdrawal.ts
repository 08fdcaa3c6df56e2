/*
 * Turns pending withdrawals into review rows that link to their property.
 */
import { holdingName, propertyLink, purseName, recordRule } from './review-rule.ts'

/** Somebody wants goods back that lie at a property. */
export const withdrawalReview = recordRule({
  kind: 'withdrawal',
  type: 'property',
  records: ({ journal }) => journal.propertyOperations?.withdrawals,
  waits: ['pending'],
  // A quantity of 2 for a holding without a name to show reads “Withdraw 2 × stored item”.
  words: ({ purseId, propertyId, holdingId, quantity }, table) => ({
    who: purseName(table, purseId, 'A character'),
    what: `Withdraw ${quantity} × ${holdingName(table, holdingId, 'stored item')}`,
    propertyId,
  }),
  link: propertyLink,
})
