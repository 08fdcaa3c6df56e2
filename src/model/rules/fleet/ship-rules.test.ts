/*
 * Plays short ship scenes on a test campaign and checks who ends up where, which sentence refuses
 * an action, and what counts as a change of the ship. Scenes are built with after, which carries
 * one finished campaign from action to action; where a whole command matters, it goes through
 * applyCommand instead. The results are read back through placeOf, which boils somebody's
 * whereabouts down to four values, or compared as fingerprints. The expected places rest on the
 * fixtures, in which the Gull starts at the docks.
 */
import { expect, test } from 'vitest'
import { isAsSeen, seenHash } from '../../base/as-seen.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { assertCampaign } from '../../checks/assert-campaign.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Vessel } from '../../records/fleet/vessel.ts'
import { dm, holding, player, shop } from '../../testing/campaign.ts'
import { barnJob } from '../../testing/estate.ts'
import { aboardGull, gull, harbour, yard } from '../../testing/ship.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { playerView } from '../../view/player-view.ts'
import { draftGoods } from '../estates/estate-work.ts'
import { characterLocationId } from '../party/character-location.ts'
import { characterPlacement } from '../party/character-placement.ts'
import { travellersName } from '../party/group-members.ts'
import { assertBerthAvailable } from './assert-berth-available.ts'
import { boardCharacter, boardGroup, groupThere } from './board-ship.ts'
import { type FleetWork, moveShip } from './move-ship.ts'
import { shipAsDecidedOn, shipFingerprint, shipWithCargo } from './ship-fingerprint.ts'

/**
 * One step of a scene. It works by writing to the draft or the vessel; what it returns is dropped.
 */
type Action = (work: FleetWork & { draft: TableDraft }, vessel: Vessel) => unknown

/** The campaign after something happened with the Gull. */
function after(table: CampaignTable, ...actions: Action[]): CampaignTable {
  // Each action starts from the finished campaign of the one before and is checked against it, so
  // a broken state shows at the step that caused it and not at the end of the scene.
  return actions.reduce((before, action) => {
    const draft = createDraft(before) as TableDraft
    // Taken from the draft, so that what an action writes to the vessel lands in the next
    // campaign. The fixture steps in only where the fleet has no such ship.
    const vessel = draft.journal.fleet?.vessels.find(({ propertyId }) => propertyId === 'gull') ?? gull
    action({ table: before, draft, goods: draftGoods(draft) }, vessel)
    const done = finishDraft(draft) as CampaignTable
    assertCampaign(done, { before })
    return done
  }, table)
}

const board =
  (purseId: string): Action =>
  (work, vessel) =>
    boardCharacter(work, vessel, purseId, 'board')
const land =
  (purseId: string): Action =>
  (work, vessel) =>
    boardCharacter(work, vessel, purseId, 'disembark')
const scoutsDo =
  (action: 'board' | 'disembark'): Action =>
  (work, vessel) =>
    boardGroup(work, vessel, 'scouts', action)
/**
 * No destination means putting to sea: afterwards the ship and those aboard have no location.
 */
const sail: Action = (work, vessel) => moveShip(work, vessel, null)
const arrive: Action = (work, vessel) => moveShip(work, vessel, { locationId: 'mill', facilityId: null })
/**
 * Puts the main group in one place and all other groups in another. The main group has no record
 * of its own among the groups: it stands at the market's current location.
 */
const party =
  (main: string, scouts: string): Action =>
  ({ draft: { journal } }) => {
    if (journal.market) journal.market.currentLocationId = main
    for (const group of journal.world?.groups ?? []) group.locationId = scouts
  }

/**
 * Somebody without a purse, as an NPC may be, is looked up by the bare id.
 */
const placementOf = (table: CampaignTable, purseId: string) =>
  characterPlacement(table, table.purses.find(({ id }) => id === purseId) ?? { id: purseId })
const placeOf = (table: CampaignTable, purseId: string) => {
  const { inParty, groupId, shipId } = placementOf(table, purseId)
  // The order that the expectations below rely on: location, in the party or not, group, ship.
  return [characterLocationId(table, { id: purseId }), inParty, groupId, shipId]
}

// The main group is left at the docks, so that only the scouts can be the answer for the port.
test('whoever comes to a town finds the group that stands just there, and not one in its quarters', () => {
  expect(groupThere(after(harbour(), party('docks', 'port')), 'port')).toBe('scouts')
})

