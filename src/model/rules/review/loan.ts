import { movement, purseName, recordRule } from './review-rule.ts'

export const loanReview = recordRule({
  kind: 'loan',
  type: 'loans',
  records: ({ loans }) => loans,
  waits: ['pending'],
  words: ({ purseId, purseName: nameThen, note, copper, at }, table) => ({
    who: purseName(table, purseId, nameThen || 'A character'),
    what: note,
    ...movement(table, purseId, copper, 'in'),
    at,
  }),
  link: () => '/features/bank',
})
