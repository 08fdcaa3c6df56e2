import { movement, placeName, purseName, recordRule } from './review-rule.ts'

export const journeyReview = recordRule({
  kind: 'journey',
  type: 'journeys',
  records: ({ journal }) => journal.world?.journeys,
  waits: ['proposed', 'planned'],
  words: ({ requestedBy, destinationLocationId, costs: { fare }, createdAt }, table) => ({
    who: requestedBy === 'dm' ? 'DM draft' : purseName(table, requestedBy, 'A player'),
    what: `Journey to ${placeName(table, destinationLocationId)}`,
    ...(fare && movement(table, fare.payerId, fare.copper, 'out')),
    at: createdAt,
    ...(requestedBy === 'dm' && { isOwn: true }),
  }),
  link: ({ id }) => `/maps?plan=${encodeURIComponent(`journey:${id}`)}`,
})
