import { readWorld } from '../../records/world/world-state.ts'
import { viewPart } from '../viewing.ts'
import { shownPurseIds, visiblePurses } from './purses.ts'

/** Where the characters are whom the view names. */
export const shownPositions = viewPart(
  (viewing) => [
    readWorld(viewing.table.journal.world).characterPositions,
    shownPurseIds(viewing),
    visiblePurses(viewing),
  ],
  (positions, shownIds, visible) =>
    positions
      .filter(({ purseId }) => shownIds.has(purseId))
      .map(({ downtime: _, groupId, ...position }) => ({
        ...position,
        ...(groupId && visible.has(position.purseId) && { groupId }),
      })),
)
