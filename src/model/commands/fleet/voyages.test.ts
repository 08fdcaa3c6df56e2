/*
 * Follows a ship's voyages and the people aboard from proposal to arrival, and checks what this
 * does to groups, shops and the party's place. Tables are built by running steps through
 * afterAtGull, each on the result of the one before, and one table often serves as the start of
 * several branches. Refusals go through tryAtGull, which gives back the sentence to compare. In
 * these tables ana and mira are the main group, while ben and cleo are the scouts.
 */
import { describe, expect, test } from 'vitest'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Voyage } from '../../records/fleet/voyage.ts'
import { readMarket } from '../../records/places/market-state.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { characterLocationId } from '../../rules/party/character-location.ts'
import { characterPlacement } from '../../rules/party/character-placement.ts'
import { isAtProperty } from '../../rules/estates/property-storage.ts'
import { groupMembers, purseStandpoints, seatStandpoints } from '../../rules/party/group-members.ts'
import { atGroupLocation, shopVisitable } from '../../rules/party/reach.ts'
import { dm, player, shop } from '../../testing/campaign.ts'
import { afterAtGull, fleetOf, gull, gullOf, harbour, type Step, tryAtGull, voyage } from '../../testing/ship.ts'
import { playerView } from '../../view/player-view.ts'

const ana = player('ana', 'fund')
/**
 * This actor gets an id of its own, apart from the "seat" that ana's proposals are recorded under,
 * so the two count as different people asking.
 */
const ben = { ...player('ben'), id: 'bens' }

/** Thirty-one miles from the docks to the town, one to each square. */
const chart: MapRecord = {
  id: 'chart',
  name: 'The bay',
  image: '/art/bay.webp',
  locationId: null,
  visible: true,
  anchors: [
    { locationId: 'docks', x: 0.01, y: 0.5 },
    { locationId: 'mill', x: 0.99, y: 0.5 },
  ],
  markers: [],
  grid: { columns: 32, rows: 1, feetPerTile: 5280, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 },
}

/**
 * A harbour whose world holds the chart as its only map. The second argument overrides fields of
 * that map, such as its visibility, and a journal without a world stays without one.
 */
function bay(fields: Parameters<typeof harbour>[0] = {}, map: Partial<MapRecord> = {}): CampaignTable {
  const { journal, ...stores } = harbour(fields)
  const world = journal.world && { ...journal.world, maps: [{ ...chart, ...map }] }
  return { ...stores, journal: { ...journal, ...(world && { world }) } }
}

const aboard = (purseId: string): Step => [dm, { kind: 'ship-board', purseId, action: 'board' }]
/** A command that carries the whole record names no ship beside it. */
const sail = (before: Voyage | null, fields: Partial<Voyage> = {}) => ({
  kind: 'ship-voyage',
  propertyId: undefined,
  before,
  voyage: { ...(before ?? voyage), ...fields },
})
/**
 * The latest voyage as it is stored, or null if there is none. It serves as the "before" of the
 * next step, which has to match the table that step runs on.
 */
const crossingOf = (table: CampaignTable) => fleetOf(table).voyages.at(-1) ?? null

/**
 * Three stages, each built on the last: ana is aboard, ana has proposed a voyage, and the DM has
 * let it depart. Later tests branch from them.
 */
const manned = afterAtGull(bay(), aboard('ana'))
const proposed = afterAtGull(manned, [ana, sail(null)])
const atSea = afterAtGull(proposed, [dm, sail(crossingOf(proposed), { status: 'active' })])

