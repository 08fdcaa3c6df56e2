import type { FogState } from '../../records/world/fog.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { mapTabletopSettings } from '../../records/world/tabletop-settings.ts'
import { fogDiff, isFogHiding } from './fog.ts'
import { sameRecord } from './same-map.ts'

/**
 * Whether a change may cover something that players saw of a map: until a new picture is there, they go on seeing the last. Steps don't: what a character has just left, its player
 * has seen anyway.
 */
export function coversMore(was: MapRecord, now: MapRecord): boolean {
  const [before, after] = [mapTabletopSettings(was), mapTabletopSettings(now)]
  const isOtherPicture = was.image !== now.image || before.media?.sha256 !== after.media?.sha256
  if (isOtherPicture || fogCoversMore(before.fog, after.fog)) return true
  if (after.vision === 'off') return false
  const closed = after.walls.filter(({ open, blocksSight }) => blocksSight && !open)
  const shining = before.lights.filter(({ visible }) => visible)
  return (
    before.vision !== after.vision ||
    !sameRecord(was.grid, now.grid) ||
    !holdsAll(before.walls, closed) ||
    (!after.ambientLight && (before.ambientLight || !holdsAll(after.lights, shining)))
  )
}

function fogCoversMore(before: FogState, after: FogState): boolean {
  if (before === after || !isFogHiding(after)) return false
  if (!isFogHiding(before) || (before.base === 'revealed' && after.base === 'concealed')) return true
  const { keep, add } = fogDiff(before, after)
  return add.some(({ reveal }) => !reveal) || before.shapes.slice(keep).some(({ reveal }) => reveal)
}

/** Whether a list has all of these as they are. */
function holdsAll<Item extends { id: string }>(list: readonly Item[], items: readonly Item[]): boolean {
  const known = new Map(list.map((item) => [item.id, item]))
  return items.every((item) => sameRecord(known.get(item.id), item))
}
