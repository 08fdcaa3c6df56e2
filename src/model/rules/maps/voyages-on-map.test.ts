/*
 * Checks, for one ship in five states of its voyages, that the map shows at most one route and one
 * ship for it. Each row feeds its voyages into a table and compares the routes, the ship entries
 * and the spot of the ship's property, which must agree.
 */
import { expect, test } from 'vitest'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { chart, coast } from '../../testing/sea-chart.ts'
import { gull, voyage } from '../../testing/ship.ts'
import { mapRecordEntries, voyagesOnMap } from './map-record-entries.ts'
import { recordSpots } from './record-spots.ts'

const mapRoute = {
  mapId: 'chart',
  grid: chart.grid ?? expect.unreachable(),
  points: [
    { column: 0, row: 0 },
    { column: 9, row: 0 },
  ],
}
/**
 * The voyages differ only by what is spread over this one, so a full trip is 1440 minutes and 720
 * is half of it.
 */
const there = { ...voyage, id: 'there', mapRoute, elapsedMinutes: 1440, status: 'arrived' } as const
const back = { ...there, id: 'back', originId: 'mill', destinationId: 'docks' } as const
const halfway = { ...there, id: 'next', elapsedMinutes: 720 } as const

test.each<[string, Voyage[], ways: string[], ships: string[]]>([
  ['has left the port of its voyage', [there], [], []],
  ['has come back', [there, back], ['back'], ['voyage-back']],
  ['may sail again', [there, back, { ...halfway, elapsedMinutes: 0, status: 'proposed' }], ['next'], []],
  ['is under way', [there, back, { ...halfway, status: 'active' }], ['next'], ['voyage-next']],
  ['was told to stay', [{ ...halfway, status: 'denied' }], [], []],
])('a ship in the docks that %s is on the map once at most', (_, voyages, ways, ships) => {
  // The ship is the same in each row; only its voyages change.
  const table = coast({ fleet: { vessels: [gull], voyages } })
  expect(voyagesOnMap(table, chart).map(({ id }) => id)).toEqual(ways)
  const dm = { role: 'dm', purseIds: [] } as const
  const entries = mapRecordEntries(table, chart, dm)
  // A ship entry is named after its voyage, as in "voyage-back". A proposed voyage has a route but
  // no ship entry yet.
  expect(entries.flatMap(({ kind, id }) => (kind === 'Ship' ? id : []))).toEqual(ships)
  // Its property is looked for at sea then, and else around its port.
  const [spot] = recordSpots(table, { kind: 'property', id: 'gull' }, dm)
  // The spot is exact just in the rows that expect a ship on the map.
  expect(spot?.exact).toBe(ships.length > 0)
})
