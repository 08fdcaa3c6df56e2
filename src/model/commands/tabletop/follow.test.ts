/*
 * Sends the commands that bring a character's token onto another map, and runs the rules that plan
 * such a trip, against small campaigns in memory. `haven` builds the usual table, and tests
 * override its maps or world; `claim` and `follow` then pass one command to `applyCommand`, and
 * `tokenOn` and `tokensOn` read the table that comes back. `follow` and `plan` build on
 * `playerView`, while the engine gets the full table, so what a player sees is kept apart from
 * what is stored. Planning tests feed the table after one trip into the next. The search for a
 * free square is tested by itself at the end.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { ApplyOptions } from '../apply-options.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import type { Zone } from '../../records/party/zone.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { tabletopSessionSchema } from '../../records/world/tabletop-session.ts'
import type { SquarePosition } from '../../records/world/square-position.ts'
import { emptyWorld, readWorld, type WorldState } from '../../records/world/world-state.ts'
import { characterToPlace } from '../../rules/maps/character-to-place.ts'
import { type FollowTrip, followersTo, nearestFreeSquare, planFollowTrip } from '../../rules/maps/follow-trip.ts'
import { isPartySplit } from '../../rules/party/party-groups.ts'
import { campaign, dm, mapRecord, player, purse } from '../../testing/campaign.ts'
import { playerView } from '../../view/player-view.ts'

/**
 * Ten squares a side make a square a tenth of the map, which turns the fractions of links and fog
 * into squares: x 0.95 and y 0.05 lie in column 9, row 0, counted from zero.
 */
const grid = mapGridSchema.parse({ columns: 10, rows: 10 })
const ana = player('ana')

const town = (id: string): MarketLocation => ({ id, kind: 'town', parentId: 'coast', name: id, description: '' })
/**
 * The region takes its fields from `town` too, so `parentId` has to be set back to null, or the
 * coast would be its own parent. Haven and Reef lie beneath it side by side.
 */
const locations = [{ ...town('coast'), kind: 'region' as const, parentId: null }, town('Haven'), town('Reef')]

/**
 * `fields` come last and win over the defaults, so a case names just what differs, such as
 * `locked` or another `id`. Without them the token stands in column 1, row 1.
 */
const token = (entityId: string, fields: object = {}) => ({
  id: `${entityId}-token`,
  label: entityId,
  kind: 'character',
  entityId,
  column: 1,
  row: 1,
  visibility: 'party',
  ...fields,
})

/**
 * A field given as undefined counts as well: `{ grid: undefined }` overwrites the shared grid,
 * which is how the cases about a map without squares are made.
 */
const map = (id: string, locationId: string, fields: object = {}) =>
  mapRecord(id, { locationId, grid, tokens: [], ...fields })

/**
 * The link lies in square 0,0 and not where Ana stands, so a return to the entrance can be told
 * from a return to her old square.
 */
const road = { links: [{ id: 'road', x: 0, y: 0, targetMapId: 'reef', label: 'Road', visibility: 'party' }] }

/**
 * Uncovers the map from 0.3 onwards both ways: square 4,4 is lit, while 1,1, where Ana's token
 * starts, stays dark.
 */
const lit = { id: 'lit', kind: 'rectangle', reveal: true, a: { x: 0.3, y: 0.3 }, b: { x: 1, y: 1 } }

/** Ana stands in the inn of Haven, where the cellar is, too. A road leads to Reef, and none to the far isle. */
function haven(fields: Record<string, object> = {}, world: Partial<WorldState> = {}): CampaignTable {
  // `fields` is looked up by the names used here, even if an entry changes the map's `id`. Its
  // values replace whole properties: giving the inn `tokens` drops the default token together with
  // its `controllerPurseIds`. The isle belongs to the coast itself and not to a town, and going
  // there counts as a journey below.
  const maps = [
    map('inn', 'Haven', { tokens: [token('ana', { controllerPurseIds: ['ben'] })], connected: road, ...fields['inn'] }),
    map('cellar', 'Haven', fields['cellar']),
    map('reef', 'Reef', fields['reef']),
    map('isle', 'coast', fields['isle']),
  ]
  // `world` is spread last, so a test that passes its own `tabletop` also loses `followView: true`
  // and has to set it again if tokens should go along.
  return campaign({
    purses: ['ana', 'ben'].map((id) => purse({ id, name: id })),
    journal: {
      market: { locations, currentLocationId: 'Haven' },
      world: { ...emptyWorld(), maps, tabletop: tabletopSessionSchema.parse({ followView: true }), ...world },
    },
  })
}

