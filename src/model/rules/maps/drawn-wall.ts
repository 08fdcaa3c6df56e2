import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapWall } from '../../records/world/tabletop-settings.ts'
import { distance, slack } from './distance.ts'
import { lengthOf, nearestOn, type Segment } from './openings.ts'

/** What is shorter is a tap. In image fractions, as all lengths here. */
export const shortestWall = 0.001

const corners: readonly MapPoint[] = [
  { x: 0, y: 0 },
  { x: 1, y: 0 },
  { x: 1, y: 1 },
  { x: 0, y: 1 },
]
const frame: readonly Segment[] = corners.map((a, at) => ({ a, b: corners.at(at - 1) ?? a }))

/**
 * What a hand drew, with its ends where it nearly met a wall or the picture's edge: players would see through a crack that
 * is too fine for the DM's eye. `near` tells how far off that is, across and down. What lies along a wall stays as it is.
 */
export function joinedTo(walls: readonly MapWall[], drawn: Segment, near: MapPoint): Segment {
  const meet = (end: MapPoint) => {
    const away = ({ x, y }: MapPoint) => distance((x - end.x) / near.x, (y - end.y) / near.y)
    const nearest = (points: MapPoint[]) =>
      points.filter((point) => away(point) < 1).toSorted((one, other) => away(one) - away(other))[0]
    return (
      nearest(walls.flatMap(({ a, b }) => [a, b])) ??
      nearest([...walls, ...frame].map((wall) => nearestOn(wall, end))) ??
      end
    )
  }
  const met = { a: meet(drawn.a), b: meet(drawn.b) }
  const isOn = (wall: MapWall, end: MapPoint) => {
    const { x, y } = nearestOn(wall, end)
    return distance(x - end.x, y - end.y) < slack
  }
  const isAlong = walls.some((wall) => isOn(wall, met.a) && isOn(wall, met.b))
  return isAlong || lengthOf(met) <= shortestWall ? drawn : met
}

/** Without its door or window, a wall is whole again. What stands alone just goes. */
export function withoutWall(walls: readonly MapWall[], id: string): MapWall[] {
  const others = walls.filter((wall) => wall.id !== id)
  const isWallEnd = (end: MapPoint) =>
    others.some(
      ({ kind, a, b }) => kind === 'wall' && [a, b].some(({ x, y }) => distance(x - end.x, y - end.y) <= shortestWall),
    )
  return walls.flatMap((wall) => {
    if (wall.id !== id) return [wall]
    const wasInWall = wall.kind !== 'wall' && isWallEnd(wall.a) && isWallEnd(wall.b)
    return wasInWall ? [{ ...wall, kind: 'wall', open: false, blocksSight: true }] : []
  })
}