test('a player proposes a voyage, and the DM lets the ship depart with everyone aboard', () => {
  expect(crossingOf(proposed)).toMatchObject({ status: 'proposed', requestedBy: 'seat' })
  expect(proposed.journal.events.at(-1)?.summary).toBe('Voyage proposed; 1 downtime day proposed.')
  expect(gullOf(atSea)).toMatchObject({ mode: 'sailing', facilityId: null })
  // Aboard a ship at sea ana has no location at all, while mira, who never boarded, is still at
  // the docks.
  expect(['ana', 'mira'].map((id) => characterLocationId(atSea, { id }))).toEqual([null, 'docks'])
  // This branches from the proposal, not from the ship at sea, where a voyage can no longer simply
  // be called off.
  const cancelled = afterAtGull(proposed, [dm, sail(crossingOf(proposed), { status: 'cancelled' })])
  expect(cancelled.journal.events.at(-1)?.summary).toBe('Voyage cancelled.')
})

test('a group at sea reaches no shop, or its players would hear of all there are', () => {
  // The scouts are the ones aboard, so the crew has to be one of them; a voyage whose crew is
  // ashore may not depart.
  const crew: Partial<Voyage> = { crewPurseIds: ['ben'], status: 'active' }
  const sailing = afterAtGull(
    bay(),
    [dm, { kind: 'ship-board-group', groupId: 'scouts', action: 'board' }],
    [dm, sail(null, crew)],
  )
  const far = shop({ locationId: 'port' })
  // The main group is still ashore and reaches the shop in the port. The scouts have no location
  // at sea, and that must not be read as having no limit.
  expect([['main'], ['scouts']].map((groupIds) => shopVisitable(far, sailing, groupIds))).toEqual([true, false])
})

test('whoever sails alone stays one of the party, trades where the ship is, and brings the party there', () => {
  // Each shop's id is also its place, so the lists below read as places. The cast tells the
  // compiler that map returns exactly two shops.
  const [docks, mill] = ['docks', 'mill'].map((locationId) => shop({ id: locationId, locationId })) as [Shop, Shop]
  // The shop "everywhere" is given no location. It is offered in both ports, yet not at sea.
  const start = { ...bay(), shops: [docks, shop({ id: 'everywhere' }), mill] }
  const reached = (table: CampaignTable) => playerView(table, player('ana')).shops.map(({ id }) => id)
  const teleport = { kind: 'ship-teleport', destinationId: 'mill', facilityId: null, reason: '' }
  const land = (purseId: string): Step => [dm, { kind: 'ship-board', purseId, action: 'disembark' }]

  // The whole main group goes aboard and the scouts stay at the docks. That leaves the party in
  // two places once the ship arrives.
  const sailing = afterAtGull(start, aboard('ana'), aboard('mira'), [dm, sail(null, { status: 'active' })])
  const inPort = afterAtGull(sailing, [dm, teleport])
  expect([start, sailing, inPort].map(reached)).toEqual([['docks', 'everywhere'], [], ['everywhere', 'mill']])

  // Seen by ben, who stayed behind, ana still belongs to the party although the ship has taken her
  // elsewhere.
  const bens = playerView(inPort, player('ben'), { directory: true })
  expect(bens.journal.world?.partyCharacters?.map(({ id }) => id)).toEqual(['ana', 'ben', 'cleo'])
  const home = { id: 'barn', locationId: 'docks' }
  const scoutsBoard: Step = [dm, { kind: 'ship-board-group', groupId: 'scouts', action: 'board' }]
  // Here the scouts go along as well, so nobody is left at the docks. No voyage is needed, since
  // the DM can teleport a ship that lies in port.
  const deserted = afterAtGull(start, aboard('ana'), aboard('mira'), scoutsBoard, [dm, teleport])
  // The first answer is for the party as a whole, the second for ana alone. They differ once ana
  // has sailed and the scouts have stayed.
  const atHome = (table: CampaignTable) => [isAtProperty(table, home), isAtProperty(table, home, 'ana')]
  // As long as the scouts are there, the party is.
  expect([start, inPort, deserted].map(atHome)).toEqual([
    [true, true],
    [true, false],
    [false, false],
  ])
  // The DM's view joins the places of all groups. With the scouts at the docks and the others at
  // the mill, all three shops are found.
  const foundByDm = (table: CampaignTable) =>
    table.shops.filter((one) => shopVisitable(one, table, seatStandpoints(table, dm))).map(({ id }) => id)
  expect([start, inPort, deserted].map(foundByDm)).toEqual([
    ['docks', 'everywhere'],
    ['docks', 'everywhere', 'mill'],
    ['everywhere', 'mill'],
  ])
  // The party's fund is where its people are.
  expect(
    ['docks', 'mill'].map((locationId) =>
      atGroupLocation({ locationId }, deserted, purseStandpoints(deserted, 'fund')),
    ),
  ).toEqual([false, true])
  // The party's own location moves to the mill when its people come ashore there. Had it stayed at
  // the docks, both would have landed as stragglers outside the party.
  const gone = afterAtGull(sailing, [dm, teleport], land('ana'), land('mira'))
  expect(gone.journal.market?.currentLocationId).toBe('mill')
  expect(['ana', 'mira'].map((id) => characterPlacement(gone, { id }).inParty)).toEqual([true, true])

  // With mira controlled as an NPC, her staying at the docks doesn't hold the party back: ana's
  // landing alone moves it to the mill.
  const purses = start.purses.map((one): Purse => (one.id === 'mira' ? { ...one, control: 'npc' } : one))
  const withoutDog = afterAtGull({ ...start, purses }, aboard('ana'), [dm, teleport], land('ana'))
  expect(withoutDog.journal.market?.currentLocationId).toBe('mill')
  expect(characterPlacement(withoutDog, { id: 'ana' }).inParty).toBe(true)
})

