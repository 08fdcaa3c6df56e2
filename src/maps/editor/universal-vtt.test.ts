/*
 * Checks the Universal VTT reader with small made-up exports: what it places on the picture, what
 * it leaves out with a warning and what it refuses. `read` lays a test's fields over one valid
 * `file` and hands out countable ids, so a test states only what differs. The clipping of segments
 * is also tested alone, in shares of the image from 0 to 1.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { clipSegmentToImage, readUniversalVtt } from './universal-vtt.ts'

const at = (x: number, y: number) => ({ x, y })

/**
 * Only the first letters are looked at to tell the type, so these needn't be whole pictures; their
 * length must still be a multiple of four.
 */
const png = 'iVBORw0KGgoAAAAN'
const webp = 'UklGRiQAAABXRUJQVlA4IA=='

/** Ten by five squares whose first one lies at 100, 200. */
const file = {
  format: 0.3,
  resolution: { map_origin: at(100, 200), map_size: at(10, 5), pixels_per_grid: 70 },
  image: png,
}

/**
 * Fields replace whole top-level entries, without merging deeper. The count starts anew with each
 * call, so ids show the order in which walls and lights were kept.
 */
function read(fields: object = {}) {
  let count = 0
  return readUniversalVtt(JSON.stringify({ ...file, ...fields }), () => `id${(count += 1)}`)
}

/**
 * Repeats the origin, because a new `resolution` replaces the old one altogether.
 */
const sized = (x: number, y: number, pixels: number) => ({
  resolution: { ...file.resolution, map_size: at(x, y), pixels_per_grid: pixels },
})

// Three things count as outside: the segment that runs down to 210 and is cut at the lower edge,
// the one from 0, 0 to 1, 1, and the light at 99. The line between two equal points vanishes
// uncounted. What is dropped uses up no id, so the first light is `id6`.
test('walls, objects, doors and lights stand where the picture shows them', () => {
  const { settings, grid, warnings, ...picture } = read({
    image: webp,
    line_of_sight: [
      [at(101, 201), at(105, 201), at(105, 210)],
      [at(0, 0), at(1, 1)],
      [at(101, 201), at(101, 201)],
    ],
    objects_line_of_sight: [[at(102, 202), at(103, 202)]],
    portals: [
      { bounds: [at(100, 200), at(100, 201)], closed: false, freestanding: true },
      { bounds: [at(110, 200), at(110, 205)], closed: true },
    ],
    lights: [
      { position: at(105, 202.5), range: 3, color: 'ffEE8811', intensity: 0 },
      { position: at(99, 200), range: 3, color: 'ffffff' },
    ],
    environment: { baked_lighting: true },
    software: 'anything',
    tokens: [],
  })
  expect(picture).toEqual({ image: webp, mime: 'image/webp', width: 700, height: 350 })
  expect(grid).toMatchObject({ columns: 10, rows: 5, feetPerTile: 5, diagonal: 'euclidean', x: 0, width: 1 })
  const solid = { open: false, blocksSight: true, blocksMovement: true }
  expect(settings.walls).toEqual([
    { ...solid, id: 'id1', kind: 'wall', a: at(0.1, 0.2), b: at(0.5, 0.2) },
    { ...solid, id: 'id2', kind: 'wall', a: at(0.5, 0.2), b: at(0.5, 1) },
    { ...solid, id: 'id3', kind: 'window', a: at(0.2, 0.4), b: at(0.3, 0.4), blocksSight: false },
    { ...solid, id: 'id4', kind: 'door', a: at(0, 0), b: at(0, 0.2), open: true },
    { ...solid, id: 'id5', kind: 'door', a: at(1, 0), b: at(1, 1) },
  ])
  expect(settings.lights).toEqual([{ id: 'id6', at: at(0.5, 0.5), radiusFeet: 15, color: '#EE8811', visible: false }])
  expect(settings).toMatchObject({ fog: { enabled: true, base: 'concealed', shapes: [] }, vision: 'off' })
  // The reader adds walls and lights after its own parsing of the settings; this shows that they
  // fit the schema too and lack no default.
  expect(parseOrRefuse(tabletopSettingsSchema, settings)).toEqual(settings)
  // The first two words are enough to pin down which warnings come, and in which order.
  expect(warnings.map((warning) => warning.split(' ').slice(0, 2).join(' '))).toEqual([
    '3 outside-image',
    'Object outlines',
    'Light radius/color',
    'Lighting is',
    'Additional exporter',
    'Imported maps',
  ])
})