/**
 * A map that isn't there and a map without tokens both give an empty list, so callers can count or
 * compare without checking first.
 */
const tokensOn = ({ journal }: CampaignTable, mapId: string) =>
  readWorld(journal.world).maps.find(({ id }) => id === mapId)?.tokens ?? []
/**
 * Looks for Ana by `entityId`, since the token's own `id` may change on the way: a claim puts her
 * down as `new`.
 */
const tokenOn = (table: CampaignTable, mapId: string): MapToken | undefined =>
  tokensOn(table, mapId).find(({ entityId }) => entityId === 'ana')

const at = { column: 4, row: 4 }

/**
 * Sends the claim against the full table, without the player's view in between. `fields` are
 * spread last and may override any part, such as `purseId` for somebody else's character.
 */
function claim(table: CampaignTable, mapId: string, fields: object = {}, actor: Actor = ana, options?: ApplyOptions) {
  const place = { mapId, grid: canonicalJson(grid), purseId: 'ana', tokenId: 'new', at }
  return applyCommand(table, actor, { id: 'c', kind: 'map-token-claim', ...place, ...fields }, options)
}

/** Whether Ana's player is offered to place her there. */
function isOffered(table: CampaignTable, mapId: string): boolean {
  // Asks from the player's side: the table is cut down to what Ana sees before the rule is
  // consulted, and a map missing from that view counts as not offered.
  const seen = playerView(table, ana)
  const there = findById(readWorld(seen.journal.world).maps, mapId)
  return there !== undefined && characterToPlace(seen, there, ana) !== undefined
}

/** Follows with the tokens as Ana's player sees them. */
function follow(table: CampaignTable, mapId: string, fields: object = {}, actor: Actor = ana, options?: ApplyOptions) {
  const seen = playerView(table, actor)
  // Both come from the view, so a token that the player can't see is undefined here and goes into
  // the command as null.
  const [from, to] = [tokenOn(seen, 'inn'), tokenOn(seen, mapId)]
  // The two `before` fields state what the player believes to stand on either map; if that doesn't
  // fit the table, the engine refuses. The id is that of a token already on the target map, else
  // that of the one leaving, else `new`.
  const command = {
    id: 'c',
    kind: 'map-token-follow' as const,
    mapId,
    grid: canonicalJson(grid),
    purseId: 'ana',
    fromMapId: 'inn',
    beforeFrom: from ?? null,
    beforeTo: to ?? null,
    tokenId: to?.id ?? from?.id ?? 'new',
    at,
    ...fields,
  }
  return applyCommand(table, actor, command, options)
}

/**
 * Lets characters split off without asking. It covers Haven and not Reef, which is enough for a
 * trip that starts in Haven; without this zone the same trip is refused with 'ask the party
 * first.'
 */
const free: Zone = {
  id: 'free',
  name: 'Haven',
  kind: 'town',
  mapIds: [],
  locationIds: ['Haven'],
  settings: { travel: 'free', splitRule: 'allow' },
}
/**
 * Without options this record alone counts as a fight in progress at the inn, where Ana's token
 * stands. `mapCombat` with the status `concluded` overrules it.
 */
const fight = {
  id: 'f',
  encounterId: 'e',
  encounterRevision: 0,
  mapId: 'inn',
  mode: 'theatre',
  phase: 'active',
  scaleConfirmed: false,
  showPlayers: true,
  returnMapId: 'inn',
  returnCamera: { x: 0, y: 0, zoom: 1 },
} as const

const fought = { id: 'f', mapId: 'inn', mode: 'theatre' }

/** Two floors that belong to no place: only her token, which fog covers, tells where Ana is. */
const crypt = campaign({
  purses: ['ana', 'ben'].map((id) => purse({ id, name: id })),
  journal: {
    world: {
      ...emptyWorld(),
      maps: [
        mapRecord('upper', { grid, tokens: [token('ana')], tabletop: { movement: 'auto', fog: { enabled: true } } }),
        mapRecord('deep', { grid, tokens: [] }),
      ],
    },
  },
})

