/*
 * Checks that ownPoint prefers a ship's point on its voyage to the place of the player's group.
 */
import { expect, test } from 'vitest'
import { player } from '#model/testing/campaign.ts'
import { chart, coast } from '#model/testing/sea-chart.ts'
import { gull, voyage } from '#model/testing/ship.ts'
import { ownPoint } from './party-on-map.ts'

test('a map opens where a player’s own people are: on their ship’s way, or with their group', () => {
  const points = [0, 9].map((column) => ({ column, row: 0 }))
  const mapRoute = { mapId: chart.id, grid: chart.grid ?? expect.fail('The chart has a grid.'), points }
  const crossing = { ...voyage, status: 'active', elapsedMinutes: 720, mapRoute } as const
  const table = coast({ vessel: { ...gull, mode: 'sailing' }, fleet: { voyages: [crossing] } })
  // Ana's group has a ship with a voyage on this chart, so that voyage's point counts; Ben gets
  // his group's place.
  expect(ownPoint(table, chart, player('ana'))?.x).toBeCloseTo(0.5)
  expect(ownPoint(table, chart, player('ben'))).toEqual({ x: 0.05, y: 0.05 })
})
