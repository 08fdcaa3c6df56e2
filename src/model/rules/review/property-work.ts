/*
 * Lists drafted property jobs for the DM. Where the purse isn't found, the property's name stands
 * for it, and failing that 'A property'.
 */
import { holdingName, propertyLink, purseName, recordRule } from './review-rule.ts'

export const propertyWorkReview = recordRule({
  kind: 'job',
  type: 'property',
  records: ({ journal }) => journal.propertyOperations?.jobs,
  waits: ['draft'],
  words: ({ purseId, propertyId, name }, table) => ({
    who: purseName(table, purseId, holdingName(table, propertyId, 'A property')),
    what: `Property work: ${name} at ${holdingName(table, propertyId, 'a property')}`,
    propertyId,
  }),
  link: propertyLink,
})
