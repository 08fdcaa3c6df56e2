/*
 * Runs the group commands against small campaigns and checks the resulting table, the events and
 * what a player's view shows. The tests build a party with `party` or `apart`, then send commands
 * with `send`, with `act`, which adds the present layout as `before`, or with `actTogether` for a
 * batch. A command yields a new table, so a test can send several alternatives from one starting
 * point. Many tests turn on which changes made meanwhile make a command stale, and on what players
 * may learn of hidden things.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import { applyCommands } from '../../engine/apply-commands.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import type { PartyGroupRequest } from '../../records/party/party-group-request.ts'
import { type MapGrid, mapGridSchema } from '../../records/world/map-grid.ts'
import { emptyWorld, readWorld, type WorldState } from '../../records/world/world-state.ts'
import { groupMembers, partyLayoutFingerprint } from '../../rules/party/group-members.ts'
import { mergeProblem } from '../../rules/party/merge-groups.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import { atGroupLocation } from '../../rules/party/reach.ts'
import { campaign, dm, mapRecord, player, position, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * The name equals the id, so the expected event texts can be read off the ids.
 */
const place = (id: string, kind: MarketLocation['kind'], parentId: string | null): MarketLocation => ({
  id,
  kind,
  parentId,
  name: id,
  description: '',
})
/**
 * The docks lie in the city and the city on the coast. The merge tests rely on this chain, where
 * one place contains another.
 */
const locations = [place('coast', 'region', null), place('city', 'city', 'coast'), place('docks', 'area', 'city')]

/** Four friends in the city, split as the test needs it. */
function party(world: Partial<WorldState> = {}, currentLocationId: string | null = 'city'): CampaignTable {
  // `currentLocationId` is where the main group is; null puts it at no particular place. Fields
  // given in `world` replace those of the empty world.
  return campaign({
    purses: ['ana', 'ben', 'cleo', 'dora'].map((id) => purse({ id, name: id })),
    journal: { market: { locations, currentLocationId }, world: { ...emptyWorld(), ...world } },
  })
}

const group = (id: string, colour: PartyGroup['colour'], fields: Partial<PartyGroup> = {}): PartyGroup => ({
  id,
  name: id,
  colour,
  status: 'active',
  locationId: 'city',
  createdAt: 1,
  ...fields,
})

/** Ben scouts alone, Cleo guards alone, the others are the main group. */
const apart = (
  fields: Partial<PartyGroup> = {},
  currentLocationId: string | null = 'city',
  world: Partial<WorldState> = {},
) =>
  party(
    {
      ...world,
      groups: [group('scouts', 'blue', fields), group('guards', 'red', { locationId: currentLocationId })],
      characterPositions: [
        position({ purseId: 'ben', groupId: 'scouts' }),
        position({ purseId: 'cleo', groupId: 'guards' }),
      ],
    },
    currentLocationId,
  )

/**
 * The fields come last, so a test that sends several commands can give its own id in place of "c".
 */
const send = (table: CampaignTable, fields: object, actor: Actor = dm) =>
  applyCommand(table, actor, unchecked({ id: 'c', ...fields }))

/** Sends a command that knows how the groups stand. */
const act = (table: CampaignTable, fields: object, actor?: Actor) =>
  send(table, { before: partyLayoutFingerprint(table), ...fields }, actor)

/** Sends several together, each with the groups as the one before leaves them. */
function actTogether(table: CampaignTable, all: readonly object[]): CampaignTable {
  // With this set present, the rehearsal below notes a group that is empty halfway instead of
  // refusing the command.
  const options = { emptiedGroups: new Set<string>() }
  let current = table
  // Rehearses the commands one by one, because the layout each must send depends on those before
  // it. The tables made here are dropped and only the commands are kept.
  const commands = all.map((fields, index) => {
    const command = unchecked({ id: `c-${index}`, before: partyLayoutFingerprint(current), ...fields })
    current = applyCommand(current, dm, command, options)
    return command
  })
  // Starts again from the first table, now as one batch, and it is this result that the tests
  // judge.
  return applyCommands(table, dm, commands)
}

