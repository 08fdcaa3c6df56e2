import { mapName, purseName, recordRule } from './review-rule.ts'

export const tokenMoveReview = recordRule({
  kind: 'move',
  type: 'moves',
  records: ({ journal }) => journal.world?.moveRequests,
  waits: ['pending'],
  words: ({ purseId, mapId, createdAt }, table) => ({
    who: purseName(table, purseId, 'A player'),
    what: `Move a token on ${mapName(table, mapId, 'a map')}`,
    at: createdAt,
  }),
  link: () => '/maps',
})
