/*
 * Checks what becomes of anchors, grid, scale and settings when a map gets another picture. No
 * `lastPicture` is given here, so rows are fitted to the new proportions unless a scene brings its
 * own grid.
 */
import { expect, test } from 'vitest'
import { mapRecord } from '#model/testing/campaign.ts'
import { withNewPicture } from './new-picture.ts'
import { readUniversalVtt } from './universal-vtt.ts'

const at = (x: number, y: number) => ({ x, y })
const media = { id: 'new', sha256: 'a'.repeat(64), mime: 'image/png', width: 300, height: 100 } as const
const picture = { image: 'data:image/webp;base64,AAAA', media }

/**
 * Without media, the old proportions come from the grid: 30 × 20 squares make 1.5. On a picture of
 * 300 × 100 there is room for 20 × 1.5 / 3 = 10 rows.
 */
const map = mapRecord('map', {
  name: 'Vale',
  anchors: [{ ...at(0.5, 0.5), locationId: 'town' }],
  markers: [{ ...at(0.1, 0.1), id: 'flag', label: 'Here', description: '', visibility: 'dm' }],
  grid: { columns: 30, rows: 20 },
  scale: { a: at(0, 0), b: at(1, 0), distance: 30, unit: 'mi', aspect: 1 },
  tabletop: { unitLabel: 'm', frames: [{ id: 'old', audience: 'party', revision: 0, media }] },
})

test('a new picture brings its own proportions, and takes only what stood on the old one', () => {
  const { tabletop, ...changed } = withNewPicture(map, picture)
  const { tabletop: _, ...kept } = map
  // Its squares are as square as before.
  const grid = { ...map.grid, rows: 10 }
  expect(changed).toEqual({ ...kept, image: picture.image, anchors: [], grid, scale: { ...map.scale, aspect: 3 } })
  expect(tabletop).toMatchObject({ unitLabel: 'm', frames: [], media })
})

// At 600 × 430 there is room for 21.5 rows, so 21 remain and cover 21 / 21.5 = 0.977 of the
// height. At 605 × 400 the room differs by less than one percent, and the grid stays as it is.
test.each([
  [
    { width: 900, height: 300 },
    { rows: 10, height: 1 },
  ],
  // A strip below them is too narrow for another row.
  [
    { width: 600, height: 430 },
    { rows: 21, height: expect.closeTo(0.977, 3) },
  ],
  [
    { width: 605, height: 400 },
    { rows: 20, height: 1 },
  ],
])('of a picture of %o, squares fill the height', (size, rows) => {
  expect(withNewPicture(map, { ...picture, media: { ...media, ...size } }).grid).toMatchObject(rows)
})

test('a scene from another program is a battle map that nobody but the DM sees', () => {
  const resolution = { map_origin: at(0, 0), map_size: at(3, 1), pixels_per_grid: 100 }
  const scene = readUniversalVtt(JSON.stringify({ format: 0.2, resolution, image: 'iVBORw0K' }), String)
  const changed = withNewPicture(map, picture, { scene })
  expect(changed).toMatchObject({ visible: false, type: 'battle', grid: { columns: 3, rows: 1 }, markers: map.markers })
  expect(changed.tabletop).toEqual({ ...scene.settings, media })
})