const members = (table: CampaignTable, groupId: string) => groupMembers(table, groupId).map(({ id }) => id)
const events = (table: CampaignTable) => table.journal.events.map(({ summary }) => summary)

/**
 * Takes ben and cleo to the docks, which leaves ana and dora as the main group.
 */
const newGroup = { id: 'scouts', name: 'Scouts', colour: 'blue', locationId: 'docks', memberIds: ['ben', 'cleo'] }

test('the party splits, and everybody is told who goes, but not where', () => {
  const table = act(party(), { kind: 'party-split' as const, groups: [{ ...newGroup, hidden: true }] })
  expect([members(table, 'main'), members(table, 'scouts')]).toEqual([
    ['ana', 'dora'],
    ['ben', 'cleo'],
  ])
  expect(groupPlace(table, 'scouts').locationId).toBe('docks')
  expect(table.journal.world?.groups?.[0]?.letter).toBe('B')
  // The second event names the docks. The group is hidden, so ana's view below holds just one of
  // the two.
  expect(events(table)).toEqual(['The party split into 2 groups: Main group, Scouts.', 'Scouts at docks (ben, cleo)'])
  expect(events(playerView(table, player('ana')) as CampaignTable)).toHaveLength(1)
})

test('a party splits and merges though it went on meanwhile, but takes nobody from where they weren’t seen', () => {
  // Taken while the party is whole and in the city, and sent again below after both have changed.
  const before = partyLayoutFingerprint(party())
  const there = send(party(), { kind: 'party-location', before: 'city', locationId: 'docks' })
  const split = { kind: 'party-split', before, groups: [newGroup] } as const
  // Passes with the old layout: the party moved to the docks, but nobody changed groups.
  const scouting = send(there, split)
  expect(members(scouting, 'scouts')).toEqual(['ben', 'cleo'])
  // Cleo was seen in the main group and is in scouts by now, so the same old layout is refused.
  const others = { ...split, groups: [{ ...newGroup, id: 'owls', memberIds: ['cleo', 'dora'] }] }
  expect(() => send(scouting, others)).toThrow("The party's groups changed.")
  const seen = partyLayoutFingerprint(scouting)
  const named = act(scouting, {
    kind: 'party-group-edit',
    groupId: 'scouts',
    name: 'Owls',
    colour: 'red',
    hidden: false,
  })
  // `seen` predates the new name and colour. A merge compares groups, status and members, so it
  // still goes through.
  const merge = { kind: 'party-merge', before: seen, groupIds: ['main', 'scouts'], intoLocationId: 'docks' }
  expect(members(send(named, merge), 'main')).toHaveLength(4)
})

