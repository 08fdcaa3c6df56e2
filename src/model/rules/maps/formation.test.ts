/*
 * Checks where tokens end up when a group is set down around a square, when it moves without
 * losing its shape, and when one token changes size. Most placement cases go through `place`,
 * which fills in defaults and sums the plan up as a string of squares and two counts. Tokens,
 * walls and the grid are parsed by their schemas, so the cases name just the fields that matter to
 * them. Walls are given as fractions of the image, squares as columns and rows of one grid of 20
 * by 20.
 */
import { expect, test } from 'vitest'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import { type MapToken, mapTokenSchema } from '../../records/world/map-token.ts'
import { mapWallSchema } from '../../records/world/tabletop-settings.ts'
import { defaultFormation, type Formation, formationPlacement, sameShapePlacement } from './formation.ts'
import { resizeToken } from './resize-token.ts'

const grid = mapGridSchema.parse({ columns: 20, rows: 20 })
const token = (fields: object = {}): MapToken =>
  mapTokenSchema.parse({ id: 't', label: 'T', kind: 'other', column: 0, row: 0, visibility: 'party', ...fields })
/**
 * All start on the same square unless `fields` says otherwise, but each has its own id.
 */
const group = (count: number, fields: object = {}) =>
  Array.from({ length: count }, (_, index) => token({ id: `t${index}`, ...fields }))
/**
 * Two squares across, with column and row naming the upper left one.
 */
const large = { sizeClass: 'large', anchor: 'corner' }

interface Setting {
  tokens: MapToken[]
  formation?: Partial<Formation>
  others?: MapToken[]
  anchor?: { column: number; row: number }
  walls?: object[]
}

/**
 * `places` follows the order of the plan's tokens. Whoever finds no room is missing there and
 * counts in `unplaced`.
 */
function place({ tokens, formation, others = [], anchor = { column: 10, row: 10 }, walls = [] }: Setting) {
  const plan = formationPlacement({
    grid,
    others,
    tokens,
    anchor,
    formation: { ...defaultFormation, ...formation },
    walls: walls.map((wall) => mapWallSchema.parse({ id: 'w', kind: 'wall', ...wall })),
  })
  const { displaced, unplaced } = plan
  return { places: plan.tokens.map(({ column, row }) => [column, row]).join(' '), displaced, unplaced }
}

// Four in a cluster have the anchor 10,10 at their lower right. The widest token sets the step of
// a line: with somebody two squares wide, even the small ones stand two apart, at 8, 10 and 12.
test.each<[string, Setting, string]>([
  ['a cluster', { tokens: group(4) }, '9,9 10,9 9,10 10,10'],
  ['a circle of four', { tokens: group(4), formation: { shape: 'circle' } }, '10,9 11,10 10,11 9,10'],
  [
    'a circle of eight',
    { tokens: group(8), formation: { shape: 'circle' } },
    '10,9 11,9 11,10 11,11 10,11 9,11 9,10 9,9',
  ],
  ['a turned line', { tokens: group(3), formation: { shape: 'line', rotation: 90 } }, '10,9 10,10 10,11'],
  ['a line with gaps', { tokens: group(3), formation: { shape: 'line', spacing: 1 } }, '8,10 10,10 12,10'],
  [
    'a line with somebody large',
    { tokens: [...group(2), token({ id: 'big', ...large })], formation: { shape: 'line' } },
    '8,10 10,10 12,10',
  ],
])('%s stands around the square', (_, setting, places) => {
  expect(place(setting)).toEqual({ places, displaced: 0, unplaced: 0 })
})

/**
 * Covers columns and rows 9 to 10, and so the default anchor too.
 */
const table = token({ id: 'table', column: 9, row: 9, ...large })

test('whoever finds the place taken gets the next free one, and nobody is set down behind a wall', () => {
  expect(place({ tokens: group(1), others: [table] })).toMatchObject({ places: '11,9', displaced: 1 })
  // Right beside the square, from top to bottom.
  const wall = { a: { x: 0.55, y: 0 }, b: { x: 0.55, y: 1 }, blocksMovement: true }
  const line: Setting = { tokens: group(3), formation: { shape: 'line' } }
  // 0.55 of 20 columns is 11, the left edge of column 11. The third in line would stand at 11,10,
  // behind the wall, and goes to 10,9 instead.
  expect(place({ ...line, walls: [wall] })).toMatchObject({ places: '9,10 10,10 10,9', displaced: 1 })
  for (const harmless of [{ open: true }, { blocksMovement: false }])
    expect(place({ ...line, walls: [{ ...wall, ...harmless }] })).toMatchObject({ displaced: 0 })
  // Around the corner, three of the cluster's four squares lie off the grid, yet all four tokens
  // count as displaced.
  expect(place({ tokens: group(4), anchor: { column: 0, row: 0 } })).toMatchObject({ displaced: 4, unplaced: 0 })
  // Fills every square but the last, 19,19.
  const crowd = group(399).map((one, index) => ({ ...one, column: index % 20, row: Math.floor(index / 20) }))
  expect(place({ tokens: group(2), others: crowd })).toEqual({ places: '19,19', displaced: 1, unplaced: 1 })
})

