/*
 * Lists open zone requests for the DM. Once decided, one that was rejected, declined or failed
 * counts as denied, and a status without an entry as approved.
 */
import { mapName, purseName, recordRule } from './review-rule.ts'

/** A character asks to go where the others aren't. */
export const partySplitReview = recordRule({
  kind: 'zone',
  type: 'groups',
  records: ({ journal }) => journal.world?.zoneRequests,
  waits: ['open'],
  ended: { rejected: 'denied', declined: 'denied', failed: 'denied' },
  words: ({ purseId, toMapId, createdAt }, table) => ({
    who: purseName(table, purseId, 'A player'),
    what: `Split off to ${mapName(table, toMapId, 'another map')}`,
    at: createdAt,
  }),
  link: () => '/party?section=characters',
})
