/*
 * Runs a small walk command on a table with a city map and a cave map, then checks who is in which
 * group, where the groups stand and what the last journal event says. The walk asks
 * checkZoneTravel what the move means and hands a join or a split over to applyGroupJoinOrSplit.
 * What comes back is a table again, so some tests send it through a second walk to see the way
 * back.
 */
import { expect, test } from 'vitest'
import { z } from '../../base/schema.ts'
import { findById } from '../../base/index-of-id.ts'
import { runCommand } from '../../engine/apply-command.ts'
import type { Journey } from '../../records/party/journey.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import type { Zone } from '../../records/party/zone.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { emptyWorld, type WorldState } from '../../records/world/world-state.ts'
import { groupMembers } from '../../rules/party/group-members.ts'
import { groupPlace, partyGroupIds } from '../../rules/party/party-groups.ts'
import { checkZoneTravel } from '../../rules/world/zone-travel.ts'
import { campaign, player, position, purse } from '../../testing/campaign.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { defineCommand } from '../define-command.ts'
import { applyGroupJoinOrSplit } from './join-or-split.ts'

const place = { description: '' }
const locations = [
  { ...place, id: 'coast', kind: 'region' as const, parentId: null, name: 'Coast' },
  { ...place, id: 'city', kind: 'city' as const, parentId: 'coast', name: 'City' },
  { ...place, id: 'mine', kind: 'town' as const, parentId: 'coast', name: 'Mine' },
]
/**
 * The cave keeps this null location, so a group that goes there is placed by a position on the
 * map; the city map overrides it.
 */
const plain = { image: '/art/map.webp', locationId: null, visible: true, anchors: [], markers: [] }
const entrance = { id: 'door', x: 0, y: 0, targetMapId: 'cave', label: 'Door', visibility: 'party' }
const maps = [
  mapRecordSchema.parse({ ...plain, id: 'city', name: 'City', locationId: 'city', connected: { links: [entrance] } }),
  mapRecordSchema.parse({ ...plain, id: 'cave', name: 'Cave', type: 'dungeon', grid: { columns: 10, rows: 5 } }),
]

/** Ana and Ben in the city; others as the test needs them. */
function party(groups: PartyGroup[], members: Record<string, string>, world: Partial<WorldState> = {}): CampaignTable {
  // Members maps a character to its group. Whoever isn't named gets no position record and counts
  // as one of the main group.
  const characterPositions = Object.entries(members).map(([purseId, groupId]) => position({ purseId, groupId }))
  // The world argument is spread last, so characterPositions given there replace the ones made
  // from members. The current location puts the main group in the city.
  return campaign({
    purses: ['ana', 'ben'].map((id) => purse({ id, name: id })),
    journal: {
      market: { locations, currentLocationId: 'city' },
      world: { ...emptyWorld(), maps, groups, characterPositions, ...world },
    },
  })
}

const group = (id: string, fields: Partial<PartyGroup> = {}): PartyGroup => ({
  id,
  name: id,
  colour: 'blue',
  letter: 'B',
  status: 'active',
  locationId: 'city',
  createdAt: 1,
  ...fields,
})

/** Where the scouts wanted to go. */
const planned: Journey = {
  id: 'way',
  status: 'proposed',
  requestedBy: 'ana',
  groupId: 'scouts',
  legs: [{ environment: 'Roads' }],
  pace: { preset: 'normal', milesPerDay: 24 },
  forcedMarchHours: 0,
  costs: { rations: false, mounts: false, payerId: null, mountHoldingIds: [] },
  elapsedMinutes: 0,
  downtimeIds: [],
  createdAt: 1,
}

/** Somebody's token goes to a map, and the character with it. */
const walk = defineCommand({
  kind: 'walk',
  forPlayers: true,
  schema: z.object({ purseId: z.string(), mapId: z.string() }),
  describe: () => 'Walk to a map',
  run(context, { purseId, mapId }) {
    const { before } = context
    const [mover, map] = [findById(before.purses, purseId), findById(before.journal.world?.maps ?? [], mapId)]
    // Nothing is applied unless the change is a join or a split, so a walk that means neither
    // leaves the groups as they were.
    const change = mover && checkZoneTravel(before, mover, mapId)
    if (mover && map && (change?.kind === 'join' || change?.kind === 'split'))
      applyGroupJoinOrSplit(context, { purse: mover, change, map, at: { column: 4, row: 2 } })
  },
})

