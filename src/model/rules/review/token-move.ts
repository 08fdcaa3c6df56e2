/*
 * Turns pending token moves into review rows: without a target map the move stays on its own map,
 * otherwise the row names both maps.
 */
import { mapName, purseName, recordRule } from './review-rule.ts'

export const tokenMoveReview = recordRule({
  kind: 'move',
  type: 'moves',
  records: ({ journal }) => journal.world?.moveRequests,
  waits: ['pending'],
  words: ({ purseId, mapId, toMapId, createdAt }, table) => ({
    who: purseName(table, purseId, 'A player'),
    what:
      toMapId === undefined
        ? `Move a token on ${mapName(table, mapId, 'a map')}`
        : `Go from ${mapName(table, mapId, 'a map')} to ${mapName(table, toMapId, 'another map')}`,
    at: createdAt,
  }),
  link: () => '/maps',
})
