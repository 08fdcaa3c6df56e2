/*
 * Compares the picture made for a player with the visibility rule, pixel by pixel. A browser page
 * renders a plain white map for a scene and reports which pixels are still there, while the test
 * process asks isPointVisible about the centre of each one. The first scene is a fixed one with
 * degenerate fog shapes, and the others come from a seeded generator, so a failing round can be
 * repeated. Disagreement is tolerated just along thin rims.
 */
import { expect, test } from 'vitest'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { isPointVisible, type VisionSource } from '#model/rules/maps/sight.ts'
import { Chance } from '#model/testing/random/chance.ts'
import { someFogShape } from '#model/testing/random/fog-shapes.ts'
import type { renderPlayerView } from '#maps/sight/render-player-view.ts'
import { openModule } from './open-module.ts'

const [width, height] = [360, 240]

function someScene(chance: Chance) {
  // The length is drawn first and then the items in turn. The order of draws decides the scene, so
  // a draw added or moved here changes the scenes that follow it under the same seed.
  const some = <T>(most: number, make: (index: number) => T) =>
    Array.from({ length: chance.below(most) }, (_, at) => make(at))
  const point = (): MapPoint => ({ x: chance.below(1000) / 1000, y: chance.below(1000) / 1000 })
  const corner = (): MapPoint => ({ x: chance.below(13) / 12, y: chance.below(9) / 8 })
  const feet = () => 5 + chance.below(60)
  const tabletop = tabletopSettingsSchema.parse({
    vision: chance.below(5) ? 'party' : 'off',
    ambientLight: chance.below(2) === 0,
    fog: {
      enabled: chance.below(3) > 0,
      base: chance.pick(['concealed', 'revealed']),
      shapes: some(12, (index) => someFogShape(chance, `shape-${index}`)),
    },
    // On the grid's lines, where rooms are, and anywhere.
    walls: some(30, (index) => {
      // The way of choosing is drawn once per wall, so both ends lie on grid lines or both lie
      // anywhere.
      const [place, open] = [chance.below(2) ? corner : point, chance.below(9) === 0]
      return { id: `wall-${index}`, a: place(), b: place(), open }
    }),
    lights: some(5, (index) => ({ id: `light-${index}`, at: point(), radiusFeet: feet(), color: '#ffffff' })),
  })
  const sources = some(4, (): VisionSource => {
    // Half of the sources get a factor of 0 and so have no darkvision at all.
    return { point: point(), rangeFeet: feet(), darkvisionFeet: chance.below(2) * feet() }
  })
  return { map: { grid: mapGridSchema.parse({ columns: 24, rows: 16 }), tabletop }, sources }
}

/** What a tap leaves, and a hand that moved back to where it began. */
const taps = {
  map: {
    grid: mapGridSchema.parse({ columns: 24, rows: 16 }),
    tabletop: tabletopSettingsSchema.parse({
      fog: {
        enabled: true,
        shapes: [
          { id: 'dot', kind: 'brush', reveal: true, points: [{ x: 0.25, y: 0.5 }], radius: 0.2 },
          { id: 'hole', kind: 'brush', reveal: false, points: Array(2).fill({ x: 0.25, y: 0.5 }), radius: 0.1 },
          { id: 'none', kind: 'rectangle', reveal: true, a: { x: 0.75, y: 0.5 }, b: { x: 0.75, y: 0.5 } },
        ],
      },
    }),
  },
  sources: [],
}

test('a player’s picture shows what the rules let them see, and nothing else', async () => {
  const { page, module } = await openModule<{ renderPlayerView: typeof renderPlayerView }>(
    'src/maps/sight/render-player-view.ts',
  )
  const chance = new Chance(7)
  for (let round = 0; round < 24; round += 1) {
    // Round 0 takes the fixed scene, which has no sources and leaves the generator untouched.
    const { map, sources } = round ? someScene(chance) : taps
    const size = { width, height }
    const pixels = await page.evaluate(
      async ([{ renderPlayerView: render }, scene, { width: across, height: down }]) => {
        // White and opaque all over, so a transparent pixel in the result can come from nothing
        // but the rendering.
        const read = async () => {
          const canvas = new OffscreenCanvas(across, down)
          const brush = canvas.getContext('2d')
          if (brush) brush.fillStyle = '#fff'
          brush?.fillRect(0, 0, across, down)
          return canvas.convertToBlob()
        }
        const { manifest, parts } = await render({ name: 'white', read }, scene.map, scene.sources)
        const file = await fetch(`data:${manifest.mime};base64,${parts.map(({ base64 }) => base64).join('')}`)
        const brush = new OffscreenCanvas(across, down).getContext('2d')
        brush?.drawImage(await createImageBitmap(await file.blob()), 0, 0)
        const { data = [] } = brush?.getImageData(0, 0, across, down) ?? {}
        // The fourth byte of a pixel is its alpha, and just 0 counts as hidden: a half-covered
        // pixel is still '#'. One character for each pixel keeps the answer from the page small.
        return Array.from({ length: across * down }, (_, at) => (data[at * 4 + 3] === 0 ? '.' : '#')).join('')
      },
      [module, { map, sources }, size] as const,
    )
    const isSeen = (x: number, y: number) =>
      isPointVisible({ x: x / width, y: y / height }, map.tabletop, map.grid, sources)
    // Index 725 is column 5 of row 2 at a width of 360, and its centre is (5.5, 2.5).
    const seen = Array.from({ length: width * height }, (_, at) =>
      isSeen((at % width) + 0.5, Math.floor(at / width) + 0.5),
    )
    const isRight = seen.map((each, at) => each === (pixels[at] === '#'))
    /** Soft edges count as covered, and a wall seen from its end hides a thin line: no more than that may differ. */
    const isRim = (at: number) =>
      [-2, -1, 0, 1, 2].some((down) => [-2, -1, 0, 1, 2].some((across) => isRight[at + across + down * width]))
    const wrong = isRight.flatMap((right, at) => (right || isRim(at) ? [] : [[at % width, Math.floor(at / width)]]))
    // The round stands on both sides so that a failure names its scene.
    expect({ round, wrong }).toEqual({ round, wrong: [] })
  }
})
