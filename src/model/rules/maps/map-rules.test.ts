/*
 * Checks the map rules as plain calculations: squares proposed for a picture, the cost of steps,
 * the squares that tokens cover, fog, and sight. Points are shares of the picture from 0 to 1,
 * while tokens stand in whole squares with offsets, so many expected numbers come from converting
 * one into the other. Grids, settings and fog pass through their schemas first, which fill in what
 * a case leaves out. Each test builds on constants that it doesn't change, so their order doesn't
 * matter.
 */
import { expect, test } from 'vitest'
import { type FogShape, type FogState, fogStateSchema } from '../../records/world/fog.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapPoint } from '../../records/world/map-point.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { mapWallSchema, tabletopSettingsSchema } from '../../records/world/tabletop-settings.ts'
import { applyFogDiff, fogDiff, isFogRevealed, rebaseFogHistory } from './fog.ts'
import {
  defaultGridForImage,
  gridOnPicture,
  gridStepCost,
  pathFeet,
  pointInPolygon,
  segmentsTouch,
  settingsOnGrid,
} from './geometry.ts'
import { alignGridUnderTokens } from './grid-mode.ts'
import { journeyFrame, routeLegDeciMiles } from './measure.ts'
import { isPointVisible } from './sight.ts'
import {
  firstFreeSquare,
  occupiedSquares,
  snappedTokenPosition,
  tokenBox,
  tokenCentre,
  tokenOffsetsCanonical,
  tokenSquareLabel,
} from './tokens.ts'

const at = (x: number, y: number): MapPoint => ({ x, y })
/**
 * The results below rely on what the schema adds: the grid spans the picture from 0 to 1, so a
 * square is 0.05 wide, and it stands for five feet.
 */
const grid = mapGridSchema.parse({ columns: 20, rows: 20 })

// The carry is the number of diagonals walked, which the next step needs to go on counting. Three
// diagonals cost 1 + 2 + 1 = 4 with carry 3, two cost 1 + 2 = 3 with carry 2. The sign of a
// direction makes no difference.
test.each([
  ['equal', [3, 2], 3, 0],
  ['orthogonal', [3, -2], 5, 0],
  ['euclidean', [3, 4], 5, 0],
  ['alternating', [3, 3], 4, 3],
  ['alternating', [-2, 2], 3, 2],
] as const)('a step by the rule "%s" over %j squares costs %i', (rule, [dx, dy], tiles, carry) => {
  expect(gridStepCost(dx, dy, rule)).toEqual({ tiles, carry })
})

test('every second diagonal costs double, however the way is cut into steps', () => {
  const diagonal = [0, 1, 2, 3].map((step) => at(step / 20, step / 20))
  // Three legs of one diagonal each make 1 + 2 + 1 = 4 squares, so 20 feet. If the count began
  // anew with each leg, it would be 15.
  expect(pathFeet(grid, diagonal, 'alternating')).toBeCloseTo(20)
  // With no rule in the grid or the call, 3 by 4 squares still come to five squares; "equal" would
  // give 20 feet and "orthogonal" 35.
  expect(pathFeet({ ...grid, diagonal: undefined }, [at(0, 0), at(3 / 20, 4 / 20)])).toBeCloseTo(25)
})

// The share is the part of the height that whole square tiles fill: 4000 / 25 = 160 pixels a
// square, and 18 × 160 = 2880 of 3000 is 0.96. In the last case 200 rows of 100 pixels reach only
// half way down.
test.each([
  [4000, 3000, 25, 18, 0.96],
  [8000, 600, 54, 4, 0.988],
  [500, 8000, 12, 192, 1],
  [8000, 100, 200, 2, 0.8],
  [400, 40_000, 4, 200, 0.5],
])('a picture of %i × %i pixels gets %i × %i squares', (width, height, columns, rows, share) => {
  const proposed = defaultGridForImage({ width, height })
  expect(proposed).toMatchObject({ columns, rows, x: 0, y: 0, width: 1 })
  expect(proposed.height).toBeCloseTo(share)
})

// Not every pair of numbers in a name is taken for squares: with 1920x1080 and 4x3 the result is
// the same 25 columns of 84 pixels, where 16 × 84 = 1344 of 1402 pixels gives 0.958.
test.each([
  ['Crypt of Ash [30x20]', 30, 20, 1],
  ['Crypt 21 × 14 night', 21, 14, 1],
  ['Crypt 1920x1080', 25, 16, 0.958],
  ['Crypt 4x3', 25, 16, 0.958],
])('a picture called “%s” gets %i × %i squares', (name, columns, rows, share) => {
  const proposed = defaultGridForImage({ width: 2100, height: 1402 }, { name })
  expect(proposed).toMatchObject({ columns, rows })
  expect(proposed.height).toBeCloseTo(share)
})