test('whoever stays behind on the road is there, out of reach of shops, until the others come back', () => {
  const maps = [mapRecord('land', { type: 'regional' })]
  const partyPosition = { mapId: 'land', x: 0.5, y: 0.5, environment: 'Roads', description: 'On the road' } as const
  // Without a location the new group stays at the party's point on the map.
  const ill = { ...newGroup, locationId: null }
  const table = act(party({ maps, partyPosition }, null), { kind: 'party-split' as const, groups: [ill] })
  expect(groupPlace(table, 'scouts')).toEqual({ locationId: null, position: partyPosition })
  // On the road a group is at no location, so what belongs to the city is out of its reach.
  expect(atGroupLocation({ locationId: 'city' }, table, ['scouts'])).toBe(false)
  // Only the main group travels on; the scouts keep the point on the road.
  const gone = send(table, {
    kind: 'party-location',
    before: null,
    beforePosition: canonicalJson(partyPosition),
    locationId: 'city',
  })
  const lost = { ...ill, id: 'lost', colour: 'red', memberIds: ['cleo'] }
  const apart = act(gone, { kind: 'party-split' as const, groups: [lost] })
  // Cleo splits off after the main group reached the city, yet a group sent to no location is
  // placed where the scouts were left.
  expect(groupPlace(apart, 'lost')).toEqual(groupPlace(apart, 'scouts'))
  const merge = { kind: 'party-merge' as const, groupIds: ['main', 'scouts'], intoLocationId: null }
  // Merges from the table in which the main group hasn't gone on yet, so both groups share one
  // point and keep it.
  expect(groupPlace(act(table, merge), 'main')).toEqual({ locationId: null, position: partyPosition })

  const world = readWorld(table.journal.world)
  // Shifts the scouts along x while the main group stays at 0.5, and gives the map a grid if one
  // is passed.
  const scoutsAt = (x: number, grid?: MapGrid) => {
    const groups = world.groups?.map((group) => ({ ...group, position: { ...partyPosition, x } }))
    const land = mapRecord('land', { type: 'regional', grid })
    return { ...table, journal: { ...table.journal, world: { ...world, groups, maps: [land] } } }
  }
  const wide = mapGridSchema.parse({ columns: 5, rows: 5, feetPerTile: 5280 })
  // Without a grid of its own the map lets groups 0.02 apart merge, while 0.09 is refused below.
  expect(groupPlace(act(scoutsAt(0.52), merge), 'main')).toEqual({ locationId: null, position: partyPosition })
  // With five columns, 0.5 × 5 = 2.5 and 0.59 × 5 = 2.95 fall in the same column, and the groups
  // merge. 0.61 × 5 = 3.05 falls in the next one and is refused below.
  expect(members(act(scoutsAt(0.59, wide), merge), 'main')).toHaveLength(4)
  for (const apart of [scoutsAt(0.59), scoutsAt(0.61, wide)])
    expect(() => act(apart, merge)).toThrow('Merge waits: Main group is on the road.')
})

// Apart from the player's, each row spoils one thing in a split that would otherwise pass. The
// doubled group gets another id and colour, so that only its members clash.
describe('a split is refused', () => {
  test.each([
    ['by a player', {}, player('ana'), "Only the DM can split, merge or edit the party's groups."],
    ['from a stale screen', { before: '{}' }, dm, "The party's groups changed."],
    [
      'that leaves nobody behind',
      { groups: [{ ...newGroup, memberIds: ['ana', 'ben', 'cleo', 'dora'] }] },
      dm,
      'Keep at least one character in The party.',
    ],
    [
      'that has somebody twice',
      { groups: [newGroup, { ...newGroup, id: 'more', colour: 'red' }] },
      dm,
      'A character can be in only one group.',
    ],
    [
      'in the main group’s colour',
      { groups: [{ ...newGroup, colour: 'green' }] },
      dm,
      'Give each group its own color.',
    ],
    ['to nowhere', { groups: [{ ...newGroup, locationId: 'gone' }] }, dm, 'Choose an existing location.'],
  ])('%s', (_, fields, actor, sentence) => {
    // The row's fields are spread last; this is how '{}' replaces the layout that `act` supplies.
    expect(() => act(party(), { kind: 'party-split' as const, groups: [newGroup], ...fields }, actor)).toThrow(sentence)
  })
})

// Both names contain the dash, but only ben is a member of the group. Nobody is called Spies, so
// that name gives no place away and stays.
test.each([
  ['ben — Crypt', 'ben'],
  ['Spies — by night', 'Spies — by night'],
])('a group called “%s” is “%s” once its place is hidden', (name, told) => {
  // The group already has the name that is sent. A name typed anew in this command would be kept
  // whole.
  const hide = { kind: 'party-group-edit' as const, groupId: 'scouts', name, colour: 'blue', hidden: true }
  expect(act(apart({ name }), hide).journal.world?.groups?.[0]).toMatchObject({ name: told, hidden: true })
})

test('a group gets another name while it travels, unless somebody else has just named it', () => {
  const before = partyLayoutFingerprint(apart())
  const rename = { kind: 'party-group-edit', groupId: 'scouts', name: 'Owls', colour: 'blue', hidden: false } as const
  const goOn = { kind: 'party-location', groupId: 'scouts', before: 'city', locationId: 'docks' } as const
  // The scouts leave for the docks after `before` was taken. The new name is still accepted, since
  // only name, colour and hidden are compared.
  const away = applyCommand(apart(), dm, { id: 'go', ...goOn })
  const named = applyCommand(away, dm, { id: 'owls', before, ...rename })
  expect(named.journal.world?.groups?.[0]).toMatchObject({ name: 'Owls', locationId: 'docks' })
  // The old layout says "scouts" where the table now says "Owls", so this second name would
  // overwrite one its sender never saw.
  const other = { id: 'crows', before, ...rename, name: 'Crows' }
  expect(() => applyCommand(named, dm, other)).toThrow("The party's groups changed.")
})

