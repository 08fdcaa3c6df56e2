/*
 * Checks how routes on a map are measured in tenths of a mile, timed in minutes and laid out over
 * days, and how tapped or typed waypoints become points or squares. The fixtures share one row of
 * points across the picture, so lengths can be worked out by hand. A scale bar and a mile grid
 * give the same points different lengths, which shows which of them was used.
 */
import { expect, test } from 'vitest'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import {
  formatWaypointText,
  journeyDayPlan,
  legDayRange,
  legIndexAt,
  measureJourneyRoute,
  parseWaypointText,
  pointAlongLegs,
  routeLegDeciMiles,
  snapRoutePoint,
  timeOfDayText,
  travelMinutes,
} from './measure.ts'

const at = (x: number, y = 0) => ({ x, y })
const scale = { a: at(0), b: at(0.4), distance: 20, unit: 'mi', aspect: 1 } as const
/** Squares of a mile. */
const grid = mapGridSchema.parse({ columns: 10, rows: 10, feetPerTile: 5280, diagonal: 'alternating' })

test('a leg is as long as the scale bar says, on wide pictures too', () => {
  // The leg spans 0.2 of the width, half the 0.4 bar of 20 miles: 10 miles. Aspect stretches bar
  // and leg alike, so it cancels out.
  for (const aspect of [1, 2])
    expect(routeLegDeciMiles({ kind: 'scale', scale: { ...scale, aspect } }, [at(0.1), at(0.3)])).toEqual([100])
  const shorter = { kind: 'scale', scale: { ...scale, distance: 0.4 } } as const
  // Each leg is rounded by itself: 0.04 miles is 0.4 tenths and drops to 0, 0.05 is half a tenth
  // and goes up to 1.
  expect(routeLegDeciMiles(shorter, [at(0), at(0.04), at(0.09)])).toEqual([0, 1])
})

test('on a grid, diagonals are counted over the whole route, which may not leave it', () => {
  const steps = [0.05, 0.15, 0.25, 0.35].map((share) => at(share, share))
  // Alternating diagonals cost 1, 2, 1 squares. The carry passes from leg to leg; restarting it at
  // each waypoint would give 10 each time.
  expect(routeLegDeciMiles({ kind: 'grid', grid }, steps)).toEqual([10, 20, 10])
  const half = { ...grid, width: 0.5 }
  // A point on the far edge counts as column 9, not 10, hence nine squares.
  expect(routeLegDeciMiles({ kind: 'grid', grid: half }, [at(0.01), at(0.5)])).toEqual([90])
  expect(() => routeLegDeciMiles({ kind: 'grid', grid: half }, [at(0), at(0.501)])).toThrow('inside the map')
})

test('a grid holds over a scale bar, and the fingerprint tells which it was', () => {
  const route = { points: [at(0.05), at(0.25)], pace: { milesPerDay: 24 }, forcedMarchHours: 0 }
  const [onGrid, byBar] = [measureJourneyRoute({ grid, scale }, route), measureJourneyRoute({ scale }, route)]
  expect([onGrid.legDeciMiles, byBar.legDeciMiles]).toEqual([[20], [100]])
  expect(onGrid.fingerprint).not.toBe(byBar.fingerprint)
  expect(() => measureJourneyRoute({}, route)).toThrow("Set the map's scale")
  // Both points fall in the first square, so the length is 0 despite the gap between them.
  expect(() => measureJourneyRoute({ grid }, { ...route, points: [at(0.01), at(0.02)] })).toThrow('some distance')
})

// Minutes are tenths × 1152 / (pace × (8 + extra hours)), rounded up: 240 × 1152 / (24 × 16) =
// 720.
test.each([
  [240, 24, 0, 1440],
  [240, 24, 8, 720],
  [241, 24, 0, 1446],
  [1, 24, 0, 6],
  [99_000_000_000, 7, 1, 1_810_285_714_286],
])('%i tenths of a mile at %i miles a day and %i more hours take %i minutes', (deci, pace, hours, minutes) => {
  expect(travelMinutes(deci, pace, hours)).toBe(minutes)
})

