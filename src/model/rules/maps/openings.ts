import { clamp } from '../../base/clamp.ts'
import { derivedId } from '../../base/derived-id.ts'
import { sameParts } from '../../base/same-parts.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import { type MapWall, mostWalls } from '../../records/world/tabletop-settings.ts'
import { distance, slack } from './distance.ts'

/** So far beside a wall, a hand still means the wall; a short door has to lie nearer. */
const reach = 0.012

export type Segment = Pick<MapWall, 'a' | 'b'>

export const lengthOf = ({ a, b }: Segment) => distance(b.x - a.x, b.y - a.y)

/** How far along a segment's line a point lies: 0 at its beginning, 1 at its end. */
function partWay({ a, b }: Segment, { x, y }: MapPoint): number {
  return ((x - a.x) * (b.x - a.x) + (y - a.y) * (b.y - a.y)) / lengthOf({ a, b }) ** 2
}

const pointAt = ({ a, b }: Segment, part: number): MapPoint => ({
  x: clamp(a.x + part * (b.x - a.x), 0, 1),
  y: clamp(a.y + part * (b.y - a.y), 0, 1),
})

export const nearestOn = (wall: Segment, point: MapPoint) => pointAt(wall, clamp(partWay(wall, point), 0, 1))

/** The part of a wall that lies under a door or window. */
function partBeneath(wall: MapWall, opening: Segment): readonly [number, number] | undefined {
  if (wall.kind !== 'wall' || lengthOf(wall) < slack) return undefined
  const ends = [partWay(wall, opening.a), partWay(wall, opening.b)] as const
  const isBeside = [opening.a, opening.b].some((end, place) => {
    const near = pointAt(wall, ends[place] ?? 0)
    return distance(end.x - near.x, end.y - near.y) > Math.min(reach, lengthOf(opening) / 3)
  })
  const [from, to] = [clamp(Math.min(...ends), 0, 1), clamp(Math.max(...ends), 0, 1)]
  return isBeside || (to - from) * lengthOf(wall) < slack ? undefined : [from, to]
}

/**
 * The walls with one more, or with one as it is now. Where a door or window lies on a wall, it is an opening in it, and
 * stops whom the wall stopped: a wall left beneath it would stay closed whatever the door does.
 */
export function withWall(walls: readonly MapWall[], drawn: MapWall, newId: () => string): MapWall[] {
  const parts = new Map(
    walls.flatMap((wall) => {
      const part = drawn.kind !== 'wall' && wall.id !== drawn.id && partBeneath(wall, drawn)
      return part ? [[wall, part] as const] : []
    }),
  )
  const [beneath] = parts.keys()
  const put = beneath
    ? {
        ...drawn,
        a: pointAt(beneath, partWay(beneath, drawn.a)),
        b: pointAt(beneath, partWay(beneath, drawn.b)),
        blocksMovement: drawn.blocksMovement || [...parts.keys()].some(({ blocksMovement }) => blocksMovement),
      }
    : drawn
  const rest = walls.flatMap((wall) => {
    if (wall.id === drawn.id) return [put]
    const [from, to] = parts.get(wall) ?? []
    if (from === undefined || to === undefined) return [wall]
    const sides = [
      { ...wall, b: pointAt(wall, from) },
      { ...wall, a: pointAt(wall, to), id: newId() },
    ]
    return sides.filter((side) => lengthOf(side) > slack)
  })
  return rest.includes(put) ? rest : [...rest, put]
}

/**
 * Walls with an opening wherever a door stands open or a window is. They were once drawn over a wall that stayed whole, and
 * nobody saw through until the door was shut and opened again.
 */
export function withOpenings(walls: readonly MapWall[]): readonly MapWall[] {
  const openings = walls.filter(({ kind, open, blocksSight }) => kind !== 'wall' && (open || !blocksSight))
  const cut = openings.reduce<readonly MapWall[]>((rest, opening) => {
    let parts = 0
    return withWall(rest, opening, () => derivedId(opening.id, `-beyond-${(parts += 1)}`))
  }, walls)
  return sameParts(cut, walls) || cut.length > mostWalls ? walls : cut
}
