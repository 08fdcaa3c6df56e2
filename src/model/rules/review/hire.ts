/*
 * Turns proposed staff records of a property into rows for the DM, and reads a dismissed one as
 * cancelled rather than approved.
 */
import { holdingName, propertyLink, recordRule } from './review-rule.ts'

export const hireReview = recordRule({
  kind: 'hire',
  type: 'hires',
  records: ({ journal }) => journal.propertyOperations?.staff,
  waits: ['proposed'],
  ended: { dismissed: 'cancelled' },
  words: ({ propertyId, name, role, wageCopper }, table) => ({
    who: holdingName(table, propertyId, 'A property'),
    what: `Hire ${name} as ${role}`,
    copper: wageCopper,
    propertyId,
  }),
  link: propertyLink,
})