test.each([
  [0.5, 24, 0, 'Route distance'],
  [1, 24.5, 0, 'Pace'],
  [1, 24, 9, 'Forced march'],
])('a journey of %d at %d miles and %i hours is refused', (deci, pace, hours, sentence) => {
  expect(() => travelMinutes(deci, pace, hours)).toThrow(sentence)
})

test('on a waypoint one has the leg ahead', () => {
  const points = [at(0), at(0.5), at(1)]
  // The point may end the first leg, but the index must pass on to the next, so one compares with
  // <= and the other with <.
  expect([pointAlongLegs(points, [10, 10], 0.5), legIndexAt([10, 10], 0.5)]).toEqual([at(0.5), 1])
  expect([pointAlongLegs(points, [10, 10], 1), legIndexAt([10, 10], 1)]).toEqual([at(1), 1])
  // Without any length the last point stands in, and a leg of length 0 is never the one ahead.
  expect([pointAlongLegs(points, [0, 0], 0.3), legIndexAt([0, 7], 0)]).toEqual([at(1), 1])
})

test('a journey is told day by day', () => {
  const days = journeyDayPlan([180, 180], 2160, 0, 2160, 10)
  expect(days).toEqual([
    { day: 10, deci: 240, legs: [0, 1] },
    { day: 11, deci: 120, legs: [1], arrivalMinute: 720 },
  ])
  // Numbering starts at the stretch's own first day, while the arrival still follows from the
  // whole duration.
  expect(journeyDayPlan([180, 180], 2160, 1440, 2160, 10)).toEqual([{ ...days[1], day: 10 }])
  // The first leg ends exactly with day 1, so the second starts on day 2; its 48 miles last
  // through day 3.
  expect([0, 1].map((leg) => legDayRange([240, 480], leg, 24))).toEqual([
    { startDay: 1, endDay: 1 },
    { startDay: 2, endDay: 3 },
  ])
  expect([0, 30, 690, 750, 1440].map(timeOfDayText)).toEqual([
    'about midnight',
    'about 1 am',
    'about noon',
    'about 1 pm',
    'about midnight',
  ])
})

test('a tapped point takes the nearest place, the later of two as near', () => {
  const anchors = [
    { ...at(0.48), locationId: 'inn' },
    { ...at(0.52), locationId: 'mill' },
  ]
  expect(snapRoutePoint({ anchors }, at(0.5))).toEqual({ ...at(0.52), locationId: 'mill' })
  // The tap is first clamped onto the picture, then lies 0.08 from the mill, beyond the snap
  // radius of 0.035.
  expect(snapRoutePoint({ anchors }, at(0.6, -1))).toEqual(at(0.6))
  const onGrid = snapRoutePoint({ anchors, grid }, at(0.5))
  expect(onGrid).toMatchObject({ locationId: 'mill' })
  // The mill at 0.52 lies in column 5, whose middle is 0.55.
  expect([onGrid.x, onGrid.y].map((part) => part.toFixed(2))).toEqual(['0.55', '0.05'])
  const pin = (id: string, x: number, visibility: 'party' | 'dm') =>
    ({ ...at(x), id, record: { kind: 'location', id }, visibility }) as const
  const pinned = { anchors, connected: { links: [], placements: [pin('mill', 0.6, 'party'), pin('lair', 0.7, 'dm')] } }
  expect(
    [0.5, 0.6, 0.7].map((x) => snapRoutePoint(pinned, at(x)).locationId),
    'a place stands where its own pin is, and nobody reads of the DM’s secret ones',
  ).toEqual(['inn', 'mill', undefined])
  // A thumb finds the town's square, and hardly its very point.
  expect([0.59, 0.61].map((x) => snapRoutePoint({ anchors, grid }, at(x)).locationId)).toEqual(['mill', undefined])
})

test('waypoints can be typed', () => {
  const squares = parseWaypointText(' 1 , 2;10,10 ', grid)
  expect([squares, formatWaypointText(squares)]).toEqual([
    [
      { column: 0, row: 1 },
      { column: 9, row: 9 },
    ],
    '1,2; 10,10',
  ])
  // The last semicolon leaves an empty piece, which is refused; only a wholly blank text means no
  // waypoints.
  expect(() => parseWaypointText('1,2;', grid)).toThrow('Enter waypoints')
  expect(() => parseWaypointText('0,2', grid)).toThrow('outside the grid')
})