describe('several changes of one save are judged by how they end', () => {
  const rename = (groupId: string, colour: string) => ({
    kind: 'party-group-edit' as const,
    groupId,
    name: groupId,
    colour,
    hidden: false,
  })
  const assign = (purseId: string, groupId: string) => ({ kind: 'party-group-assign' as const, purseId, groupId })

  // After the first command both groups are red, and after the third nobody is in scouts. Either
  // state would be refused if it were the end; the fourth command leaves one character in each.
  test('two groups exchange colours, and two lone scouts their groups', () => {
    const table = actTogether(apart(), [
      rename('scouts', 'red'),
      rename('guards', 'blue'),
      assign('ben', 'guards'),
      assign('cleo', 'scouts'),
    ])
    expect(table.journal.world?.groups?.map(({ colour }) => colour)).toEqual(['red', 'blue'])
    expect([members(table, 'scouts'), members(table, 'guards')]).toEqual([['cleo'], ['ben']])
  })

  test.each([
    ['a group without anybody', [assign('ben', 'guards')], 'scouts would be empty. Merge it instead.'],
    ['two groups of one colour', [rename('scouts', 'red')], 'Give each group its own color.'],
  ])('%s is refused', (_, commands, sentence) => {
    expect(() => actTogether(apart(), commands)).toThrow(sentence)
    // The same change sent alone, without a set to note emptied groups, is refused in the same
    // words.
    expect(() => act(apart(), commands[0] ?? {})).toThrow(sentence)
  })
})

describe('groups merge', () => {
  const merge = (groupIds: readonly string[], intoLocationId: string | null) => ({
    kind: 'party-merge' as const,
    groupIds,
    intoLocationId,
  })

  test('where one place lies in the other, and what was asked for them is withdrawn', () => {
    // The main group is in the city and the scouts at the docks, which lie in it, so the two count
    // as being together.
    const split = apart({ locationId: 'docks' })
    // Leaves a request pending, so that the merge has something to withdraw.
    const asked = send(split, ask, player('ben'))
    const table = act(asked, { ...merge(['main', 'scouts'], 'docks'), id: 'd' })
    // Cleo isn't among them: guards take no part in this merge.
    expect(members(table, 'main')).toEqual(['ana', 'ben', 'dora'])
    expect(groupPlace(table, 'main').locationId).toBe('docks')
    expect(table.journal.world?.groupRequests?.[0]).toMatchObject({
      status: 'withdrawn',
      reason: { text: 'The group merged.', showToPlayer: true },
    })
    expect(events(table).at(-1)).toBe('Groups merged: The party + scouts.')
  })

  test('in a campaign without places, until the party is whole', () => {
    // All three groups are named, so no group is left apart and the event speaks of regrouping
    // rather than of merged groups. "No particular place" is how a null location is written.
    const table = act(apart({ locationId: null }, null), merge(['main', 'scouts', 'guards'], null))
    expect(members(table, 'main')).toHaveLength(4)
    expect(table.journal.world?.mainGroup).toBeUndefined()
    expect(events(table).at(-1)).toBe('The party regrouped at no particular place.')
  })

  test.each([
    ['on the same floor of a dungeon', 'dungeon', undefined],
    ['but not somewhere in the land', 'regional', 'Merge waits: scouts is on the road.'],
  ] as const)('%s', (_, type, refusal) => {
    // The two rows differ in the type of the map alone, which decides whether a point on it counts
    // as being on the road.
    const floor = {
      id: 'floor',
      name: 'Floor',
      type,
      image: '/art/map.webp',
      locationId: null,
      visible: true,
      anchors: [],
      markers: [],
    }
    // Only the scouts have a point on the map; the main group has neither a location nor a
    // position.
    const at = { mapId: 'floor', x: 0.5, y: 0.5, environment: 'Other', description: 'Floor' } as const
    const table = apart({ locationId: null, position: at }, null, { maps: [floor] })
    // The rule and the command must agree: an empty text means the merge may go ahead, and
    // otherwise it is the sentence that the command throws.
    expect(mergeProblem(table, ['main', 'scouts'])).toBe(refusal ?? '')
    const regroup = () => act(table, merge(['main', 'scouts'], null))
    if (refusal) expect(regroup).toThrow(refusal)
    else expect(members(regroup(), 'main')).toContain('ben')
  })

  // Scouts on the coast may join the main group in the city, as the city lies on the coast. With
  // no location at all they can't be matched with the city.
  test('but not from different places', () => {
    expect(() => act(apart({ locationId: 'coast' }), merge(['main', 'scouts'], 'city'))).not.toThrow()
    expect(() => act(apart({ locationId: null }), merge(['main', 'scouts'], 'city'))).toThrow('at the same place')
  })
})

