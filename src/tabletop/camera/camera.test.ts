/*
 * Checks the arithmetic between points of the map, given as fractions of its picture, and pixels
 * on screen. The tests build a view with `roomFor` and ask `camera.ts` for a camera. The first
 * look is compared number by number; elsewhere the camera is put into a copy of the view, and
 * `toScreen` tells where points land.
 */
import { expect, test } from 'vitest'
import { Chance } from '#model/testing/random/chance.ts'
import {
  afterResize,
  cameraFor,
  currentView,
  fitBesidePanel,
  fitMapView,
  fitPointsInView,
  fittedSize,
  fromScreen,
  type MapViewState,
  maxScale,
  minScale,
  pinch,
  type ScreenPoint,
  type Size,
  toScreen,
} from './camera.ts'

const roomFor = (viewport: Size, ratio: number): MapViewState => ({
  camera: { x: 0, y: 0, scale: 1 },
  viewport,
  fitted: fittedSize(viewport, ratio),
})

const windows: readonly Size[] = [
  { width: 1280, height: 800 },
  { width: 360, height: 640 },
  { width: 640, height: 360 },
  { width: 900, height: 1100 },
]

const anyWindow = (chance: Chance) => chance.pick(windows) ?? { width: 500, height: 500 }

function near(a: ScreenPoint, b: ScreenPoint): void {
  expect(Math.hypot(a.x - b.x, a.y - b.y)).toBeLessThan(1)
}

test('whatever the window and the fingers do, what is looked at stays where it is', () => {
  const chance = new Chance(9)
  for (const ratio of [0.4, 1, 1.5, 3]) {
    const first = roomFor(anyWindow(chance), ratio)
    let view = { ...first, camera: fitMapView(first, { x: 0.7, y: 0.2 }) }
    for (let turn = 0; turn < 500; turn += 1) {
      const { width, height } = view.viewport
      if (chance.below(4) > 0) {
        const at = { x: chance.below(width), y: chance.below(height) }
        const under = fromScreen(view, at)
        // From and to are the same place, so this only zooms. It holds at the limits too, since
        // `pinch` moves by the growth after clamping: from scale 6, a ratio of 2 stops at 8 and
        // grows by 8 / 6.
        view = { ...view, camera: pinch(view.camera, (1 + chance.below(300)) / 150, at, at) }
        near(toScreen(view, under), at)
      } else {
        const centre = currentView(view)
        const viewport = anyWindow(chance)
        view = {
          ...view,
          viewport,
          fitted: fittedSize(viewport, ratio),
          camera: afterResize(view, viewport, fittedSize(viewport, ratio)),
        }
        // A centre far beside the picture is brought nearer.
        if (Math.abs(centre.x) < 5 && Math.abs(centre.y) < 5)
          near(toScreen(view, centre), { x: viewport.width / 2, y: viewport.height / 2 })
      }
      expect(view.camera.scale).toBeGreaterThanOrEqual(minScale)
      expect(view.camera.scale).toBeLessThanOrEqual(maxScale)
    }
  }
})

test('a remembered view shows the same part of the map, as large as it was, in another window', () => {
  const wide = roomFor({ width: 1600, height: 800 }, 2)
  const seen = { ...wide, camera: cameraFor(wide, { x: 0.3, y: 0.6, zoom: 2 }) }
  const remembered = { ...currentView(seen), basis: wide.fitted.width }
  const narrow = roomFor({ width: 800, height: 400 }, 2)
  const again = { ...narrow, camera: cameraFor(narrow, remembered) }
  // Zoom 2 of a picture fitted at 1600 is 3200 pixels wide; fitted at 800, it takes scale 4 to be
  // as wide.
  expect(again.camera.scale).toBe(4)
  near(toScreen(again, { x: 0.3, y: 0.6 }), { x: 400, y: 200 })
})

test.each([
  ['of the window’s shape: whole', { width: 1400, height: 1000 }, 1, { x: 200, y: 0, scale: 1 }],
  [
    'wide, on a phone: twice as large, around the party',
    { width: 400, height: 800 },
    3,
    { x: 0, y: 800 / 2 - 400 / 3, scale: 2 },
  ],
])('the first look at a map %s', (_, viewport, ratio, expected) => {
  // The square fits at 1000 by 1000, and filling the window would take 1.4, the most that still
  // shows the whole. The wide map fits at 400 by 133 and would take 6, which is cut to 2; the
  // focus on its left edge keeps x at 0.
  expect(fitMapView(roomFor(viewport, ratio), { x: 0, y: 0.5 })).toEqual(expected)
})

test('points come out from under a panel, and the map never grows for it', () => {
  const chance = new Chance(3)
  const some = () => ({ x: chance.below(100) / 100, y: chance.below(100) / 100 })
  for (let turn = 0; turn < 200; turn += 1) {
    const view = { ...roomFor({ width: 360, height: 640 }, 1.5), camera: { x: 0, y: 300, scale: 3 } }
    const room = { left: 0, top: 0, right: 360, bottom: 288 }
    const points = [some(), some(), some()]
    // Points that already lie at least 14 pixels inside the room, half the margin, give no camera,
    // and the old one stands.
    const camera = fitPointsInView(view, points, room) ?? view.camera
    expect(camera.scale).toBeLessThanOrEqual(3)
    for (const { x, y } of points.map((point) => toScreen({ ...view, camera }, point)))
      expect(x > 0 && x < room.right && y > 0 && y < room.bottom).toBe(true)
  }
})

test('on a tablet, a way across the map is seen beside the panel in which it is planned', () => {
  const view = roomFor({ width: 652, height: 668 }, 1.6)
  const camera =
    fitBesidePanel(
      view,
      [
        { x: 0.1, y: 0.8 },
        { x: 0.9, y: 0.2 },
      ],
      false,
    ) ?? view.camera
  for (const x of [0.1, 0.9]) {
    // The panel is 336 wide, which leaves 316. Fitting the way with its margins would take scale
    // 0.44, so `minScale` makes it 0.5: the ends land near 28 and 288, inside the room but within
    // the margin of 44.
    const seen = toScreen({ ...view, camera }, { x, y: 0.5 }).x
    expect(seen > 0 && seen < 652 - 336).toBe(true)
  }
})
