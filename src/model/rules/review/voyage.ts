/*
 * Shows proposed voyages for review, with ship, route and budget.
 */
import { holdingName, placeName, propertyLink, recordRule } from './review-rule.ts'

export const voyageReview = recordRule({
  kind: 'voyage',
  type: 'ships',
  records: ({ journal }) => journal.fleet?.voyages,
  waits: ['proposed'],
  // The budget is given without a direction, and these words set no time.
  words: ({ propertyId, originId, destinationId, budgetCopper }, table) => ({
    who: holdingName(table, propertyId, 'A ship'),
    what: `Voyage ${placeName(table, originId)} → ${placeName(table, destinationId)}`,
    copper: budgetCopper,
    propertyId,
  }),
  link: propertyLink,
})