/**
 * The merge test above can use this constant because its body runs after the whole module has been
 * evaluated.
 */
const ask = {
  kind: 'party-group-request' as const,
  requestId: 'r',
  groupId: 'scouts',
  purseId: 'ben',
  locationId: 'coast',
}
/**
 * Requests and reviews go through `send`: their schemas are strict and know no `before`.
 */
const review = { kind: 'party-group-request-review' as const, id: 'd', requestId: 'r' }

describe('a player asks to move the group', () => {
  const asked = send(apart(), ask, player('ben'))

  test('which the DM’s word does, once', () => {
    const table = send(asked, { ...review, approve: true })
    expect(groupPlace(table, 'scouts').locationId).toBe('coast')
    expect(() => send(table, { ...review, id: 'e', approve: false })).toThrow('This request is already decided.')
  })

  test('and reads a reason only when it is meant for them', () => {
    const denied = (showToPlayer: boolean) => {
      const table = send(asked, { ...review, approve: false, reason: { text: 'An ambush', showToPlayer } })
      // The whole view is searched as text, so the reason would be found in an event as well as in
      // the request.
      return JSON.stringify(playerView(table, player('ben')))
    }
    expect(denied(true)).toContain('An ambush')
    expect(denied(false)).not.toContain('An ambush')
  })

  test('and whoever travels along hears of it, but not what was said to the DM', () => {
    // Ana and dora are the main group and ben is in scouts, so dora travels along and ben doesn't.
    const wish = { ...ask, groupId: 'main', purseId: 'ana', message: 'Trust me' }
    const table = send(apart(), wish, player('ana'))
    const seen = (id: string) => playerView(table, player(id)).journal.world?.groupRequests
    expect(seen('dora')).toMatchObject([{ id: 'r', purseId: 'ana', locationId: 'coast' }])
    // Dora's copy of the request lacks the message, and ben gets no list of requests at all.
    expect([JSON.stringify(seen('dora')).includes('Trust me'), seen('ben')]).toEqual([false, undefined])
    const again = { ...wish, id: 'd', requestId: 'd' }
    expect(() => send(table, again, player('ana'))).toThrow('Withdraw it first to ask again.')
    // The pattern is anchored at the end: dora must not get the hint to withdraw, because the
    // waiting request is ana's.
    expect(() => send(table, { ...again, purseId: 'dora' }, player('dora'))).toThrow(/waiting for the DM\.$/)
  })

  test('until they leave it: then those who stay may ask', () => {
    const wish = { ...ask, groupId: 'main', purseId: 'ana' }
    // Ana leaves the main group while her request for it is pending. That withdraws it, and dora's
    // no longer meets one that waits.
    const left = act(send(apart(), wish, player('ana')), {
      kind: 'party-group-assign',
      id: 'd',
      purseId: 'ana',
      groupId: 'scouts',
    })
    const again = send(left, { ...wish, id: 'e', requestId: 'e', purseId: 'dora' }, player('dora'))
    expect(again.journal.world?.groupRequests?.map(({ status }) => status)).toEqual(['withdrawn', 'pending'])
  })

  test('until it is there, whoever took it there', () => {
    // For this kind `before` is the place where the group was seen, and it replaces the layout
    // that `act` would send.
    const move = { kind: 'party-location' as const, groupId: 'scouts', before: 'city', locationId: 'coast' }
    const back = { ...move, before: 'coast', locationId: 'city', id: 'd' }
    // The group is taken back to the city first, since asking for the coast while there would be
    // refused as already done.
    const again = send(act(act(asked, move), back), { ...ask, id: 'e', requestId: 'e' }, player('ben'))
    // Nobody reviewed the first request; moving the group to the place it asked for settled it as
    // approved.
    expect(again.journal.world?.groupRequests?.map(({ status }) => status)).toEqual(['approved', 'pending'])
  })

  // Every row passes the checks that come before its own. Ana asking with her own character, for
  // instance, gets as far as the question whose group it is.
  test.each([
    ['the DM', ask, dm, 'the DM moves it directly'],
    ['somebody for another one', ask, player('ana'), "Ask for your own character's group."],
    ['somebody of another group', { ...ask, purseId: 'ana' }, player('ana'), 'only a group your character is in'],
    ['whoever is there', { ...ask, locationId: 'city' }, player('ben'), 'Your group is already there.'],
  ])('%s is refused', (_, fields, actor, sentence) => {
    expect(() => send(apart(), fields, actor)).toThrow(sentence)
  })

  test('who asked for a thousand moves may still ask', () => {
    const wish = { groupId: 'scouts', purseId: 'ben', locationId: 'coast', status: 'denied' } as const
    // All of them are denied, so the full list holds none that would block a new request.
    const decided = Array.from({ length: 1000 }, (_, createdAt): PartyGroupRequest => ({
      ...wish,
      id: `old-${createdAt}`,
      createdAt,
    }))
    const before = apart()
    const full = campaign({
      ...before,
      journal: { ...before.journal, world: { ...emptyWorld(), ...before.journal.world, groupRequests: decided } },
    })
    const requests = send(full, ask, player('ben')).journal.world?.groupRequests
    // 1000 + 1 − 1 = 1000: "old-0" made room, and the new request stands last.
    expect([requests?.length, requests?.[0]?.id, requests?.at(-1)?.id]).toEqual([1000, 'old-1', 'r'])
  })
})