test('a ship takes everyone aboard along, and nobody else', () => {
  // Two ways aboard in one scene: Ana and Mira board singly and leave the party for it, while Ben
  // and Cleo board with the scouts and stay in their group.
  const laden = after(harbour(), board('ana'), board('mira'), scoutsDo('board'))
  expect(placeOf(laden, 'mira')).toEqual(['docks', false, undefined, 'gull'])
  const atSea = after(laden, sail)
  const landed = after(atSea, arrive)
  // The same expectations hold at sea, where the place is null, and after landing at the mill.
  for (const [table, place] of [
    [atSea, null],
    [landed, 'mill'],
  ] as const) {
    for (const purseId of ['ana', 'mira']) expect(placeOf(table, purseId)).toEqual([place, false, undefined, 'gull'])
    for (const purseId of ['ben', 'cleo']) expect(placeOf(table, purseId)).toEqual([place, true, 'scouts', 'gull'])
    expect(table.journal.world?.groups?.[0]?.locationId).toBe(place)
    // A holding at sea may have its location unset instead of null, so both are read as null here.
    expect(table.holdings.find(({ id }) => id === 'gull')?.locationId ?? null).toBe(place)
    // The main group didn't board, so it has to stay at the docks through the whole voyage.
    expect(table.journal.market?.currentLocationId).toBe('docks')
  }
  expect(landed.journal.world?.npcs[0]?.locationId).toBe('mill')
  expect(placeOf(after(landed, scoutsDo('disembark')), 'ben')).toEqual(['mill', true, 'scouts', undefined])
})

// Ben leaves the scouts to board alone, and the groups move before he lands at the docks. With the
// scouts there he rejoins them, with only the main group there he joins that, and with neither he
// stays outside the party.
test.each([
  ['to the group that it left', party('docks', 'docks'), ['docks', true, 'scouts', undefined]],
  ['to whoever else is there', party('docks', 'mill'), ['docks', true, undefined, undefined]],
  ['to nobody, where nobody is', party('port', 'mill'), ['docks', false, undefined, undefined]],
])('a character who comes ashore goes back %s', (_, meanwhile, place) => {
  expect(placeOf(after(harbour(), board('ben'), meanwhile, land('ben')), 'ben')).toEqual(place)
})

test('whoever comes back while their group is aboard joins the others', () => {
  // Ben boards alone before the scouts follow as a group. When he lands, they are on the ship and
  // not at the docks, so the main group takes him in and his group is undefined.
  const landed = after(harbour(), board('ben'), scoutsDo('board'), land('ben'))
  expect(placeOf(landed, 'ben')).toEqual(['docks', true, undefined, undefined])

  // The same question by another way: Ben rests at the port while the scouts sail off, and then
  // breaks off his rest. His group can't be reached at sea, so he too ends up with the main group
  // at the docks.
  const away = { kind: 'character-downtime-start' as const, name: 'Rest', days: 1, locationId: 'port', purseId: 'ben' }
  const resting = applyCommand(harbour(), dm, { ...away, id: 'd', before: placementOf(harbour(), 'ben') })
  const sailing = after(resting, scoutsDo('board'), sail)
  const back = {
    id: 'b',
    kind: 'character-downtime-cancel',
    purseId: 'ben',
    before: placementOf(sailing, 'ben'),
  } satisfies CommandInput
  expect(placeOf(applyCommand(sailing, dm, back), 'ben')).toEqual(['docks', true, undefined, undefined])
})

test('whom the DM puts somewhere else is aboard no longer', () => {
  // The ship is at sea, where landing would be refused; saving the NPC with a new location takes
  // her off it all the same.
  const table = after(harbour(), board('mira'), sail)
  const [npc] = table.journal.world?.npcs ?? []
  const moved = applyCommand(
    table,
    dm,
    unchecked({ id: 'm', kind: 'npc-save', before: npc, npc: { ...npc, locationId: 'mill' } }),
  )
  expect(placeOf(moved, 'mira')).toEqual(['mill', false, undefined, undefined])
})

test('who moves is called the party only when nobody of it is left behind', () => {
  // Both groups are asked for each time. Once Ana has sailed alone, the two groups are no longer
  // everybody, so those who remain are called by name.
  const together = after(harbour(), party('docks', 'docks'))
  const apart = after(together, board('ana'), sail)
  expect([together, apart].map((table) => travellersName(table, ['main', 'scouts']))).toEqual([
    'The party',
    'Mira, Ben and Cleo',
  ])
})

/**
 * Leaves room for a single passenger: Ana fills the ship for Ben, and the two scouts are already
 * one too many.
 */