describe('a player places a character', () => {
  test('within its place, and elsewhere where characters may split off', () => {
    expect([isOffered(haven(), 'cellar'), isOffered(haven({}, { zones: [free] }), 'reef')]).toEqual([true, true])
    const vision = { enabled: true, rangeFeet: 60, darkvisionFeet: 30 }
    // The claim itself sends no vision, so finding it on the new token shows that the engine took
    // it from the one at the inn. That one is then cleared away, and Ana stands on one map.
    const placed = claim(haven({ inn: { tokens: [token('ana', { vision })] } }), 'cellar')
    expect(tokenOn(placed, 'cellar')).toMatchObject({ id: 'new', label: 'ana', vision, ...at })
    expect(placed.journal.events).toMatchObject([{ summary: "ana's token placed", purseId: 'ana' }])
    expect(tokensOn(placed, 'inn')).toEqual([])
    const split = claim(haven({}, { zones: [free] }), 'reef')
    expect(split.journal.world?.groups).toMatchObject([{ name: 'ana — reef', locationId: 'Reef' }])
  })

  test.each([
    ['that the DM has locked', { inn: { tokens: [token('ana', { locked: true })] } }],
    ['over the land', { inn: { type: 'regional' } }],
  ])('beside a token of theirs %s', (_, maps) => {
    // Unlike an ordinary claim, these leave the old token where it is, so one token on each of the
    // two maps is expected afterwards.
    const placed = claim(haven(maps), 'cellar')
    expect(['inn', 'cellar'].map((mapId) => tokensOn(placed, mapId).length)).toEqual([1, 1])
  })

  test('on another floor than the fight in their turn, and only then', () => {
    // The fight is at the inn, and the cellar belongs to the same place, so the turn decides: with
    // `activeId` ana the token changes floors, with ben the same claim throws.
    const place = (activeId: string) =>
      claim(haven({}, { combat: fight }), 'cellar', {}, ana, {
        mapCombat: { encounterId: 'e', status: 'active', activeId },
      })
    expect(['inn', 'cellar'].map((mapId) => tokensOn(place('ana'), mapId).length)).toEqual([0, 1])
    expect(() => place('ben')).toThrow('Not your turn')
  })

  // Two rows differ in what the fog hides. At the inn it covers the token that is already there,
  // and the player reads the same sentence as for a token in plain sight; in the cellar it covers
  // the square asked for. The DM, who sees everything, is told outright that the token exists.
  test.each<[string, CampaignTable, string, object, Actor, string]>([
    ['of somebody else', haven(), 'cellar', { purseId: 'ben' }, ana, "You can only place your own character's token."],
    ['that is gone', haven(), 'cellar', { purseId: 'gone' }, dm, 'This character is unavailable.'],
    ['that is there', haven(), 'inn', {}, ana, "That character can't be placed here right now."],
    [
      'that stands in the fog',
      haven({ inn: { tabletop: { movement: 'auto', fog: { enabled: true, shapes: [lit] } } } }),
      'inn',
      {},
      ana,
      "That character can't be placed here right now.",
    ],
    ['that is there, as the DM', haven(), 'inn', {}, dm, 'ana already has a token on this map.'],
    [
      'where the DM moves',
      haven({ cellar: { tabletop: {} } }),
      'cellar',
      {},
      ana,
      'The DM moves the tokens on this map.',
    ],
    [
      'that is locked',
      haven({ cellar: { tabletop: { movement: 'auto', lockedPurseIds: ['ana'] } } }),
      'cellar',
      {},
      ana,
      "The DM has locked ana's movement on this map.",
    ],
    [
      'in the dark',
      haven({ cellar: { tabletop: { movement: 'auto', fog: { enabled: true } } } }),
      'cellar',
      {},
      ana,
      'Choose a visible square.',
    ],
    ['a journey away', haven(), 'isle', {}, ana, 'This trip takes about 2 days.'],
    ['away from where fog covers it', crypt, 'deep', {}, ana, 'This trip takes about 1 day.'],
    ['away from the party', haven(), 'reef', {}, ana, 'Going to reef would split ana off: ask the party first.'],
    [
      'away from a fight',
      haven({}, { zones: [free], combat: fight, tabletop: tabletopSessionSchema.parse({ presentation: fought }) }),
      'reef',
      {},
      ana,
      'Finish the encounter before leaving.',
    ],
    [
      'where nobody of theirs sees',
      haven({ cellar: { tabletop: { movement: 'auto', vision: 'individual', ambientLight: true } } }),
      'cellar',
      {},
      ana,
      'Choose a visible square.',
    ],
  ])('but none %s', (_, table, mapId, fields, actor, sentence) => {
    expect(() => claim(table, mapId, fields, actor)).toThrow(sentence)
    // Offer and refusal have to agree, or a player would be shown a choice that then fails. This
    // is checked where Ana claims her own character, since `isOffered` asks for her seat alone.
    if (actor === ana && !('purseId' in fields)) expect(isOffered(table, mapId)).toBe(false)
  })
})