test('whoever boards in a town from one of its quays, and comes ashore again, is with the others as before', () => {
  const { holdings, ...rest } = bay()
  // The ship lies in the town itself while ben starts from the docks, so boarding place and ship's
  // place differ. Coming ashore must lead back to the docks and the scouts, not to the town.
  const inTown = holdings.map((one) => (one.id === 'gull' ? { ...one, locationId: 'port' } : one))
  const back: Step = [dm, { kind: 'ship-board', purseId: 'ben', action: 'disembark' }]
  const landed = afterAtGull({ ...rest, holdings: inTown }, aboard('ben'), back)
  expect(characterPlacement(landed, { id: 'ben' })).toMatchObject({ inParty: true, groupId: 'scouts' })
  expect(characterLocationId(landed, { id: 'ben' })).toBe('docks')
})

test('a group that went aboard one by one ends where its last one comes ashore among others', () => {
  const land = (purseId: string): Step => [dm, { kind: 'ship-board', purseId, action: 'disembark' }]
  const teleport: Step = [dm, { kind: 'ship-teleport', destinationId: 'mill', facilityId: null, reason: '' }]
  const { journal, ...rest } = bay()
  // The main group is put at the mill beforehand, so that the scouts land among others there.
  // Without this, there would be no group for them to merge into.
  const met = { ...rest, journal: { ...journal, market: { ...readMarket(journal.market), currentLocationId: 'mill' } } }
  // With cleo still aboard, the scouts have a member left who hasn't landed, so the group stays
  // active after ben goes ashore.
  const first = afterAtGull(met, aboard('ben'), aboard('cleo'), teleport, land('ben'))
  expect(first.journal.world?.groups).toMatchObject([{ id: 'scouts', status: 'active' }])
  // The last landing closes the group. It is kept with the status "merged" and the name of the
  // group that took it in.
  const landed = afterAtGull(first, land('cleo'))
  expect(landed.journal.world?.groups).toMatchObject([{ id: 'scouts', status: 'merged', mergedInto: 'main' }])
  expect(groupMembers(landed, 'main').map(({ id }) => id)).toEqual(['ana', 'ben', 'cleo', 'mira'])
})

/**
 * At 30 miles a day the 31 miles of the chart take 31 / 30 of a day, which is 1488 minutes.
 */
const slow = { stats: { ...gull.stats, milesPerDay: 30 } }
const points = [
  { column: 0, row: 0 },
  { column: 31, row: 0 },
]
/**
 * The route carries its own copy of the grid it was drawn on. That copy is how a later change to
 * the map can be noticed.
 */
