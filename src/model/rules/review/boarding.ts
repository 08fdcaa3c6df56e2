/*
 * Puts pending requests to board or leave a ship before the DM, each with the character, the
 * action and the ship.
 */
import { holdingName, propertyLink, purseName, recordRule } from './review-rule.ts'

export const boardingReview = recordRule({
  kind: 'boarding',
  type: 'ships',
  records: ({ journal }) => journal.fleet?.boarding,
  waits: ['pending'],
  words: ({ purseId, propertyId, action }, table) => ({
    who: purseName(table, purseId, 'A character'),
    what: `${action === 'board' ? 'Board' : 'Disembark'} ${holdingName(table, propertyId, 'a ship')}`,
    propertyId,
  }),
  link: propertyLink,
})
