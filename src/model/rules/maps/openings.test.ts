/*
 * Checks that a door or window laid on a wall becomes an opening in it, and that walls drawn by
 * hand close up where they nearly meet. Walls are judged by sight lines, not by their stored
 * parts: a line passes when crossesWall finds nothing in its way. The door cases hand the list
 * from one call to the next: drawn, opened, then shut or removed.
 */
import { expect, test } from 'vitest'
import { type MapWall, mapWallSchema } from '../../records/world/tabletop-settings.ts'
import { joinedTo, withoutWall } from './drawn-wall.ts'
import { withOpenings, withWall } from './openings.ts'
import { crossesWall } from './sight.ts'

const line = (id: string, from: [number, number], to: [number, number], more: Partial<MapWall> = {}): MapWall =>
  mapWallSchema.parse({ id, a: { x: from[0], y: from[1] }, b: { x: to[0], y: to[1] }, ...more })

let made = 0
const newId = () => `part-${(made += 1)}`

/** Where one sees from left to right through a wall that stands upright in the middle. */
const seenThrough = (walls: readonly MapWall[], kind?: 'blocksMovement') =>
  [0.1, 0.3, 0.41, 0.5, 0.59, 0.7, 0.9].filter((y) => !crossesWall({ x: 0.3, y }, { x: 0.7, y }, walls, kind))

const upright = line('wall', [0.5, 0], [0.5, 1], { blocksMovement: true })
/**
 * The door spans 0.4 to 0.6, so 0.41 and 0.59 prove it open to its ends, while 0.3 and 0.7 prove
 * that the wall beside it still stands.
 */
const inIt = [0.41, 0.5, 0.59]

test.each<[string, MapWall[], MapWall, number[]]>([
  ['a wall', [upright], line('door', [0.505, 0.6], [0.497, 0.4], { kind: 'door' }), inIt],
  [
    'two that meet beneath it',
    [line('north', [0.5, 0], [0.5, 0.5]), line('south', [0.5, 1], [0.5, 0.5])],
    line('door', [0.5, 0.4], [0.5, 0.6], { kind: 'secret-door' }),
    inIt,
  ],
  ['no wall that it only meets', [upright], line('door', [0.5, 0.5], [0.7, 0.5], { kind: 'door' }), []],
  ['no wall beside it', [upright], line('door', [0.52, 0.4], [0.52, 0.6], { kind: 'door' }), []],
])('a door opens %s', (_, walls, door, seen) => {
  const closed = withWall(walls, door, newId)
  expect(seenThrough(closed)).toEqual([])
  const [shut] = closed.filter(({ id }) => id === door.id)
  // The shut door comes from the list, since withWall has moved its ends onto the wall: 0.505 and
  // 0.497 have both become 0.5.
  const open = withWall(closed, { ...(shut ?? door), open: true }, newId)
  expect(seenThrough(open)).toEqual(seen)
  expect(seenThrough(withWall(open, shut ?? door, newId))).toEqual([])
  // As it came with a map, on a wall that was left whole.
  expect(seenThrough(withWall([...walls, door], { ...door, open: true }, newId))).toEqual(seen)
  const stored = withOpenings([...walls, { ...door, open: true }])
  expect(seenThrough(stored)).toEqual(seen)
  // toBe asks for the very same array: a second pass finds nothing left to cut.
  expect(withOpenings(stored)).toBe(stored)
  expect(seenThrough(withoutWall(open, door.id))).toEqual([])
})

test('a window is seen through, and stops whom its wall stopped', () => {
  const walls = withWall([upright], line('w', [0.5, 0.4], [0.5, 0.6], { kind: 'window', blocksSight: false }), newId)
  expect([seenThrough(walls), seenThrough(walls, 'blocksMovement')]).toEqual([inIt, []])
})

test('a room drawn by an unsteady hand has no cracks, and walls side by side stay two', () => {
  const near = { x: 0.01, y: 0.015 }
  const draw = (walls: readonly MapWall[], [id, from, to]: Parameters<typeof line>) => {
    const drawn = line(id, from, to)
    return withWall(walls, { ...drawn, ...joinedTo(walls, drawn, near) }, newId)
  }
  // Neighbours miss each other by 0.01 at most, within `near`: east starts 0.005 beside and 0.01
  // below the end of north.
  const room = [
    ['north', [0.3, 0.3], [0.7, 0.3]],
    ['east', [0.705, 0.31], [0.7, 0.7]],
    ['south', [0.693, 0.7], [0.3, 0.71]],
    ['west', [0.3, 0.7], [0.306, 0.307]],
    ['within', [0.5, 0.308], [0.5, 0.698]],
  ] satisfies Parameters<typeof line>[]
  const walls = room.reduce(draw, [])
  const around = Array.from({ length: 720 }, (_, step) => (step * Math.PI) / 360)
  for (const x of [0.4, 0.6])
    for (const angle of around) {
      // Each look is 1 long, far more than the way to any corner, so a line that gets through
      // means a crack.
      const far = { x: x + Math.cos(angle), y: 0.5 + Math.sin(angle) }
      expect([angle, crossesWall({ x, y: 0.5 }, far, walls)]).toEqual([angle, true])
    }
  expect(draw([], ['across', [0.2, 0.01], [0.2, 0.99]])).toMatchObject([{ a: { y: 0 }, b: { y: 1 } }])
  // Though only 0.008 below north, the twin has to keep its own height.
  expect(draw(walls, ['twin', [0.3, 0.308], [0.7, 0.308]]).at(-1)).toMatchObject({ a: { y: 0.308 }, b: { y: 0.308 } })
})
