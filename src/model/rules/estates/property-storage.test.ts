/*
 * Checks isAtProperty for places and for ships. A table of cases asks for the party, a fund and
 * single characters, in port and at sea, and a last test asks on behalf of different players. The
 * fixtures build whole campaign tables, because the answer depends on fleet, world and market
 * state together.
 */
import { expect, test } from 'vitest'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { holding, player, position, purse } from '../../testing/campaign.ts'
import { fair } from '../../testing/fair.ts'
import { atSea } from '../../testing/ship-at-sea.ts'
import { isAtProperty } from './property-storage.ts'

const barn = holding({ id: 'barn', kind: 'property', locationId: 'port' })
/**
 * The ship keeps the barn's location `port` even while it sails, so the case of Ben ashore fails
 * if that location is consulted for a ship at sea.
 */
const gull = { ...barn, id: 'gull' }

/** Ana is aboard the Gull; the party is at the docks. */
const sailing = (mode: 'docked' | 'sailing') => {
  const vessel = { ...defaultShipConfig(), propertyId: 'gull', mode, facilityId: null, installed: [] }
  const fleet = {
    ...emptyFleet(),
    vessels: [{ ...vessel, arrearsCopper: 0, expenseRemainder: 0, dmNotes: '' }],
    aboard: [{ purseId: 'ana', propertyId: 'gull', returnInParty: true }],
  }
  // Ana's position is outside the party while she is aboard, yet the fund cases still count her as
  // somebody of the party.
  const world = { ...emptyWorld(), characterPositions: [position({ inParty: false })] }
  const purses = [purse(), purse({ id: 'ben' }), purse({ id: 'fund', kind: 'party' })]
  return fair({ purses, holdings: [barn, gull], journal: { fleet, world } })
}

const scoutsAtSea = atSea({
  fleet: { aboard: ['ben', 'cleo'].map((purseId) => ({ purseId, propertyId: 'gull', returnInParty: true })) },
})

// An undefined purse asks for the party as a whole; `fund` is a purse of kind `party`, which has
// no position of its own.
test.each([
  ['a barn in the city, from its docks', fair(), barn, undefined, true],
  ['a barn at the mill, from the docks', fair(), { ...barn, locationId: 'mill' }, undefined, false],
  ['a barn nowhere', fair(), { id: 'barn' }, 'fund', false],
  ['a ship in port', sailing('docked'), gull, 'fund', true],
  ['a ship at sea, by a fund, with somebody of the party aboard', sailing('sailing'), gull, 'fund', true],
  ['a ship at sea, by a fund, with a group of the party aboard', scoutsAtSea, gull, 'fund', true],
  ['a ship at sea, by who stayed ashore', sailing('sailing'), gull, 'ben', false],
  ['a ship at sea, by whoever is aboard', sailing('sailing'), gull, 'ana', true],
])('%s is reached or not', (_, table, property, purseId, isThere) => {
  expect(isAtProperty(table, property, purseId)).toBe(isThere)
})

// Ana is with the hidden group at the barn's `port`, while the party's current location is moved
// to `mill`. A true answer for the fund therefore gives away where she is.
test('a fund in a player’s hands doesn’t find out where a hidden group is', () => {
  const scouts = { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', createdAt: 1, hidden: true } as const
  const world = {
    ...emptyWorld(),
    groups: [{ ...scouts, locationId: 'port' }],
    characterPositions: [position({ groupId: 'scouts' })],
  }
  const away = fair({ purses: [purse(), purse({ id: 'ben' })], journal: { ...fair().journal, world } })
  const market = readMarket(away.journal.market)
  const table = { ...away, journal: { ...away.journal, market: { ...market, currentLocationId: 'mill' } } }
  const isThere = (...purseIds: string[]) => isAtProperty(table, barn, 'fund', player(...purseIds))
  // The player of Ben gets false, the player of Ana gets true, and without an actor the answer is
  // true, since nobody is there to hide it from.
  expect([isThere('ben', 'fund'), isThere('ana', 'fund'), isAtProperty(table, barn, 'fund')]).toEqual([
    false,
    true,
    true,
  ])
})
