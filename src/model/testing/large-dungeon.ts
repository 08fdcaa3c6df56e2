/*
 * Extends a campaign to a hundred maps, 99 of them repeated from its own and one dungeon generated
 * with dense walls and fog. Walls and strokes are placed by the same index-to-point rule, and the
 * dungeon's tokens come from the campaign's purses.
 */
import { deepFreeze } from '../base/frozen.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { FogShape } from '../records/world/fog.ts'
import { type MapRecord, mapRecordSchema } from '../records/world/map-record.ts'
import { readWorld } from '../records/world/world-state.ts'

const list = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))

/** The same campaign with a hundred maps; the last one is as full of walls and fog as a map can be. */
export function campaignWithDungeon(table: CampaignTable): CampaignTable {
  const world = readWorld(table.journal.world)
  // The maps are reused in turn under new ids: with 50 of them, index 73 copies the map at 23 as
  // "map-73". The world needs at least one map, or the copies would hold nothing but an id.
  const others = list(99, (index) => ({ ...world.maps[index % world.maps.length], id: `map-${index}` }) as MapRecord)
  return deepFreeze({
    ...table,
    journal: { ...table.journal, world: { ...world, maps: [...others, dungeonOf(table)] } },
  })
}

function dungeonOf({ purses }: CampaignTable): MapRecord {
  // Points go 30 to a row, as fractions of the map: index 65 is at x 5/30 and y 2/40.
  const at = (index: number) => ({ x: (index % 30) / 30, y: Math.floor(index / 30) / 40 })
  const heroes = purses.map(({ id }, index) => ({
    id: index === 0 ? 'hero' : `hero-${index}`,
    label: id,
    kind: 'character',
    entityId: id,
    column: index && index + 1,
    row: 0,
    visibility: 'party',
  }))
  return mapRecordSchema.parse({
    id: 'dungeon',
    name: 'Dungeon',
    image: '/art/map.webp',
    locationId: null,
    visible: true,
    anchors: [],
    markers: [],
    grid: { columns: 60, rows: 60 },
    tokens: heroes,
    tabletop: {
      vision: 'party',
      walls: list(1000, (index) => {
        const a = at(index)
        // Walls are 0.02 long and start 1/30 apart, so gaps remain between neighbours.
        return { id: `wall-${index}`, a, b: { ...a, x: a.x + 0.02 } }
      }),
      fog: { enabled: true, shapes: list(500, (index) => strokeAt(at(index), index)) },
    },
  })
}

/** A brush stroke of twenty points. */
function strokeAt({ x, y }: { x: number; y: number }, index: number): FogShape {
  // A stroke runs 0.095 to the right in a small zigzag; the limit of 1 keeps strokes from the last
  // column on the map.
  const points = list(20, (step) => ({ x: Math.min(1, x + step / 200), y: Math.min(1, y + (step % 3) / 200) }))
  // Every ninth stroke, from index 0 on, hides instead of revealing.
  return { id: `stroke-${index}`, kind: 'brush', reveal: index % 9 > 0, radius: 0.03, points }
}