describe('a token goes along to the map that its player opens', () => {
  test('as it was, with all that a player doesn’t see of it', () => {
    // The command carries the token as Ana's view shows it, but the expected one is built from the
    // full table, with ben in `controllerPurseIds`. Just the square may differ: 1,1 becomes 4,4.
    const after = follow(haven(), 'cellar')
    expect(tokenOn(after, 'inn')).toBeUndefined()
    expect(tokenOn(after, 'cellar')).toEqual({ ...tokenOn(haven(), 'inn'), ...at })
    expect(after.journal.events).toMatchObject([{ summary: "ana's token followed to cellar", purseId: 'ana' }])
  })

  test('beside whoever came in meanwhile, but not beside somebody hidden', () => {
    // Ben's token stands on the wanted square 4,4. If the party sees him, Ana lands on 3,3, the
    // first square by rows in the ring around it. If he is shown to the DM alone, she shares his
    // square, because stepping aside would give him away.
    const came = (visibility: string) =>
      tokenOn(follow(haven({ cellar: { tokens: [token('ben', { ...at, visibility })] } }), 'cellar'), 'cellar')
    expect(came('dm')).toMatchObject(at)
    expect(came('party')).toMatchObject({ column: 3, row: 3 })
  })

  test.each(['cellar', 'reef'])('from a fight that is over, though its map still shows it, to the %s', (mapId) => {
    // The record still says `active`; without `ended`, following to the cellar would be refused
    // with 'In combat: your token stays on inn.'
    const fought = haven({}, { zones: [free], combat: fight })
    const ended = { mapCombat: { encounterId: 'e', status: 'concluded' } } as const
    expect(tokenOn(follow(fought, mapId, {}, ana, ended), mapId)).toBeDefined()
  })

  test('to where it stands there already', () => {
    // Ana has a token on both maps. `toBe` asks for the very same object, so the one in the cellar
    // must not be moved to `at`; the one at the inn goes.
    const table = haven({ cellar: { tokens: [token('ana', { id: 'other' })] } })
    const after = follow(table, 'cellar')
    expect(tokensOn(after, 'inn')).toEqual([])
    expect(tokenOn(after, 'cellar')).toBe(tokenOn(table, 'cellar'))
  })

  test('and from group to group', () => {
    const there = {
      id: 'g',
      name: 'Scouts',
      colour: 'blue',
      status: 'active',
      locationId: 'Reef',
      createdAt: 1,
    } as const
    const ben = { purseId: 'ben', inParty: true, locationId: null, visible: true, sheetVisible: true, groupId: 'g' }
    // A third character with no position on record, so that Ana leaves somebody behind when she
    // joins Ben's group at Reef.
    const rest = purse({ id: 'cleo', name: 'cleo' })
    const table = haven({}, { zones: [free], groups: [there], characterPositions: [ben] })
    const after = follow(campaign({ ...table, purses: [...table.purses, rest] }), 'reef')
    expect(after.journal.world?.characterPositions).toContainEqual(
      expect.objectContaining({ purseId: 'ana', groupId: 'g' }),
    )
  })

  test('into what is seen of the other map, wherever its player thought that there was room', () => {
    // Hides the outer `lit` behind a smaller one that starts at 0.6, which leaves the wanted
    // square 4,4 dark. The token goes to 6,6, the nearest lit square, two rings away; with nothing
    // lit the follow is refused.
    const lit = { id: 'lit', kind: 'rectangle', reveal: true, a: { x: 0.6, y: 0.6 }, b: { x: 1, y: 1 } }
    const dark = (shapes: object[]) =>
      haven({ cellar: { tabletop: { movement: 'auto', fog: { enabled: true, shapes } } } })
    expect(tokenOn(follow(dark([lit]), 'cellar'), 'cellar')).toMatchObject({ column: 6, row: 6 })
    expect(() => follow(dark([]), 'cellar')).toThrow('Choose a visible square.')
  })

  test('down the stairs into fog, and nowhere else', () => {
    // The way back to the inn marks the entrance. `secret` comes first in the list and would lead
    // to square 0,0, but it is for the DM, so `up` has to be chosen: column 9, row 0.
    const up = { id: 'up', x: 0.95, y: 0.05, targetMapId: 'inn', label: 'Up', visibility: 'party' }
    const secret = { ...up, id: 'secret', x: 0.05, visibility: 'dm' }
    const fog = (shapes: object[]) => ({
      locationId: null,
      connected: { links: [secret, up] },
      tabletop: { movement: 'auto', fog: { enabled: true, shapes } },
    })
    // The stairs are dark both times, as `lit` begins at row 3. With it the wanted square 4,4 is
    // lit, and the token must still land on the stairs. This reef has no location, so the new
    // group is recorded by map and point.
    for (const shapes of [[], [lit]]) {
      const after = follow(haven({ reef: fog(shapes) }, { zones: [free] }), 'reef')
      expect(tokenOn(after, 'reef')).toMatchObject({ column: 9, row: 0 })
      expect(after.journal.world?.groups).toMatchObject([{ position: { mapId: 'reef', x: 0.95, y: 0.05 } }])
    }
  })

  test('out of a fight that only the DM knows of, or a refusal would tell', () => {
    // Differs from the case 'from a fight' just in `showPlayers`: there the follow is refused,
    // here it has to succeed.
    const ambush = { ...fight, showPlayers: false }
    expect(tokenOn(follow(haven({}, { combat: ambush }), 'cellar'), 'cellar')).toBeDefined()
  })

  // `toThrow` with a string accepts a message that contains it, so some rows give a part of the
  // sentence. Two rows send a belief that doesn't fit: one has the token in column 2 while it
  // stands in column 1, the other names no map that it left.
  test.each<[string, CampaignTable, string, object, string]>([
    ['onto the same map', haven(), 'inn', {}, 'Your token is already on this map.'],
    [
      'unless the DM lets it',
      haven({}, { tabletop: tabletopSessionSchema.parse({}) }),
      'cellar',
      {},
      "The DM hasn't turned on",
    ],
    ['where there is no grid', haven({ cellar: { grid: undefined } }), 'cellar', {}, 'This map has no combat grid.'],
    ['from a fight', haven({}, { combat: fight }), 'cellar', {}, 'In combat: your token stays on inn.'],
    ['from where the DM moves', haven({ inn: { tabletop: {} } }), 'cellar', {}, 'The DM moves the tokens on inn.'],
    [
      'when it is locked',
      haven({ inn: { tokens: [token('ana', { locked: true })] } }),
      'cellar',
      {},
      "The DM has locked ana's token.",
    ],
    [
      'when it went elsewhere',
      haven(),
      'cellar',
      { beforeFrom: token('ana', { column: 2 }) },
      'Your token moved or changed.',
    ],
    ['from nowhere', haven(), 'cellar', { fromMapId: null }, 'Your token moved or changed.'],
    ['on a journey', haven(), 'isle', {}, 'Ask your DM to plan the journey.'],
    ['away from the party', haven(), 'reef', {}, 'ask the party first.'],
    [
      'where the party stays together',
      haven({}, { splitRule: { rule: 'block', majority: 'majority', minutes: 5 } }),
      'reef',
      {},
      'Ask your DM if ana should split off to reef.',
    ],
  ])('but not %s', (_, table, mapId, fields, sentence) => {
    expect(() => follow(table, mapId, fields)).toThrow(sentence)
  })
})