// 200 squares of 40 pixels make 8000 a side, which is exactly 64 million pixels. An `environment`
// without baked lighting adds no warning.
test('the largest picture is read, and a plain one only needs to be looked at', () => {
  expect(read({ ...sized(200, 200, 40), environment: { ambient_light: 'ffffffff' } })).toMatchObject({
    width: 8000,
    height: 8000,
    warnings: [expect.stringMatching(/^Imported maps/)],
  })
  // A square needn't be whole pixels wide.
  expect(read(sized(7, 7, 61 / 7))).toMatchObject({ width: 61, height: 61 })
})

// The four left out are the line with a broken point, the portal without bounds and the lights
// with a missing or negative range. A line of one point or none is readable but makes no wall, and
// a light without a colour becomes white.
test('walls, doors and lights of which the file says too little don’t keep the others out', () => {
  const line = [at(101, 201), at(102, 202)]
  const light = { position: at(105, 202), range: 3, color: '#ffEE8811', intensity: 7 }
  const { settings, warnings } = read({
    line_of_sight: [[at(101, 201)], [], line, [at(101, 201), { x: 'left' }]],
    portals: [{ bounds: line }, { closed: true }],
    lights: [{ ...light, range: undefined }, { ...light, range: -1 }, light, { ...light, color: undefined }],
    environment: null,
  })
  expect(settings.walls.map(({ kind, open }) => [kind, open])).toEqual([
    ['wall', false],
    ['door', false],
  ])
  expect(settings.lights.map(({ color, visible }) => [color, visible])).toEqual([
    ['#EE8811', true],
    ['#ffffff', true],
  ])
  expect(warnings[0]).toMatch(/^Left out: 4 walls, doors or lights/)
})

const unsupported = /^Unsupported map interchange/
const line = [at(101, 201), at(102, 202)]

// The JPEG and the drawing are proper base64, so they pass the schema and fail only when their
// type is told. 200 squares of 41 pixels are 8200, just over the edge limit. The 1,001 walls keep
// within the limit of each list and exceed only the sum.
test.each<[string, object, RegExp]>([
  ['has a newer format', { format: 0.4 }, unsupported],
  ['has no squares', sized(0, 5, 70), unsupported],
  ['has a number that is none', sized(10, 5, -70), unsupported],
  ['has a picture with line breaks', { image: `${png}\n${png}` }, unsupported],
  ['has the address of a picture', { image: 'https://example.org/map.png' }, unsupported],
  ['has a JPEG', { image: '/9j/4AAQSkZJRgAB' }, /^Universal VTT requires an embedded PNG or WebP/],
  ['has a drawing', { image: btoa('<svg xmlns="x" />') }, /URLs and SVG are not imported/],
  ['is too large a picture', sized(200, 200, 41), /exceeds 8192 pixels per edge or 64 megapixels/],
  [
    'has 1,001 walls',
    { line_of_sight: Array.from({ length: 1000 }, () => line), portals: [{ bounds: line, closed: true }] },
    /more than 1,000 wall/,
  ],
])('a file that %s is refused in words', (_what, fields, sentence) => {
  expect(() => read(fields)).toThrow(sentence)
})

// `null` is valid JSON, so it gets past the parser and is refused by the schema instead.
test('what is no such file at all is refused', () => {
  expect(() => readUniversalVtt('{"format": 0.3', String)).toThrow('This map is not valid Universal VTT JSON.')
  expect(() => readUniversalVtt('null', String)).toThrow(unsupported)
})

// The corner case enters the image's width at two thirds of the way but has left its height at one
// third, so nothing remains. A point inside is returned as it is; dropping it is left to the
// caller.
test.each([
  ['lies inside', at(0.2, 0.2), at(0.4, 0.8), [at(0.2, 0.2), at(0.4, 0.8)]],
  ['crosses the whole image', at(-1, 0.5), at(3, 0.5), [at(0, 0.5), at(1, 0.5)]],
  ['passes a corner by', at(-1, 0.5), at(0.5, -1), undefined],
  ['runs beside the image', at(-0.1, 0), at(-0.1, 1), undefined],
  ['is a point', at(0.5, 0.5), at(0.5, 0.5), [at(0.5, 0.5), at(0.5, 0.5)]],
])('of a segment that %s, what is on the image stays', (_where, a, b, clipped) => {
  expect(clipSegmentToImage(a, b)).toEqual(clipped)
})
