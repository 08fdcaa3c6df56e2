import { movement, purseName, recordRule } from './review-rule.ts'

export const paymentReview = recordRule({
  kind: 'payment',
  type: 'payments',
  records: ({ journal }) => journal.requests,
  waits: ['pending'],
  words: ({ purseId, note, copper, at }, table) => ({
    who: purseName(table, purseId, 'A character'),
    what: note,
    ...movement(table, purseId, copper, 'out'),
    at,
  }),
  link: () => '/features/reports',
})