/**
 * The id of a new group is derived from the command's id, so with the id w a split makes the group
 * split-w.
 */
const go = (table: CampaignTable, purseId: string, mapId: string) =>
  runCommand(table, player(purseId), walk, { id: 'w', kind: 'walk', purseId, mapId })

/**
 * One row for each group, its id first and then its members: a main group with ben alone in it
 * gives ['main', 'ben'].
 */
const groupsOf = (table: CampaignTable) =>
  partyGroupIds(table).map((id) => [id, ...groupMembers(table, id).map((member) => member.id)])
const told = (table: CampaignTable) => table.journal.events.at(-1)?.summary

/**
 * The centre of column 4, row 2 on the cave's grid of 10 by 5, as fractions of the map: 4.5 / 10 =
 * 0.45 and 2.5 / 5 = 0.5.
 */
const cavern = { mapId: 'cave', x: 0.45, y: 0.5, environment: 'Other', description: 'Cave' } as const

test('whoever leaves the others makes a group of its own, where the token stands', () => {
  // Without groups or members, both start in the main group in the city, so ben is left behind to
  // lead it.
  const table = go(party([], {}), 'ana', 'cave')
  expect(groupsOf(table)).toEqual([
    ['main', 'ben'],
    ['split-w', 'ana'],
  ])
  expect(table.journal.world?.groups?.[0]).toMatchObject({ name: 'ana — Cave', colour: 'blue', letter: 'B' })
  expect(groupPlace(table, 'split-w')).toEqual({ locationId: null, position: cavern })
  expect(told(table)).toBe('ana split off: Cave.')
  const back = go(table, 'ana', 'city')
  expect([groupsOf(back), told(back)]).toEqual([[['main', 'ana', 'ben']], 'ana rejoined Main group in City.'])
  // The walk back ended split-w, the last active group, and with it the record that names the main
  // group.
  expect(back.journal.world?.mainGroup).toBeUndefined()
})

test('whoever leaves a hidden group is as hidden, under a name that tells no place', () => {
  // Both are in the hidden group, so ana isn't the last one there and has to split off instead of
  // taking it along.
  const hidden = party([group('thieves', { hidden: true })], { ana: 'thieves', ben: 'thieves' })
  const gone = go(hidden, 'ana', 'cave')
  expect(gone.journal.world?.groups).toMatchObject([{ id: 'thieves' }, { id: 'split-w', name: 'ana', hidden: true }])
  // The main group is in the city, too.
  expect(groupMembers(go(gone, 'ana', 'city'), 'thieves')).toHaveLength(2)
})

test('whoever left a party without a place finds it again where its tokens are', () => {
  const token = {
    id: 'ben',
    label: 'Ben',
    kind: 'character',
    entityId: 'ben',
    column: 1,
    row: 1,
    visibility: 'party',
  } as const
  const camp = { ...plain, id: 'camp', name: 'Camp', grid: { columns: 10, rows: 5 }, tokens: [token] }
  const gone = party([group('scouts', { locationId: null, position: cavern })], { ana: 'scouts' })
  const { journal } = gone
  const world = {
    ...emptyWorld(),
    ...journal.world,
    maps: [...maps, mapRecordSchema.parse({ ...camp, connected: { links: [entrance] } })],
  }
  // With no current location, the main group has no place of its own. Ben is in it and his token
  // stands on the camp map, which is what makes ana's walk there a join.
  const unplaced = { ...gone, journal: { ...journal, market: { locations, currentLocationId: null }, world } }
  expect(groupsOf(go(unplaced, 'ana', 'camp'))).toEqual([['main', 'ana', 'ben']])
})

