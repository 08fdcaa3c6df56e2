/*
 * Puts players' pending requests to move their group before the DM, each naming who asks and the
 * destination.
 */
import { placeName, purseName, recordRule } from './review-rule.ts'

export const groupMoveReview = recordRule({
  kind: 'group',
  type: 'groups',
  records: ({ journal }) => journal.world?.groupRequests,
  waits: ['pending'],
  words: ({ purseId, locationId, createdAt }, table) => ({
    who: purseName(table, purseId, 'A player'),
    what: `Move their group to ${placeName(table, locationId)}`,
    at: createdAt,
  }),
  link: () => '/party?section=characters',
})
