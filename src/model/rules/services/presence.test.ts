/*
 * Checks who counts as present at a place: single characters, the party fund, an NPC and the
 * party's members at a shop. Each case builds a small town with serviceTown, changes only the
 * positions, purses or fleet it is about, and asks the presence functions. The expectations rest
 * on the fixture's map, where the docks lie inside the port and the mill lies apart from both.
 */
import { expect, test } from 'vitest'
import type { CharacterPosition } from '../../records/party/character-position.ts'
import { emptyFleet } from '../../records/fleet/fleet-state.ts'
import { defaultShipConfig } from '../../records/fleet/default-ship-config.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { position, purse } from '../../testing/campaign.ts'
import { serviceTown } from '../../testing/services.ts'
import { isPresentAt, npcPresentAt, partyMembersAtShop } from './presence.ts'

/**
 * Any downtime makes a character away; presence doesn't compare these minutes with the clock.
 */
const study = {
  id: 'd',
  name: 'Study',
  startedMinute: 0,
  finishMinute: 99,
  returnInParty: true,
  returnLocationId: null,
}
/**
 * Ana is aboard in both uses, so the ship's mode alone makes the difference between sailing and
 * docked.
 */
const aboard = (mode: Vessel['mode']) => ({
  ...emptyFleet(),
  vessels: [
    {
      ...defaultShipConfig(),
      propertyId: 'ship',
      mode,
      facilityId: null,
      installed: [],
      arrearsCopper: 0,
      expenseRemainder: 0,
      dmNotes: '',
    },
  ],
  aboard: [{ purseId: 'ana', propertyId: 'ship', returnInParty: true }],
})

// Each row gives the title, the changes to Ana's position, the place asked about, the expected
// answer and, for the ship cases, a fleet. Presence reaches outward only: the docks count as the
// port, but the port doesn't count as the docks.
test.each<[string, Partial<CharacterPosition>, string, boolean, object?]>([
  ['in a district is in its town', {}, 'port', true],
  ['in a town isn’t in its district', { inParty: false, locationId: 'port' }, 'docks', false],
  ['elsewhere isn’t here', { inParty: false, locationId: 'mill' }, 'docks', false],
  ['busy for a while is nowhere', { inParty: false, locationId: 'docks', downtime: study }, 'docks', false],
  ['at sea is nowhere', { inParty: false, locationId: 'docks' }, 'docks', false, aboard('sailing')],
  ['aboard a ship in port is there', { inParty: false, locationId: 'mill' }, 'mill', true, aboard('docked')],
])('a character %s', (_, fields, locationId, isThere, fleet) => {
  const world = { characterPositions: [position(fields)] }
  // The fleet column is typed as a bare object, so it needs the cast to go into the journal.
  const table = serviceTown({ providers: [], world, journal: fleet ? { fleet: fleet as never } : {} })
  expect(isPresentAt(table, locationId, 'ana')).toBe(isThere)
})

test('a party fund is wherever anybody of the party is', () => {
  const scouts = {
    id: 'scouts',
    name: 'Scouts',
    colour: 'blue',
    status: 'active',
    createdAt: 1,
    locationId: 'mill',
  } as const
  // Ana goes to the mill with the scouts, while Ben, who has no position of his own, stays with
  // the main group at the docks.
  const world = { groups: [scouts], characterPositions: [position({ groupId: 'scouts' })] }
  const [fund, ben] = [purse({ id: 'fund', kind: 'party' }), purse({ id: 'ben', name: 'Ben' })]
  const table = serviceTown({ providers: [], purses: [purse(), ben, fund], world })
  // Where the party was before everybody left, nobody is.
  const left = serviceTown({ providers: [], purses: [purse(), fund], world })
  // With Ana as the only character, the fund is at the mill alone.
  expect(['docks', 'mill'].map((place) => isPresentAt(left, place, 'fund'))).toEqual([false, true])
  const places = ['docks', 'port', 'mill', 'nowhere', undefined]
  // With the party split, the fund is in both places at once, and in the port around the docks. An
  // unknown or undefined place holds nobody.
  expect(places.map((place) => isPresentAt(table, place, 'fund'))).toEqual([true, true, true, false, false])
  // Mira stays at the docks, so the scouts don't bring her to the mill as they do the fund.
  expect(places.map((place) => npcPresentAt(table, 'mira', place))).toEqual([true, true, false, false, false])
})

test('services are for those of the party whom players know', () => {
  // Ana is elsewhere but known, and Ben is hidden.
  const world = {
    characterPositions: [
      position({ inParty: false, locationId: 'mill' }),
      position({ purseId: 'ben', visible: false }),
    ],
  }
  const purses = [
    purse(),
    purse({ id: 'ben' }),
    purse({ id: 'cleo', name: 'Cleo' }),
    purse({ id: 'fund', kind: 'party' }),
  ]
  // Being away keeps Ana in the list with here false, whereas hidden Ben and the fund are left out
  // altogether. Cleo has no position and counts as being with the party at the shop.
  expect(partyMembersAtShop(serviceTown({ providers: [], purses, world }), { shopId: 'shop' })).toEqual([
    { purseId: 'ana', name: 'Ana', here: false },
    { purseId: 'cleo', name: 'Cleo', here: true },
  ])
})
