import { remembered } from '../base/remembered.ts'
import { isSameList } from '../base/settled.ts'
import type { Journal } from '../records/journal/journal.ts'
import type { MapRecord } from '../records/world/map-record.ts'
import { withOpenings } from '../rules/maps/openings.ts'

/** Maps on which people see and walk through every door that stands open. */
export function withOpenDoors(journal: Journal): Journal {
  const { world } = journal
  if (!world) return journal
  const maps = world.maps.map(opened)
  return isSameList(maps, world.maps) ? journal : { ...journal, world: { ...world, maps } }
}

const opened = remembered((map: MapRecord): MapRecord => {
  const { tabletop } = map
  const walls = withOpenings(tabletop?.walls ?? [])
  if (!tabletop || walls === tabletop.walls || walls.length === 0) return map
  // Players' pictures of it still show what the wall hid.
  return { ...map, tabletop: { ...tabletop, walls: [...walls], drawing: (tabletop.drawing ?? 0) + 1 } }
})