const mapRoute = { mapId: 'chart', grid: chart.grid ?? expect.fail('The chart has a grid.'), points }

describe('over a map', () => {
  // The duration has to agree with the route's length and the ship's speed, so it only fits the
  // slow ship.
  const route = { mapRoute, durationMinutes: 1488 }
  const charted = afterAtGull(bay({ vessel: slow }), [ana, sail(null, route)])
  // Changes the map underneath a voyage that is already proposed. The voyage keeps the route and
  // grid it was proposed with.
  const redrawn = (map: Partial<MapRecord>): CampaignTable => {
    const { world } = charted.journal
    return {
      ...charted,
      journal: { ...charted.journal, ...(world && { world: { ...world, maps: [{ ...chart, ...map }] } }) },
    }
  }

  // Each row spoils one thing about the route, such as a duration one minute too long. In the last
  // row the destination doesn't fit the route's end either, yet the answer speaks only of the map
  // that ana can't see.
  test.each<[string, CampaignTable, Actor, Partial<Voyage>, string]>([
    [
      'takes as long as it is',
      bay({ vessel: slow }),
      dm,
      { ...route, durationMinutes: 1489 },
      'Mapped voyage duration',
    ],
    ['leads to its port', bay(), dm, { ...route, destinationId: 'port' }, 'Route endpoints must use reviewed'],
    [
      'takes a ship that moves',
      bay({ vessel: { stats: { ...gull.stats, milesPerDay: 0 } } }),
      dm,
      route,
      'A mapped voyage needs',
    ],
    [
      'leads over no map that players don’t have',
      bay({}, { visible: false }),
      ana,
      { ...route, destinationId: 'docks' },
      'The route map/grid changed or is not shared.',
    ],
  ])('a voyage %s', (_, table, actor, fields, sentence) => {
    // A string given to toMatch only has to occur somewhere in the sentence, so the rows quote
    // just a part of it.
    expect(tryAtGull(table, [actor, sail(null, fields)])).toMatch(sentence)
  })

  test('a proposal can be turned down, or proposed anew, once its map is another', () => {
    // The grid now has 40 columns where the route remembers 32. Denying must still work then, or
    // the outdated proposal could never be closed.
    const changed = redrawn({ grid: { ...mapRoute.grid, columns: 40 } })
    const denied = afterAtGull(changed, [dm, sail(crossingOf(changed), { status: 'denied' })])
    expect(crossingOf(denied)?.status).toBe('denied')
    const closed = redrawn({ visible: false })
    // A player's view leaves out a route over a hidden map, so the "before" that ana sends lacks
    // it, unlike the stored record. The new proposal must be accepted all the same, with a plain
    // duration of two days.
    const seen = crossingOf(playerView(closed, ana, { directory: true }))
    expect(seen).not.toHaveProperty('mapRoute')
    expect(crossingOf(afterAtGull(closed, [ana, sail(seen, { durationMinutes: 2880 })]))?.durationMinutes).toBe(2880)
  })
})

// Each row gives a starting table, a step and part of the expected refusal. Several rules bind the
// DM too: at sea even the DM can't deny the voyage, shorten it or dock the ship by the ordinary
// commands.
test.each<[string, CampaignTable, Step, string]>([
  [
    'starts another while one is proposed',
    proposed,
    [dm, sail(null, { id: 'other' })],
    'A ship can have only one ongoing voyage.',
  ],
  [
    'takes over a voyage of another’s',
    proposed,
    [ben, sail(crossingOf(proposed), { payerId: 'ben', crewPurseIds: [] })],
    'Propose travel using your own',
  ],
  [
    'departs without asking',
    proposed,
    [ana, sail(crossingOf(proposed), { status: 'active' })],
    'Propose travel using your own',
  ],
  [
    'departs without hands',
    bay(),
    [dm, sail(null, { status: 'active' })],
    'Assigned crew characters must remain aboard.',
  ],
  [
    'turns back at sea',
    atSea,
    [dm, sail(crossingOf(atSea), { status: 'denied' })],
    'Use DM Teleport Ship to place a voyage',
  ],
  [
    'shortens the way at sea',
    atSea,
    [dm, sail(crossingOf(atSea), { durationMinutes: 5 })],
    'An underway route and its duration cannot change.',
  ],
  [
    'goes into a dock at sea',
    atSea,
    [dm, { kind: 'ship-berth', facilityId: 'yard', mode: 'docked' }],
    'Finish or teleport the active voyage first.',
  ],
])('no ship %s', (_, table, step, sentence) => {
  expect(tryAtGull(table, step)).toMatch(sentence)
})

