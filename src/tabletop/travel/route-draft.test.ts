/*
 * Checks that chosen terrain follows its leg while waypoints come and go, and that a tap finds its
 * place in the route. Routes are built through the same functions that the planner's drafts use,
 * and read back through `legTerrain`, which fills legs without a choice.
 */
import { expect, test } from 'vitest'
import type { JourneyLeg, RoutePoint } from '#model/records/party/journey.ts'
import {
  emptyRoute,
  insertWaypoint,
  legTerrain,
  placeInRoute,
  removeWaypoint,
  type RouteDraft,
  setTerrain,
} from './route-draft.ts'

const at = (x: number, locationId?: string): RoutePoint => ({ x, y: 0.5, ...(locationId && { locationId }) })
const river: JourneyLeg = { environment: 'River' }
const sea: JourneyLeg = { environment: 'Sea' }
const land = (route: RouteDraft) => legTerrain(route).map(({ environment }) => environment)

test('the land stays with its leg, whatever comes between', () => {
  const drawn = [at(0.1, 'oak'), at(0.5), at(0.9)].reduce(
    (route, point, index) => insertWaypoint(route, point, index),
    emptyRoute,
  )
  expect(land(drawn)).toEqual(['Wilderness', 'Wilderness'])
  const named = setTerrain(setTerrain(drawn, 0, river), 1, sea)
  const split = insertWaypoint(named, at(0.3), 1)
  expect(land(split)).toEqual(['River', 'River', 'Sea'])
  expect(land(removeWaypoint(split, 2))).toEqual(['River', 'River'])
  expect(land(removeWaypoint(split, 0))).toEqual(['River', 'Sea'])
  expect(land(insertWaypoint(split, at(0), 0))).toEqual(['Wilderness', 'River', 'River', 'Sea'])
  // Removing the last waypoint leaves its leg's entry behind, so a new last point gets "Sea"
  // again.
  expect(land(insertWaypoint(removeWaypoint(split, 3), at(0.8), 3))).toEqual(['River', 'River', 'Sea'])
  // Both ends are places, hence the road.
  expect(land({ waypoints: [at(0, 'oak'), at(1, 'port')], terrain: [] })).toEqual(['Roads'])
})

test.each([
  ['on the first leg', { x: 50, y: 10 }, 1],
  ['on the second one', { x: 100, y: 60 }, 2],
  ['close to a waypoint', { x: 5, y: 0 }, 3],
  ['beside every leg', { x: 50, y: 15 }, 3],
])('a tap %s is a waypoint there', (_, tap, place) => {
  // Legs reach 14 units: 10 beside counts, 15 doesn't. At x 5 the share is 0.05, under the 0.08
  // needed.
  const corner = [
    { x: 0, y: 0 },
    { x: 100, y: 0 },
    { x: 100, y: 100 },
  ]
  expect(placeInRoute(corner, tap)).toBe(place)
})
