import { remembered } from '../../base/remembered.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { isStillOpen, mapTabletopSettings, type TabletopSettings } from '../../records/world/tabletop-settings.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { needsProtectedPlayerView, redactedMapImage } from './player-map-view.ts'

/** Whether players get pictures of what they see of a map, instead of its own. A player's copy has nothing to draw. */
export function isShownInFrames({ visible, tabletop, image }: MapRecord): boolean {
  return visible && tabletop !== undefined && image !== redactedMapImage && needsProtectedPlayerView(tabletop)
}

type Counted = Pick<TabletopSettings, 'revision' | 'drawing'>

/** Whether a picture shows a map as it is now. */
export function isNewest({ revision, drawing = 0 }: Counted, picture: Counted): boolean {
  return picture.revision === revision && (picture.drawing ?? 0) === drawing
}

/** Who still waits for a picture of a map as it is now. Those who see nothing of it come last. */
export function missingFrameAudiences({ purses }: Pick<CampaignTable, 'purses'>, map: MapRecord): string[] {
  if (!isShownInFrames(map)) return []
  const { vision, ...settings } = mapTabletopSettings(map)
  const present = new Set(settings.frames.flatMap((frame) => (isNewest(settings, frame) ? frame.audience : [])))
  const standing = new Set(map.tokens?.map(({ entityId }) => entityId))
  const characters = vision === 'individual' ? purses.filter(({ kind }) => kind === 'character') : []
  const audiences = characters
    .toSorted((one, other) => Number(standing.has(other.id)) - Number(standing.has(one.id)))
    .map(({ id }) => `purse:${id}`)
  return ['party', ...audiences].filter((audience) => !present.has(audience))
}

/**
 * What players see of one map, or of any, while pictures are missing: the last ones, where nothing was covered since. Where characters
 * walk, that is what they have just left, and it goes soon (`useLeftBehind`).
 */
export type SeenMeanwhile = 'nothing' | 'last' | 'last for a moment'

export function seenMeanwhile(table: CampaignTable, mapId?: string): SeenMeanwhile | undefined {
  const waiting = waitingMaps(table).filter(({ id }) => mapId === undefined || id === mapId)
  if (waiting.length === 0) return undefined
  const isSeen = (map: MapRecord) => {
    const settings = mapTabletopSettings(map)
    const open = new Set(settings.frames.flatMap((frame) => (isStillOpen(settings, frame) ? frame.audience : [])))
    return missingFrameAudiences(table, map).every((audience) => open.has(audience))
  }
  if (!waiting.every(isSeen)) return 'nothing'
  return waiting.some((map) => mapTabletopSettings(map).vision !== 'off') ? 'last for a moment' : 'last'
}

const waitingMaps = remembered((table: CampaignTable) =>
  readWorld(table.journal.world).maps.filter((map) => missingFrameAudiences(table, map).length > 0),
)

/** What refuses a picture that somebody was faster than: the next one is on its way. */
export const overtakenRenders = {
  changed: 'Visibility changed while rendering. Refresh the player view.',
  published: 'This player view was already updated.',
}