test('a party that split a thousand times can still split: groups that nothing needs make room', () => {
  // Old-1 was merged into old-0, the others into the main group, so old-0 is the one record that
  // another still points to.
  const merged = Array.from({ length: 1000 }, (_, index) =>
    group(`old-${index}`, 'red', { status: 'merged', mergedInto: index === 1 ? 'old-0' : 'main' }),
  )
  const groups = act(party({ groups: merged }), { kind: 'party-split' as const, groups: [newGroup] }).journal.world
    ?.groups
  // Old-0 is the oldest but old-1 refers to it, so old-1 goes instead and the list stays at 1000
  // with scouts at its end.
  expect([groups?.length, groups?.[0]?.id, groups?.[1]?.id, groups?.at(-1)?.id]).toEqual([
    1000,
    'old-0',
    'old-2',
    'scouts',
  ])
})

test('a group moves at once, and where a hidden one goes stays with the DM', () => {
  const move = { kind: 'party-location' as const, groupId: 'scouts', before: 'city', locationId: 'docks' }
  const told = (table: CampaignTable) => JSON.stringify(playerView(table, player('ana')))
  const table = act(apart({ hidden: true }), move)
  expect(groupPlace(table, 'scouts').locationId).toBe('docks')
  // Compared as text with the view of a table where nothing moved, so neither an event nor a
  // changed field may hint at the move.
  expect(told(table)).toBe(told(apart({ hidden: true })))
  // The scouts are at the docks now, while the command still says they were seen in the city.
  expect(() => act(table, move)).toThrow('scouts moved elsewhere.')
})
