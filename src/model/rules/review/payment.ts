/*
 * Lists pending payment requests from the journal, with what the paying purse would hold
 * afterwards, below zero if it is short.
 */
import { askerName, movement, recordRule } from './review-rule.ts'

export const paymentReview = recordRule({
  kind: 'payment',
  type: 'payments',
  records: ({ journal }) => journal.requests,
  waits: ['pending'],
  words: (request, table) => ({
    who: askerName(table, request),
    what: request.note,
    ...movement(table, request.purseId, request.copper, 'out'),
    at: request.at,
  }),
  link: () => '/features/reports',
})