const full: Action = (_, { stats }) => void Object.assign(stats, { passengers: 1 })
// Each row gives who is refused, what happened earlier, the action to try and the sentence
// expected. The earlier actions have to succeed.
test.each<[string, Action[], Action, string]>([
  ['a fund', [], board('fund'), 'Choose an existing character.'],
  ['the till of an exchange', [], board('chest'), 'Choose an existing character.'],
  ['somebody elsewhere', [party('port', 'port')], board('ana'), 'The character must be at the ship to board.'],
  ['one more than there is room for', [full, board('ana')], board('ben'), 'The ship has no passenger capacity.'],
  ['somebody aboard', [board('ana')], board('ana'), 'Disembark from the current ship first.'],
  ['somebody ashore, who wants to land', [], land('ana'), 'This character is not aboard this ship.'],
  [
    'somebody at sea',
    [board('ana'), sail],
    land('ana'),
    'A sailing ship must arrive or be teleported before boarding or disembarking.',
  ],
  [
    'one of a group aboard',
    [scoutsDo('board')],
    land('ben'),
    'Ben is aboard with their group. Land the whole group, or move them to another group first.',
  ],
  ['a group that is aboard', [scoutsDo('board')], scoutsDo('board'), 'Scouts is already aboard a ship.'],
  ['a group elsewhere', [party('docks', 'port')], scoutsDo('board'), 'Scouts must be at the ship to board.'],
  [
    'a group with too little room',
    [full],
    scoutsDo('board'),
    "The ship hasn't enough passenger capacity for the whole group.",
  ],
  ['a group ashore, which wants to land', [], scoutsDo('disembark'), "Scouts isn't aboard Gull."],
  [
    'the main group',
    [],
    (work, vessel) => boardGroup(work, vessel, 'main', 'board'),
    'Choose a group other than the main group (split it off first).',
  ],
])('%s is refused', (_, earlier, action, sentence) => {
  // Built outside the expectation, so that a refusal in the preparation fails the test instead of
  // passing for the one that is looked for.
  const table = after(harbour(), ...earlier)
  expect(() => after(table, action)).toThrow(sentence)
})

test('a berth has to be open, near, long enough and free', () => {
  // A second ship of the same build that already lies in the yard, to take up its last place.
  const tern = { ...gull, propertyId: 'tern', facilityId: 'yard' }
  const table = harbour()
  // Starts from a request that is granted and changes only the given fields, so each refusal below
  // comes from the one thing that differs.
  const ask = (fields: object) => () =>
    assertBerthAvailable(table, { vessel: gull, facility: yard, actor: dm, ...fields })
  expect(ask({})).not.toThrow()
  // Whoever has the last place keeps it.
  expect(ask({ vessel: tern, vessels: [tern], locationId: 'docks' })).not.toThrow()
  // Here the Tern holds the place and the Gull asks for it; above, the Tern asked for the place
  // that it has itself.
  expect(ask({ vessels: [tern] })).toThrow('This facility has no available berth/storage slots.')
  expect(ask({ locationId: 'mill' })).toThrow("Travel to the facility's location first.")
  expect(ask({ facility: { ...yard, maxLengthFeet: 59 } })).toThrow('This ship is too long for the facility.')
  expect(ask({ facility: { ...yard, public: false }, actor: player('ana') })).toThrow('This shipyard is private.')
})

// A request names the ship by the id of its holding. A sale leaves it on the old id, denied; a
// gift gives the holding a new id, and the request has to move along to that and stay open.
test.each([
  ['ends with its sale', { kind: 'sell' as const, holdingId: 'gull', shopId: 'shop', quantity: 1 }, ['gull', 'denied']],
  [
    'follows it to a new owner',
    { kind: 'give' as const, fromId: 'fund', toId: 'ana', holdingId: 'gull', quantity: 1, copper: 0 },
    ['handed-item', 'pending'],
  ],
])('a request to board a ship %s', (_, command, answer) => {
  const wish = { id: 'wish', purseId: 'ben', action: 'board', status: 'pending', requestedBy: 'seat' } as const
  const table = harbour({ fleet: { boarding: [{ ...wish, propertyId: 'gull' }] } })
  const shops = [shop({ acceptAnyCategory: true })]
  const { journal } = applyCommand({ ...table, shops }, dm, { id: 'handed', ...command })
  expect(journal.fleet?.boarding.map(({ propertyId, status }) => [propertyId, status])).toEqual([answer])
})

test('a ship stays what somebody decided on while others stow goods, pay and work there', () => {
  const table = harbour()
  const view = playerView(table, player('ana'), { directory: true })
  // Taken from what Ana sees and compared below with the full campaign, which works only while
  // both come to the same fingerprint.
  const seen = shipFingerprint(view, 'gull')
  const cargo = holding({ id: 'sword', name: 'Flametongue', weight: 3, custody: aboardGull })
  // Changes the three things that must not count: cargo, a job at the ship and its arrears.
  const busy = after(table, ({ draft }, vessel) => {
    draft.holdings.push(cargo)
    draft.journal.propertyOperations?.jobs.push(barnJob({ propertyId: 'gull' }))
    vessel.arrearsCopper = 7
  })
  expect(isAsSeen(shipAsDecidedOn(busy, 'gull'), seen)).toBe(true)
  const [vessel, ship] = [view.journal.fleet?.vessels[0], view.holdings.find(({ id }) => id === 'gull')]
  // Put together by hand in the shape that shipWithCargo returns. Cargo and jobs belong to it, so
  // it still fits the quiet campaign and no longer the busy one.
  const older = seenHash({ vessel, holding: ship, cargo: [], jobs: [] })
  expect([table, busy].map((now) => isAsSeen(shipWithCargo(now, 'gull'), older))).toEqual([true, false])
  // Damage to a component, unlike cargo or arrears, does change the fingerprint.
  const damaged = after(table, (_, { stats }) => void Object.assign(stats.components[0] ?? {}, { hp: 7 }))
  expect(isAsSeen(shipAsDecidedOn(damaged, 'gull'), seen)).toBe(false)
})