test('a closed room without room for everybody is soon searched', () => {
  const room = [
    [0.45, 0.45, 0.6, 0.45],
    [0.6, 0.45, 0.6, 0.6],
    [0.6, 0.6, 0.45, 0.6],
    [0.45, 0.6, 0.45, 0.45],
  ].map(([x1 = 0, y1 = 0, x2 = 0, y2 = 0]) => ({ a: { x: x1, y: y1 }, b: { x: x2, y: y2 }, blocksMovement: true }))
  // The walls enclose columns and rows 9 to 11. Nine of twelve fit, and the others stay unplaced
  // though the grid outside is empty.
  expect(place({ tokens: group(12), walls: room })).toMatchObject({ unplaced: 3 })
})

test('a group that keeps its shape stands on squares again, and tiny ones in their quarters', () => {
  const tokens = [
    token({ id: 'a', column: 2, row: 2, offsetX: 0.3 }),
    token({ id: 'b', column: 4, row: 3, ...large }),
    token({ id: 'c', column: 3, row: 2, footprint: 0.25, offsetX: 0.25, offsetY: 0.25 }),
  ]
  // The first token goes from 2,2 to 10,5, so everybody moves by 8 and 3. Its own offset of 0.3 is
  // dropped, while the tiny one keeps its quarter.
  const { tokens: moved } = sameShapePlacement(grid, tokens, { column: 10, row: 5 })
  expect(moved.map(({ column, row, offsetX, offsetY }) => [column, row, offsetX, offsetY])).toEqual([
    [10, 5, undefined, undefined],
    [12, 6, undefined, undefined],
    [11, 5, 0.25, 0.25],
  ])
  const [tiny] = formationPlacement({
    grid,
    others: [],
    tokens: tokens.slice(2),
    anchor: { column: 0, row: 0 },
    formation: defaultFormation,
    walls: [],
  }).tokens
  expect(tiny).toMatchObject({ column: 0, row: 0, offsetX: -0.25, offsetY: -0.25 })
})

// The large token at 5,2 has its middle where columns 5 and 6 and rows 2 and 3 meet. The upper
// left quarter of 6,3 touches that point.
test.each([
  ['grows where it stands', { column: 3, row: 4 }, { sizeClass: 'large' }, { column: 3, row: 4, anchor: 'corner' }],
  ['is kept inside', { column: 19, row: 4 }, { sizeClass: 'large' }, { column: 18, row: 4 }],
  ['shrinks into a quarter of the middle', { column: 5, row: 2, ...large }, { sizeClass: 'tiny' }, tinyAt(6, 3)],
  ['has its own size again', { column: 5, row: 2, ...large, footprint: 3 }, { sizeClass: 'large' }, large],
  ['has no size of its own any more', { column: 5, row: 2, footprint: 3, anchor: 'corner' }, {}, { column: 5, row: 2 }],
] as const)('a resized token %s', (_, before, size, after) => {
  const resized = resizeToken(token(before), size, grid, [])
  expect(mapTokenSchema.parse(resized)).toMatchObject(after)
  // `toMatchObject` ignores extra fields, so a footprint left over would go unnoticed above.
  expect(resized.footprint).toBeUndefined()
})

test.each([
  // As walls are drawn by hand: a hair beside the grid's line.
  ['to the left', [{ a: { x: 0.1995, y: 0 }, b: { x: 0.1995, y: 1 } }], { column: 2, row: 4 }],
  ['up', [{ a: { x: 0, y: 0.25 }, b: { x: 1, y: 0.25 } }], { column: 3, row: 3 }],
])('who grows beside a wall grows %s, and sees nothing behind it', (_, walls, place) => {
  // 0.1995 of 20 columns is 3.99, just inside the token's own square. Growing to the right would
  // take it across the wall, so it takes column 2 as well.
  const drawn = walls.map((wall) => mapWallSchema.parse({ id: 'w', ...wall }))
  expect(resizeToken(token({ column: 3, row: 4 }), { sizeClass: 'large' }, grid, drawn)).toMatchObject(place)
})

/**
 * Has to stay a function declaration: the table of cases above calls it while the module is still
 * loading.
 */
function tinyAt(column: number, row: number) {
  return { column, row, offsetX: -0.25, offsetY: -0.25 }
}
