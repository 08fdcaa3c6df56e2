/*
 * Checks who can get to a shop, how merged groups resolve, which letters groups get and where a
 * character counts as being. The cases share a small world of nested places, a coast holding a
 * city holding docks, with the main group at the coast. `withGroups` turns a list of groups into a
 * whole campaign table, which the tests hand to the rules.
 */
import { expect, test } from 'vitest'
import { readFleet } from '../../records/fleet/fleet-state.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, position, shop } from '../../testing/campaign.ts'
import { characterLocationId } from './character-location.ts'
import { groupBadge, nextGroupLetter } from './group-badge.ts'
import { activeGroupId } from './party-groups.ts'
import { shopVisitable } from './reach.ts'

const place = { description: '' }
const market = {
  locations: [
    { ...place, id: 'coast', kind: 'region' as const, parentId: null, name: 'Coast' },
    { ...place, id: 'city', kind: 'city' as const, parentId: 'coast', name: 'City' },
    { ...place, id: 'docks', kind: 'area' as const, parentId: 'city', name: 'Docks' },
  ],
  currentLocationId: 'coast',
}

const group = (id: string, fields: Partial<PartyGroup> = {}): PartyGroup => ({
  id,
  name: id,
  colour: 'blue',
  status: 'active',
  locationId: null,
  createdAt: 0,
  ...fields,
})

const withGroups = (groups: PartyGroup[], blackMarketActive = false) =>
  campaign({ journal: { market, world: { ...emptyWorld(), groups, blackMarketActive } } })

const scouts = group('scouts', { locationId: 'docks' })
/**
 * A map position is what puts this group on the road; it has no place of its own.
 */
const riders = group('riders', { position: { environment: 'Roads', description: '' } })

// Reach goes up the chain of places and not down: scouts at the docks reach a shop in the city,
// while the main group at the coast doesn't. Undefined group ids fall back to every active group,
// so the scouts suffice; an empty list reaches nothing.
test.each([
  ['from an area of its city', { locationId: 'city' }, ['scouts'], true],
  ['from the region above it', { locationId: 'city' }, ['main'], false],
  ['by any of the groups', { locationId: 'city' }, undefined, true],
  ['from the open road', { locationId: 'coast' }, ['riders'], false],
  ['by nobody', { locationId: 'coast' }, [], false],
  ['while hidden on the black market', { locationId: 'city', blackMarket: true }, ['scouts'], false],
])('a shop is reached %s: %o', (_, fields, groupIds, reached) =>
  expect(shopVisitable(shop(fields), withGroups([scouts, riders]), groupIds)).toBe(reached),
)

test('a revealed black-market vendor is reached like any shop', () =>
  expect(shopVisitable(shop({ locationId: 'city', blackMarket: true }), withGroups([scouts], true))).toBe(true))

test('merged groups live on in the one they joined, and a circle ends at the main group', () => {
  const merged = (id: string, mergedInto: string) => group(id, { status: 'merged', mergedInto })
  // Here `a` goes through `b` to the active scouts, while `c` and `d` point at each other and
  // would loop forever without the set of ids already seen. An id without a record also ends at
  // the main group.
  const table = withGroups([scouts, merged('a', 'b'), merged('b', 'scouts'), merged('c', 'd'), merged('d', 'c')])
  expect(['a', 'c', 'gone'].map((id) => activeGroupId(table, id))).toEqual(['scouts', 'main', 'main'])
})

test('groups without a letter share the free ones in order', () => {
  // The letter B is taken by `y`, so `x` and `z` get C and D around it, and the merged group gets
  // none.
  const table = withGroups([group('x'), group('y', { letter: 'B' }), group('z'), group('old', { status: 'merged' })])
  expect(['x', 'y', 'z', 'old'].map((id) => groupBadge(table, id).letter)).toEqual(['C', 'B', 'D', '?'])
  // With B, C and D in use and E and F passed as taken, no letter is left to give.
  expect(nextGroupLetter(table, ['E', 'F'])).toBeUndefined()
})

test.each([
  ['with the party', {}, [], 'coast'],
  ['with the group that its own one joined', { groupId: 'old' }, [], 'docks'],
  ['where its ship is', { locationId: 'city' }, [{ purseId: 'ana', propertyId: 'ship', returnInParty: true }], 'city'],
  ['at a place of its own', { inParty: false, locationId: 'city' }, [], 'city'],
])('a character is %s', (_, fields, aboard, locationId) => {
  const { journal, ...stores } = withGroups([scouts, group('old', { status: 'merged', mergedInto: 'scouts' })])
  // The groups have to be carried over from the first table, or `old` would no longer lead to the
  // scouts at the docks.
  const world = { ...emptyWorld(), ...journal.world, characterPositions: [position(fields)] }
  const table = campaign({ ...stores, journal: { ...journal, world, fleet: { ...readFleet(undefined), aboard } } })
  expect(characterLocationId(table, { id: 'ana' })).toBe(locationId)
})
