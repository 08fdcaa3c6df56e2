/*
 * Tests that the proposed ship configuration passes the fleet schema once a vessel's own fields
 * are added, and that broken fleets are refused with the right sentence. The fixtures sit on the
 * edge of what is allowed, so that one step further fails.
 */
import { expect, test } from 'vitest'
import { defaultShipConfig } from './default-ship-config.ts'
import { readFleet } from './fleet-state.ts'

const config = defaultShipConfig()
const vessel = {
  ...config,
  propertyId: 'gull',
  mode: 'docked',
  facilityId: null,
  installed: [],
  arrearsCopper: 0,
  expenseRemainder: 0,
  dmNotes: '',
}
/**
 * Relies on the order of the proposed components: hull first, then helm.
 */
const [hull, helm] = config.stats.components
const withComponents = (...components: unknown[]) => ({
  vessels: [{ ...vessel, stats: { ...config.stats, components } }],
})

/**
 * The duration is the longest allowed: 3,650 days of 1,440 minutes make 5,256,000.
 */
const voyage = {
  id: 'v1',
  propertyId: 'gull',
  originId: 'port',
  destinationId: 'isle',
  destinationFacilityId: null,
  durationMinutes: 5_256_000,
  elapsedMinutes: 0,
  budgetCopper: 0,
  spentCopper: 0,
  travelExpenseRemainder: 0,
  payerId: 'ana',
  captainId: null,
  crewPurseIds: [],
  status: 'proposed',
  message: '',
  requestedBy: 'ana',
  routeVersion: 1,
  routeNotes: '',
}
/**
 * Squares count from 0, so on ten columns 9 is the last that fits and 10 lies outside.
 */
const over = (column: number) => ({
  mapId: 'sea',
  grid: { columns: 10, rows: 10, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
  points: [
    { column: 0, row: 0 },
    { column, row: 9 },
  ],
})
const aboard = { purseId: 'ana', propertyId: 'gull', returnInParty: true }

// A complete fleet comes back as the same object. A voyage without `travelExpenseRemainder` gets
// 0, which makes it equal to the fixture.
test('the ship proposed for a new one can set sail as it is', () => {
  const fleet = {
    vessels: [vessel],
    facilities: [],
    voyages: [{ ...voyage, mapRoute: over(9) }],
    boarding: [],
    aboard: [aboard],
    work: [],
  }
  expect(readFleet(fleet)).toBe(fleet)
  expect(readFleet({ voyages: [{ ...voyage, travelExpenseRemainder: undefined }] }).voyages).toEqual([voyage])
  expect(readFleet(undefined)).toMatchObject({ vessels: [], work: [] })
})

const oneHull = 'A ship needs one hull and unique component identities.'
// The first two rows share a sentence but break different halves of the rule: two hulls with
// distinct ids, then one hull with a repeated helm id. The hull's maximum is 200 HP, so 201 is one
// too many.
test.each([
  ['a ship with two hulls', withComponents(hull, { ...hull, id: 'second' }), oneHull],
  ['a ship with two parts of one id', withComponents(hull, helm, helm), oneHull],
  [
    'a part with more HP than it can have',
    withComponents({ ...hull, hp: 201 }),
    'Current HP cannot exceed maximum HP.',
  ],
  ['a route off its map', { voyages: [{ ...voyage, mapRoute: over(10) }] }, 'Ship route must fit inside its grid.'],
  ['a voyage of more than ten years', { voyages: [{ ...voyage, durationMinutes: 5_256_001 }] }, 'at most 5256000'],
  ['a character on two ships', { aboard: [aboard, { ...aboard, propertyId: 'tern' }] }, 'Duplicate fleet identities.'],
  ['entries that are no records', { aboard: [null] }, '"aboard" must be a record'],
])('%s is refused', (_, fleet, sentence) => {
  expect(() => readFleet(fleet)).toThrow(sentence)
})