test('a scale in feet gives five-foot squares, unless that is out of reason', () => {
  const scale = { a: at(0, 0), b: at(0.5, 0), distance: 150, unit: 'ft', aspect: 2 } as const
  // Half the width is 150 feet, so the whole is 300, or 60 squares of five feet. With 9000 it
  // would take 3600 squares, and the proposal stays at 100.
  expect(defaultGridForImage({ width: 4000, height: 2000 }, { scale }).columns).toBe(60)
  expect(defaultGridForImage({ width: 4000, height: 2000 }, { scale: { ...scale, distance: 9000 } }).columns).toBe(100)
})

test.each([
  ['as it is', {}, {}],
  [
    'without the last squares, once it is moved by a part of one',
    { x: 0.02, y: 0.05 },
    { columns: 19, width: 0.95, rows: 9, height: 0.9 },
  ],
  ['a hair smaller, where that is all', { x: 0.001 }, { width: 0.999 }],
  // Where more of it is elsewhere, the DM has to say how large it is.
  ['as it is, to be refused', { x: 0.11 }, {}],
])('a grid is saved %s', (_, moved, after) => {
  const grid = { columns: 20, rows: 10, x: 0, y: 0, width: 1, height: 1, ...moved }
  const saved = gridOnPicture(grid)
  // Rounding the width hides floating-point remainders, which toEqual would count as a difference.
  expect({ ...saved, width: Number(saved.width.toFixed(9)) }).toEqual({ ...grid, ...after })
})

test.each([
  [60, 'mi', 60],
  [60, 'km', 60],
  [12_000, 'km', 79],
] as const)('a route measured by %i %s stays as long once tokens stand there', (distance, unit, columns) => {
  const scale = { a: at(0, 0), b: at(0.5, 0), distance, unit, aspect: 1.5 } as const
  const proposed = defaultGridForImage({ width: 2400, height: 1600 }, { scale })
  expect(proposed.columns).toBe(columns)
  expect(proposed.height).toBeCloseTo(1)
  // A map for which there is no frame adds no number, so byGrid falls back to 0 and the last check
  // fails instead of passing on nothing.
  const [byScale = 0, byGrid = 0] = [{ scale }, { scale, grid: proposed }].flatMap((map) => {
    const frame = journeyFrame(map)
    return frame ? routeLegDeciMiles(frame, [at(0.1, 0.1), at(0.8, 1)]) : []
  })
  // In the first case the leg spans 84 by 72 miles, about 111 miles or 1,110 tenths; in kilometres
  // it is about 690. The bound proves that a real length was measured.
  expect(byScale).toBeGreaterThan(500)
  expect(Math.abs(byGrid / byScale - 1)).toBeLessThan(0.03)
})

// The distance covers 0.025 of the width, so 9 km means a map 360 km wide and 0.02 km one of 800
// metres. The factors are compared exactly, so 1 / 5280 has to come out rounded to ten decimals.
test.each([
  ['on a sea chart', 9, 'km', {}, 'km', 0.0003048],
  ['on a county', 1, 'mi', {}, 'mi', 0.0001893939],
  ['in a village, where squares are small', 0.02, 'km', {}, 'ft', 1],
  ['in the DM’s own units', 9, 'km', { unitLabel: 'leagues', unitsPerFoot: 0.00006 }, 'leagues', 0.00006],
] as const)('%s, a grid tells lengths as people do', (_, distance, unit, own, unitLabel, unitsPerFoot) => {
  const scale = { a: at(0, 0), b: at(0.025, 0), distance, unit, aspect: 1 } as const
  const map = { scale, tabletop: tabletopSettingsSchema.parse(own) }
  const squares = defaultGridForImage({ width: 1600, height: 1600 }, { scale })
  expect(settingsOnGrid(squares, map)).toMatchObject({ unitLabel, unitsPerFoot })
})

test('what only touches counts: ends of segments, edges of polygons', () => {
  // The two segments share only the end at 0.5, 0.5; in the next line the first one stops short of
  // it.
  expect(segmentsTouch(at(0, 0), at(0.5, 0.5), at(0.5, 0.5), at(1, 0))).toBe(true)
  expect(segmentsTouch(at(0, 0), at(0.4, 0.4), at(0.5, 0.5), at(1, 0))).toBe(false)
  const triangle = [at(0, 0), at(1, 0), at(0, 1)]
  expect([at(0.5, 0.5), at(0.2, 0.2), at(0.6, 0.6)].map((point) => pointInPolygon(point, triangle))).toEqual([
    true,
    true,
    false,
  ])
})

const large = { column: 2, row: 6, sizeClass: 'large', anchor: 'corner' } as const
const tiny = { column: 4, row: 4, sizeClass: 'tiny', offsetX: -0.25, offsetY: -0.25 } as const