describe('a way that a player’s device plans', () => {
  // Plans as a device would, from the player's view alone, and throws if either map is missing
  // from it. `newId` is fixed, so the move request reviewed further down can be addressed as
  // `new`. `at` is the square to arrive on, used for the way home.
  const plan = (table: CampaignTable, fromId: string, toId: string, options: { at?: SquarePosition } = {}) => {
    const seen = playerView(table, ana)
    const [from, to] = [fromId, toId].map((id) => findById(readWorld(seen.journal.world).maps, id))
    if (!from || !to) throw new Error('No such map')
    return planFollowTrip(
      seen,
      { purse: purse({ id: 'ana', name: 'ana' }), from, to },
      { newId: () => 'new', ...options },
    )
  }
  // A trip without a command gives undefined, and the callers' `??` then goes on with the table as
  // it was. With Ana's as the one seat in `playerSeats`, asking to rejoin takes effect within the
  // same command, as the next test expects.
  const take = (table: CampaignTable, trip: FollowTrip) =>
    'command' in trip ? applyCommand(table, ana, { id: trip.kind, ...trip.command }, { playerSeats: [ana] }) : undefined

  test('leads in at the entrance, and back from a split with the leave that it takes', () => {
    const back = { links: [{ id: 'back', x: 0.75, y: 0.25, targetMapId: 'inn', label: 'Road', visibility: 'party' }] }
    const table = haven({ reef: { connected: back, locationId: null } }, { zones: [free] })
    const there = plan(table, 'inn', 'reef')
    expect(there).toMatchObject({ kind: 'go', command: { at: { column: 7, row: 2 } } })
    const split = take(table, there) ?? table
    // The road's end at the inn is square 0,0, but the `at` given here wins, and the token comes
    // back to 1,1, where it set out.
    const home = plan(split, 'reef', 'inn', { at: { column: 1, row: 1 } })
    expect(home.kind).toBe('ask')
    const whole = take(split, home) ?? split
    expect(tokenOn(whole, 'inn')).toMatchObject({ column: 1, row: 1 })
    expect(isPartySplit(whole)).toBe(false)
  })

  test('leads back through an entrance that nobody sees any more, but not through one that nobody went through', () => {
    const gate = { id: 'gate', x: 0.85, y: 0.15, targetMapId: 'mine', label: 'Gate', visibility: 'party' }
    const mine = { type: 'dungeon', locationId: null }
    const table = haven(
      {
        inn: { connected: { links: [gate] }, tabletop: { vision: 'individual', movement: 'auto' } },
        reef: { id: 'mine', ...mine },
      },
      { zones: [free] },
    )
    const there = take(table, plan(table, 'inn', 'mine')) ?? table
    expect(tokenOn(there, 'mine')).toBeDefined()
    const ways = (actor: Actor) => readWorld(playerView(there, actor).journal.world).maps[0]?.connected?.links
    // Both look after Ana has gone down. Her view keeps the gate that she went through, while
    // Ben's shows no links, so a passage isn't revealed to somebody who didn't take it.
    expect([ways(ana), ways(player('ben'))]).toMatchObject([[{ id: 'gate' }], undefined])
    // No `at` is given, so the way home ends at the gate itself: 0.85 and 0.15 make column 8, row
    // 1.
    const home = take(there, plan(there, 'mine', 'inn')) ?? there
    expect(tokenOn(home, 'inn')).toMatchObject({ column: 8, row: 1 })
  })

  test.each(['cellar', 'reef'])(
    'leads back from the %s to where it began, though fog lies over the stairs',
    (mapId) => {
      const way = { id: 'way', x: 0.95, y: 0.05, label: 'Way', visibility: 'party' }
      const linked = (targetMapId: string) => ({ connected: { links: [{ ...way, targetMapId }] } })
      // Lights the corner around Ana's starting square 1,1 and leaves the link at 9,0 dark, so the
      // way home must end on the square passed as `at` and not at the stairs.
      const shapes = [{ ...lit, a: { x: 0, y: 0 }, b: { x: 0.5, y: 0.5 } }]
      const inn = { ...linked(mapId), tabletop: { movement: 'auto', fog: { enabled: true, shapes } } }
      const table = haven({ inn, reef: { ...linked('inn'), locationId: null } }, { zones: [free] })
      const there = take(table, plan(table, 'inn', mapId)) ?? table
      expect(tokenOn(there, 'inn')).toBeUndefined()
      const home = take(there, plan(there, mapId, 'inn', { at: { column: 1, row: 1 } })) ?? there
      expect(tokenOn(home, 'inn')).toMatchObject({ column: 1, row: 1 })
    },
  )

  test('leads back out of the fog that it led into', () => {
    const up = { id: 'up', x: 0.95, y: 0.05, targetMapId: 'inn', label: 'Up', visibility: 'party' }
    const tabletop = { movement: 'auto', fog: { enabled: true } }
    const table = haven({ cellar: { connected: { links: [up] }, tabletop } })
    const there = take(table, plan(table, 'inn', 'cellar')) ?? table
    expect(tokenOn(there, 'cellar')).toBeDefined()
    const home = take(there, plan(there, 'cellar', 'inn', { at: { column: 1, row: 1 } })) ?? there
    // Apart from the `id`, which `newId` supplies, the token is back as it was, its
    // `controllerPurseIds` included.
    expect([tokenOn(home, 'cellar'), tokenOn(home, 'inn')]).toEqual([
      undefined,
      { ...tokenOn(table, 'inn'), id: 'new' },
    ])
  })

  test('waits for the DM where moves do, and then leads there', () => {
    const table = haven({ cellar: { tabletop: { movement: 'approval', vision: 'party', ambientLight: true } } })
    // Under `approval` the trip files a request and moves nothing yet; planning it again gives
    // `held` while that request waits.
    const asked = take(table, plan(table, 'inn', 'cellar')) ?? table
    expect([tokenOn(asked, 'inn'), plan(asked, 'inn', 'cellar').kind]).toEqual([tokenOn(table, 'inn'), 'held'])
    const review = { id: 'r', kind: 'map-move-request-review', requestId: 'new' } as const
    // Both answers start from the same `asked` table, so the approval doesn't affect the denial.
    const gone = applyCommand(asked, dm, { ...review, approve: true })
    expect([tokenOn(gone, 'inn'), tokenOn(gone, 'cellar')?.entityId]).toEqual([undefined, 'ana'])
    const kept = applyCommand(asked, dm, { ...review, approve: false })
    expect(kept.journal.world?.moveRequests).toMatchObject([{ status: 'denied', reason: 'ana stays where it is.' }])
    expect(tokensOn(kept, 'cellar')).toEqual([])
  })

  // Here players learn of the fight from `presentation`, without a `combat` record, and it is
  // shown on the map that Ana wants to enter.
  const shown = { id: 'f', mapId: 'cellar', mode: 'grid' } as const
  test.each<[string, CampaignTable, string, FollowTrip['kind']]>([
    [
      'the DM keeps the party together',
      haven({}, { splitRule: { rule: 'block', majority: 'majority', minutes: 5 } }),
      'reef',
      'kept',
    ],
    ['its token is locked', haven({ inn: { tokens: [token('ana', { locked: true })] } }), 'cellar', 'held'],
    ['the DM moves the tokens', haven({ cellar: { tabletop: { movement: 'off' } } }), 'cellar', 'held'],
    [
      'players see a fight',
      haven({}, { tabletop: tabletopSessionSchema.parse({ followView: true, presentation: shown }) }),
      'cellar',
      'fight',
    ],
  ])('ends before it begins where %s', (_, table, mapId, kind) => {
    expect(plan(table, 'inn', mapId).kind).toBe(kind)
  })

  // Ana's token lists ben in `controllerPurseIds`, and still his opening the cellar takes nobody
  // along: the token follows its own player.
  test.each<[string, Record<string, object>, Partial<WorldState>, Actor, string[]]>([
    ['it may', {}, {}, ana, ['ana']],
    ['the DM hasn’t turned it on', {}, { tabletop: tabletopSessionSchema.parse({}) }, ana, []],
    ['the other map has no squares', { cellar: { grid: undefined } }, {}, ana, []],
    ['the other map is the DM’s', { cellar: { visible: false } }, {}, ana, []],
    ['somebody else looks', {}, {}, player('ben'), []],
  ])('is taken only where %s', (_, maps, world, seat, names) => {
    expect(followersTo(haven(maps, world), seat, 'cellar').map(({ purse: { id } }) => id)).toEqual(names)
  })
})

test('the free square nearest to a corner is found ring by ring, each by rows', () => {
  const found: string[] = []
  const tokens: MapToken[] = []
  const ant = (id: string): MapToken => ({ id, label: id, kind: 'other', column: 0, row: 0, visibility: 'party' })
  for (let count = 0; count < 9; count += 1) {
    // The square found is added as a token before the next search, which therefore has to pass it
    // by.
    const square = nearestFreeSquare(map('field', 'coast', { tokens }), ant('next'), { x: 0, y: 0 })
    found.push(`${square?.column}${square?.row}`)
    tokens.push({ ...ant(`a${count}`), ...square })
  }
  // Column comes before row. The corner is 00, the first ring 10, 01, 11, and the second 20, 21,
  // then 02, 12, 22; squares beyond the edge don't appear.
  expect(found.join(' ')).toBe('00 10 01 11 20 21 02 12 22')
})
