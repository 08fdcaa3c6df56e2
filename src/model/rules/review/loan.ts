/*
 * Lists pending loan requests, which sit on the table itself and not in its journal.
 */
import { askerName, movement, recordRule } from './review-rule.ts'

export const loanReview = recordRule({
  kind: 'loan',
  type: 'loans',
  records: ({ loans }) => loans,
  waits: ['pending'],
  // An empty `purseName` becomes undefined, so the default 'A character' applies.
  words: (request, table) => ({
    who: askerName(table, request, request.purseName || undefined),
    what: request.note,
    ...movement(table, request.purseId, request.copper, 'in'),
    at: request.at,
  }),
  link: () => '/features/bank',
})