test('the DM puts a ship into another port, with everyone aboard and an end to its voyage', () => {
  // Teleporting is the way to end a voyage early. The voyage is closed as overridden, with the
  // reason added to its message, and ana gets the ship's new place while still aboard.
  const there = afterAtGull(atSea, [
    dm,
    { kind: 'ship-teleport', destinationId: 'mill', facilityId: null, reason: 'A storm.' },
  ])
  expect(crossingOf(there)).toMatchObject({ status: 'dm-overridden', message: 'DM teleported the ship. A storm.' })
  expect([gullOf(there).mode, characterLocationId(there, { id: 'ana' })]).toEqual(['docked', 'mill'])
  expect(there.journal.events.at(-1)?.summary).toContain('aboard characters to Mill;')
})

test('a player asks to come aboard, once, and comes aboard when the DM agrees', () => {
  // The same command from the DM takes effect at once; from a player it only files a request.
  const wish: Step = [ana, { kind: 'ship-board', purseId: 'ana', action: 'board' }]
  const asked = afterAtGull(harbour(), wish)
  // A pending request blocks a second one for the same character, so the DM never has two to
  // answer.
  expect(tryAtGull(asked, wish)).toBe('This character already has a pending boarding request.')
  const before = fleetOf(asked).boarding[0]
  const answer = { kind: 'ship-board-review', propertyId: undefined, requestId: before?.id, approve: true, before }
  // Approval puts the character aboard and keeps the request in the list with its new status.
  expect(fleetOf(afterAtGull(asked, [dm, answer]))).toMatchObject({
    aboard: [{ purseId: 'ana', returnInParty: true }],
    boarding: [{ status: 'approved' }],
  })
})

test('whoever the DM takes aboard or ashore by hand, with their group or otherwise, has been answered', () => {
  // This ben hides the one above, whose separate id isn't needed here.
  const ben = player('ben', 'fund')
  const ask = (action: string): Step => [ben, { kind: 'ship-board', purseId: 'ben', action }]
  const statuses = (table: CampaignTable) => fleetOf(table).boarding.map(({ status }) => status)
  const withGroup: Step = [dm, { kind: 'ship-board-group', groupId: 'scouts', action: 'board' }]
  // Boarding with the group and boarding alone must both settle ben's open request, so each is
  // tried from the same start.
  for (const taken of [withGroup, aboard('ben')]) {
    // Taking ana aboard must leave ben's request pending, since only the person who is moved has
    // been answered.
    const waiting = afterAtGull(harbour(), ask('board'), aboard('ana'))
    const leaving = afterAtGull(waiting, taken, ask('disembark'))
    expect([waiting, leaving].map(statuses)).toEqual([['pending'], ['approved', 'pending']])
  }
  const alone = afterAtGull(harbour(), aboard('ben'), ask('disembark'))
  const before = characterPlacement(alone, { id: 'ben' })
  // Moving ben to the mill by hand takes him off the ship without any ship command, and still has
  // to settle his request to leave.
  const elsewhere = { ...before, kind: 'character-position', before, locationId: 'mill' }
  expect(statuses(afterAtGull(alone, [dm, elsewhere]))).toEqual(['approved'])
})