test('a map of no location still leads to one if its place has any', () => {
  const deep = { id: 'deep', name: 'Deep', kind: 'dungeon' } as const
  // The cave map has no location, but the zone around it lists the mine. The new group therefore
  // gets that location and no position.
  const zones: Zone[] = [{ ...deep, mapIds: ['cave'], locationIds: ['mine'], settings: { travel: 'free' } }]
  expect(groupPlace(go(party([], {}, { zones }), 'ana', 'cave'), 'split-w')).toEqual({ locationId: 'mine' })
})

test('the last one of the main group keeps it, and whoever is met joins it', () => {
  const table = go(party([group('scouts', { locationId: null, position: cavern })], { ana: 'scouts' }), 'ben', 'cave')
  // Ben is alone in the main group, which can't end, so the scouts are merged into it although he
  // is the one who walked.
  expect(groupsOf(table)).toEqual([['main', 'ana', 'ben']])
  // The main group takes over the place where the scouts were.
  expect(groupPlace(table, 'main')).toEqual({ locationId: null, position: cavern })
  // The event uses the name from before the walk, although the scouts are the group that ended.
  expect(told(table)).toBe('ben rejoined scouts in Cave.')
})

test('the last one of another group takes it along, or ends it with those that are met', () => {
  // Ben is in the main group here, so ana is alone in the scouts and nobody is in the cave yet.
  const alone = party([group('scouts')], { ana: 'scouts' })
  const gone = go(alone, 'ana', 'cave')
  expect([groupPlace(gone, 'scouts').position, told(gone)]).toEqual([cavern, 'scouts went to Cave.'])
  const guards = group('guards', { colour: 'red', letter: 'C', locationId: null, position: cavern })
  const third = campaign({
    ...party([group('scouts'), guards], { ana: 'scouts', cleo: 'guards' }, { journeys: [planned] }),
    purses: ['ana', 'ben', 'cleo'].map((id) => purse({ id, name: id })),
  })
  // The guards are already in the cave, so the scouts end and ana is counted with cleo.
  const met = go(third, 'ana', 'cave')
  expect(groupsOf(met)).toEqual([
    ['main', 'ben'],
    ['guards', 'ana', 'cleo'],
  ])
  // The journey that the scouts had proposed is cancelled together with the group.
  expect(met.journal.world?.journeys).toMatchObject([{ status: 'cancelled' }])
})

test('the last player takes the companions along, unless that would show a hidden group', () => {
  const rex = purse({ id: 'rex', name: 'Rex', control: 'npc' })
  // The scouts always start in the cave, and whoever members leaves out, rex included, starts in
  // the main group in the city.
  const met = (last: string, mapId: string, members: Record<string, string>, hidden = false) => {
    const { purses, ...rest } = party([group('scouts', { locationId: null, position: cavern, hidden })], members)
    return groupsOf(go(campaign({ ...rest, purses: [...purses, rex] }), last, mapId))
  }
  const together = [['main', 'ana', 'ben', 'rex']]
  expect(met('ben', 'cave', { ana: 'scouts' })).toEqual(together)
  expect(met('ana', 'city', { ana: 'scouts', rex: 'scouts' })).toEqual(together)
  // Here rex stays behind as the main group: merging the hidden scouts into it would make them
  // visible, so ben joins them alone.
  expect(met('ben', 'cave', { ana: 'scouts' }, true)).toEqual([
    ['main', 'rex'],
    ['scouts', 'ana', 'ben'],
  ])
})

// In the first row ben's record takes him out of the party, which leaves ana alone in the main
// group. In the second the record is ana's own.
test.each([
  [
    'the last one of the party',
    party([], { ana: 'main' }, { characterPositions: [position({ purseId: 'ben', inParty: false })] }),
    'Ask your DM to move the party.',
  ],
  [
    'somebody who is elsewhere',
    party([], {}, { characterPositions: [position({ inParty: false })] }),
    "ana isn't with the party. Ask your DM.",
  ],
])('%s stays', (_, table, sentence) => {
  expect(() => go(table, 'ana', 'cave')).toThrow(sentence)
})
