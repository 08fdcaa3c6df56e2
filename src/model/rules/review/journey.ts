/*
 * Two rules read the same journeys at different statuses, one before departure and one on arrival,
 * so a single journey never stands in both lists at once. Both leave the filtering and the outcome
 * to `recordRule`.
 */
import { groupBadge } from '../party/group-badge.ts'
import { isPartySplit } from '../party/party-groups.ts'
import { movement, placeName, purseName, recordRule } from './review-rule.ts'

export const journeyReview = recordRule({
  kind: 'journey',
  type: 'journeys',
  records: ({ journal }) => journal.world?.journeys,
  waits: ['proposed', 'planned'],
  // Where there is no fare the spread adds nothing, and the row has no amount, purse or balance.
  words: ({ requestedBy, destinationLocationId, costs: { fare }, createdAt }, table) => ({
    who: requestedBy === 'dm' ? 'DM draft' : purseName(table, requestedBy, 'A player'),
    what: `Journey to ${placeName(table, destinationLocationId)}`,
    ...(fare && movement(table, fare.payerId, fare.copper, 'out')),
    at: createdAt,
    ...(requestedBy === 'dm' && { isOwn: true }),
  }),
  // The colon is encoded with the id: journey 7 gives `/maps?plan=journey%3A7`.
  link: ({ id }) => `/maps?plan=${encodeURIComponent(`journey:${id}`)}`,
})

/** The travellers stand at the end of their way: nobody there sells them anything until the DM lets them in. */
export const arrivalReview = recordRule({
  kind: 'arrival',
  type: 'journeys',
  records: ({ journal }) => journal.world?.journeys,
  waits: ['arrived'],
  ended: { completed: 'resolved', stopped: 'resolved' },
  words: ({ groupId, destinationLocationId }, table) => ({
    who: isPartySplit(table) ? groupBadge(table, groupId).name : 'The party',
    what: `Has reached ${destinationLocationId ? placeName(table, destinationLocationId) : 'the end of its route'}`,
    isOwn: true,
  }),
  link: () => '/maps',
})