// A corner anchor counts from the top left square, so the large token at 2, 6 has its centre at 3,
// 7. The tiny one is offset from the middle of its square: 4.5 − 0.25 = 4.25. Labels count from
// one, positions from zero.
test('tokens of every size cover their squares', () => {
  expect([tokenCentre(large), tokenBox(large), tokenSquareLabel(large)]).toEqual([
    { x: 3, y: 7 },
    { left: 2, top: 6, size: 2 },
    'col 3–4, row 7–8',
  ])
  expect([tokenCentre(tiny), tokenBox(tiny), tokenSquareLabel(tiny)]).toEqual([
    { x: 4.25, y: 4.25 },
    { left: 4, top: 4, size: 0.5 },
    'col 5, row 5',
  ])
  expect(occupiedSquares([large, tiny])).toEqual(new Set(['2,6', '3,6', '2,7', '3,7', '4,4']))
  expect([large, tiny, { column: 1, row: 1, offsetX: 0.1 }].map(tokenOffsetsCanonical)).toEqual([true, true, false])
})

test('a token that is held in its middle stays on the grid', () => {
  const huge = { column: 9, row: 9, sizeClass: 'huge', anchor: 'corner' } as const
  expect(snappedTokenPosition(grid, huge, at(0.01, 0.01), at(1.5, 1.5))).toEqual({ column: 0, row: 0 })
  // A huge token is three squares wide, so 17 is the last column where it still fits among 20.
  expect(snappedTokenPosition(grid, huge, at(0.99, 0.5), at(0.5, 0.5))).toEqual({ column: 17, row: 10 })
  // 0.04 × 20 is 0.8 of a square and 0.01 × 20 is 0.2, so the tiny token takes the right upper
  // quarter of the first square.
  expect(snappedTokenPosition(grid, tiny, at(0.04, 0.01))).toEqual({ column: 0, row: 0, offsetX: 0.25, offsetY: -0.25 })
  // This grid ends at half the picture, and a point at 0.6 lies beside it: there is no position,
  // rather than the nearest one.
  expect(snappedTokenPosition({ ...grid, width: 0.5 }, huge, at(0.6, 0.1))).toBeUndefined()
})

test('the first free block is found by rows, or none', () => {
  const small = { columns: 3, rows: 2 }
  expect(firstFreeSquare(small, new Set(['0,0']), 2)).toEqual({ column: 1, row: 0 })
  // Both blocks of two by two that fit into three columns and two rows contain the square 1,1.
  expect(firstFreeSquare(small, new Set(['1,1']), 2)).toBeUndefined()
})

test('a grid moves under its tokens by the mean of what they stand beside it', () => {
  const token = (id: string, column: number, offsetX: number): MapToken => ({
    id,
    label: id,
    kind: 'other',
    visibility: 'party',
    column,
    row: 3,
    offsetX,
  })
  // The offsets −0.1 and 0.1 cancel out, so the grid stays where it is.
  const around = alignGridUnderTokens(grid, [token('a', 3, -0.1), token('b', 6, 0.1)])
  expect(around?.grid).toEqual(grid)
  // Both stand a quarter of a square to the right, so the grid moves by 0.25 × 0.05 = 0.0125. Its
  // last column would then leave the picture and is dropped.
  const beside = alignGridUnderTokens(grid, [token('a', 3, 0.25), token('b', 6, 0.25)])
  expect(beside?.grid).toMatchObject({ columns: 19, rows: 20 })
  expect(beside?.grid.x).toBeCloseTo(0.0125)
  expect(beside?.tokens.map(tokenOffsetsCanonical)).toEqual([true, true])
})

const box = (id: string, reveal: boolean, a: MapPoint, b: MapPoint): FogShape => ({
  id,
  kind: 'rectangle',
  reveal,
  a,
  b,
})
const fogOf = (...shapes: FogShape[]): FogState => fogStateSchema.parse({ enabled: true, shapes })

test('the last shape over a point decides what players have explored', () => {
  const room: FogShape = { id: 'room', kind: 'polygon', reveal: true, points: [at(0, 0), at(1, 0), at(0, 1)] }
  // This ellipse has no height. It hides nothing, not even the point 0.1, 0.1 on its line, which
  // the room keeps revealed.
  const flat: FogShape = { id: 'flat', kind: 'ellipse', reveal: false, a: at(0, 0.1), b: at(1, 0.1) }
  const stroke: FogShape = {
    id: 'stroke',
    kind: 'brush',
    reveal: true,
    points: [at(0.8, 0.8), at(0.9, 0.8)],
    radius: 0.05,
  }
  const fog = fogOf(room, box('cover', false, at(0.2, 0.2), at(0.4, 0.4)), flat, stroke)
  // The last two points test the edge of the brush: 0.95 is one radius of 0.05 away from the
  // stroke's end and counts, 0.96 doesn't.
  const seen = [at(0.1, 0.1), at(0.2, 0.3), at(0.9, 0.9), at(0.85, 0.84), at(0.95, 0.8), at(0.96, 0.8)]
  expect(seen.map((point) => isFogRevealed(point, fog))).toEqual([true, false, false, true, true, false])
  expect(isFogRevealed(at(0.9, 0.9), { ...fog, enabled: false })).toBe(true)
})

test('the last shape is found wherever it begins and ends on a map', () => {
  // Gives scattered multiples of 1/64 from 0 to 1, both ends included. Such fractions are exact in
  // floating point, so comparisons at an edge are too.
  const edge = (index: number) => ((index * 37) % 65) / 64
  const shapes = Array.from({ length: 60 }, (_, index) => {
    const [top, bottom] = [edge(index), edge(index * 5 + 1)].toSorted((a, b) => a - b) as [number, number]
    return box(`shape-${index}`, index % 2 > 0, at(index / 80, top), at(index / 80 + 0.2, bottom))
  })
  const fog = fogOf(...shapes)
  // A plain search through all the shapes, edges included, is the measure for isFogRevealed.
  const isIn = ({ x, y }: MapPoint, shape: FogShape) =>
    shape.kind === 'rectangle' && x >= shape.a.x && x <= shape.b.x && y >= shape.a.y && y <= shape.b.y
  // Steps of 1/128 hit each possible edge and the middle between two of them.
  for (let step = 0; step <= 2 * 64; step += 1)
    for (const x of [0.101, 0.333, 0.777]) {
      const point = at(x, step / 128)
      expect(isFogRevealed(point, fog)).toBe(shapes.findLast((shape) => isIn(point, shape))?.reveal ?? false)
    }
})

test('a history goes back step by step, also when it was written against another fog', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((id, index) => box(id, true, at(0, 0), at((index + 1) / 4, 1))) as [
    FogShape,
    FogShape,
    FogShape,
  ]
  const states = [fogOf(), fogOf(a), fogOf(a, b)] as const
  // Each entry leads back: applied to its first fog, it gives the second. The newest stands last.
  const history = [fogDiff(states[1], states[0]), fogDiff(states[2], states[1])]
  // The history ends at a and b, but the fog now has c in place of b. Rebased, its last entry must
  // still lead to a alone, and the one before it to no shapes.
  const now = fogOf(a, c)
  const rebased = rebaseFogHistory(now, history, states[2])
  const before = applyFogDiff(now, rebased[1] ?? states[0])
  expect([before, applyFogDiff(before, rebased[0] ?? states[0])]).toEqual([states[1], states[0]])
  // A history may also hold whole fog states; rebasing turns these into entries with a kind.
  expect(rebaseFogHistory(now, [...states], states[2]).every((entry) => 'kind' in entry)).toBe(true)
  // Even a diff that changes nothing is refused on a fog other than the one it was made from.
  expect(() => applyFogDiff(states[0], fogDiff(now, now))).toThrow('no longer matches the map')
})

test.each<[string, MapPoint, { darkvisionFeet?: number; ambientLight?: boolean; door?: boolean }, boolean]>([
  ['in the light', at(0.6, 0.5), {}, true],
  ['past its range', at(0.5, 0.95), {}, false],
  ['in the dark', at(0.5, 0.6), { ambientLight: false }, false],
  ['in the dark, with eyes for it', at(0.5, 0.6), { ambientLight: false, darkvisionFeet: 30 }, true],
  ['by a lamp', at(0.1, 0.5), { ambientLight: false }, true],
  ['behind a wall', at(0.75, 0.5), {}, false],
  ['through an open door', at(0.75, 0.5), { door: true }, true],
])('a character sees %s: %j', (_, point, { darkvisionFeet = 0, ambientLight = true, door = false }, expected) => {
  const wall = mapWallSchema.parse({ id: 'w', a: at(0.7, 0.2), b: at(0.7, 0.8), open: door })
  const lamp = { id: 'l', at: at(0.1, 0.4), radiusFeet: 15, color: '#ffffff' }
  const settings = tabletopSettingsSchema.parse({ vision: 'party', ambientLight, walls: [wall], lights: [lamp] })
  const eyes = [{ point: at(0.5, 0.5), rangeFeet: 40, darkvisionFeet }]
  expect(isPointVisible(point, settings, grid, eyes)).toBe(expected)
  // Ranges are in feet, and without a grid nothing turns them into parts of the picture, so no
  // point is visible, whatever the case.
  expect(isPointVisible(point, settings, undefined, eyes)).toBe(false)
})
