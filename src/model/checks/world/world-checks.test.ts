/*
 * Tries the world's checks on small campaigns made from one sound base. The builders below return
 * valid records, and a test overrides just the fields it is about, so a refusal can be traced to
 * that change. Sound worlds come first, then faults refused even in `relaxed` mode, then faults
 * that `relaxed` forgives. The last tests cover limits and the two location checks, which
 * `validateWorld` doesn't run and which are therefore called directly.
 */
import { describe, expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { BarterTrade } from '../../records/npcs/barter-trade.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import type { MarketLocation } from '../../records/places/market-location.ts'
import type { CombatPresentation } from '../../records/world/combat-presentation.ts'
import { mapConnectionsSchema } from '../../records/world/connected-map.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { emptyWorld, type WorldState } from '../../records/world/world-state.ts'
import { campaign, holding, position, purse, shop } from '../../testing/campaign.ts'
import { assertPropertyLocations, assertShopLocations } from './assert-locations.ts'
import { mapOfFight } from './encounter-scene.ts'
import { validateWorld } from './validate-world.ts'

const coast: MarketLocation = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' }
/**
 * Columns count from 0, so the token at column 10 further down lies just outside this grid.
 */
const grid = mapGridSchema.parse({ columns: 10, rows: 10, diagonal: 'alternating' })
/**
 * Serves both as a holding of the campaign and as the record stored in a barter, so the two agree
 * unless a test changes one.
 */
const rope = holding({ quantity: 2 })

/** A sound campaign with a character, an NPC at the coast, and whatever the test is about. */
function world(
  parts: Partial<WorldState>,
  stores: Partial<CampaignTable> = {},
  currentLocationId: string | null = null,
) {
  // Later spreads win. `{ npcs: [] }` in `parts` removes the NPC but leaves Mira's purse, which is
  // how the test about money of nobody gets its fault. `stores` likewise replaces whole lists: a
  // test that passes `holdings` loses both the rope and the keep.
  return campaign({
    purses: [purse(), purse({ id: 'ben' }), purse({ id: 'mira', name: 'Mira', control: 'npc', nonParty: true })],
    holdings: [rope, holding({ id: 'keep', kind: 'property' })],
    ...stores,
    journal: {
      sessions: [],
      requests: [],
      events: [],
      market: { locations: [coast], currentLocationId },
      world: { ...emptyWorld(), npcs: [npc()], ...parts },
      ...stores.journal,
    },
  })
}

/**
 * Id and name must stay equal to those of Mira's purse, or `assertNpcs` refuses the base campaign.
 * Renaming just this side to Tom is one of the tests.
 */
function npc(fields: Partial<Npc> = {}): Npc {
  return {
    id: 'mira',
    name: 'Mira',
    description: '',
    locationId: 'coast',
    visible: true,
    barterAllowed: false,
    controllerPurseId: 'ana',
    ...fields,
  }
}

/**
 * A private map by default, which is why an encounter with `showPlayers: true` on it is refused.
 * As `fields` comes last, `grid: undefined` takes the grid away.
 */
function map(fields: Partial<MapRecord> = {}): MapRecord {
  const empty = { anchors: [], markers: [] }
  return {
    id: 'm1',
    name: 'Docks',
    image: '/art/docks.webp',
    locationId: 'coast',
    visible: false,
    ...empty,
    grid,
    ...fields,
  }
}

/** Maps that are connected, one after the other. */
function connectedMaps(...connections: object[]): MapRecord[] {
  // Ids follow the order of the arguments, m1, m2 and so on, so connections can name each other
  // before the maps exist. The schema has to supply the lists a test leaves out, because the
  // checks read `links` and `placements` without a fallback.
  return connections.map((connected, index) =>
    map({ id: `m${index + 1}`, connected: mapConnectionsSchema.parse(connected) }),
  )
}

const linkTo = (targetMapId: string) => ({ id: 'l', x: 0, y: 0, targetMapId, label: 'Door', visibility: 'party' })
/**
 * Two pins with different ids still point at the same shop unless told otherwise, which is what
 * breaks the rule on one map. On two separate maps the same pin is fine.
 */
const pin = (id: string, kind = 'shop', recordId = 'shop') => {
  return { id, x: 0, y: 0, record: { kind, id: recordId }, visibility: 'dm' }
}

/**
 * Stands for Ana at the first cell. A second token therefore needs both another `id` and another
 * `entityId`; changing just one of them gives the two duplicate tests.
 */
function token(fields: Partial<MapToken> = {}): MapToken {
  return {
    id: 't',
    label: 'Ana',
    kind: 'character',
    entityId: 'ana',
    column: 0,
    row: 0,
    visibility: 'party',
    ...fields,
  }
}

/**
 * Has no letter, so groups made here can't clash over letters unless a test gives one.
 */
function group(id: string, colour: PartyGroup['colour'], fields: Partial<PartyGroup> = {}): PartyGroup {
  return { id, name: id, colour, status: 'active', locationId: null, createdAt: 0, ...fields }
}

/**
 * The fingerprint is taken from the same `grid` that `map()` uses, and the way back is the map
 * itself, so a single `map()` is enough for a sound encounter.
 */
function scene(fields: Partial<CombatPresentation> = {}): CombatPresentation {
  return {
    id: 'c',
    encounterId: 'e',
    encounterRevision: 0,
    mapId: 'm1',
    mode: 'grid',
    phase: 'active',
    gridFingerprint: canonicalJson(grid),
    scaleConfirmed: true,
    showPlayers: false,
    returnMapId: 'm1',
    returnCamera: { x: 0, y: 0, zoom: 1 },
    ...fields,
  }
}

/**
 * Offers 2 ropes from Ana to Ben. A string is kept as it is, so that a test can store text that
 * isn't JSON; other values are serialized.
 */
function trade(before: unknown, fields: Partial<BarterTrade> = {}): BarterTrade {
  const items = [
    { holdingId: 'rope', quantity: 2, before: typeof before === 'string' ? before : canonicalJson(before) },
  ]
  return {
    id: 'tr',
    revision: 0,
    left: { purseId: 'ana', copper: 0, items },
    right: { purseId: 'ben', copper: 5, items: [] },
    awaitingId: 'ben',
    status: 'pending',
    note: '',
    at: 0,
    ...fields,
  }
}

/**
 * Sound only for a position with `inParty: false`. The null return place passes without a lookup.
 */
const downtime = {
  id: 'd',
  name: 'Study',
  startedMinute: 10,
  finishMinute: 20,
  returnInParty: true,
  returnLocationId: null,
}
/**
 * Ana keeps g1 from being empty. Ben is away on downtime and names no group to return to, so he
 * would come back to the main one.
 */
const members = [position({ groupId: 'g1' }), position({ purseId: 'ben', inParty: false, downtime })]
const split = { groups: [group('g1', 'blue')], characterPositions: members }
const mark = { x: 0, y: 0, id: 'k', label: 'Cave', description: '', visibility: 'dm' } as const
/**
 * Differs from `grid` in the diagonal rule alone, yet an encounter that carries this fingerprint
 * has to be accepted.
 */
const playerGrid = canonicalJson({ ...grid, diagonal: 'equal' })

// These rows run in the full mode, so whatever they refer to must exist, such as the `keep`
// property behind `propertyId`. The first row shows that the base is sound by itself; without
// that, the refusals below would prove little.
test.each([
  ['nothing in it', {}],
  ['characters and downtime', { characterPositions: [position({ locationId: 'coast', inParty: false, downtime })] }],
  ['an encounter on its grid', { maps: [map()], combat: scene() }],
  ['an encounter whose grid an earlier client saw', { maps: [map()], combat: scene({ gridFingerprint: playerGrid }) }],
  [
    'tokens of characters',
    { maps: [map({ tokens: [token(), token({ id: 't2', entityId: 'ben' })], propertyId: 'keep' })] },
  ],
  [
    'maps inside each other, with doors and pins',
    {
      maps: connectedMaps(
        { defaultForLocation: 'local', links: [linkTo('m2')], placements: [pin('a')] },
        { defaultForLocation: 'battle', parentMapId: 'm1', placements: [pin('a'), pin('b', 'npc', 'mira')] },
      ),
    },
  ],
  ['a split party', { ...split, mainGroup: { name: 'The rest', colour: 'green' } }],
  [
    'a group that somebody comes back to',
    {
      groups: [group('g1', 'blue')],
      characterPositions: [position({ inParty: false, downtime: { ...downtime, returnGroupId: 'g1' } })],
    },
  ],
  ['a barter', { trades: [trade(rope)] }],
] satisfies [string, Partial<WorldState>][])('a world with %s is sound', (_, parts) => {
  expect(() => validateWorld(world(parts))).not.toThrow()
})

/**
 * One sentence covers the purse, the place and the downtime, so the rows that expect it can't tell
 * by the message which of the three failed.
 */
const placement = 'Character placement or downtime references are invalid.'
const tilesChanged = 'Combat grid changed. Return to exploration and review the calibrated scale before starting again.'
const outside = 'Combat tokens must fit inside the configured grid.'
const noGroup = "A character's group must be an active group of the party."
const receipt = 'Invalid trade inventory receipt.'

describe('whatever else a table lacks', () => {
  // The first broken rule throws, so a row mustn't also break one that is checked earlier, or it
  // would get the wrong sentence. `satisfies` checks the shape of each row.
  test.each([
    [
      'a character at two places',
      { characterPositions: [position(), position()] },
      'Duplicate character placement IDs.',
    ],
    ['nobody somewhere', { characterPositions: [position({ purseId: 'gone' })] }, placement],
    ['a character at no known place', { characterPositions: [position({ locationId: 'gone' })] }, placement],
    ['downtime in the party', { characterPositions: [position({ downtime })] }, placement],
    [
      'an NPC in the party by half',
      { characterPositions: [position({ purseId: 'mira' })] },
      'NPC party membership is inconsistent.',
    ],
    ['two maps of one id', { maps: [map(), map()] }, 'Duplicate map IDs.'],
    ['an encounter without its way back', { maps: [map()], combat: scene({ returnMapId: 'm2' }) }, mapOfFight],
    ['an encounter on another grid', { maps: [map({ grid: { ...grid, columns: 9 } })], combat: scene() }, tilesChanged],
    ['an encounter without a scale', { maps: [map()], combat: scene({ scaleConfirmed: false }) }, tilesChanged],
    [
      'a shared encounter on a private map',
      { maps: [map()], combat: scene({ showPlayers: true }) },
      'before making it private.',
    ],
    ['maps around each other', { maps: connectedMaps({ parentMapId: 'm2' }, { parentMapId: 'm1' }) }, 'a cycle.'],
    ['a map inside itself', { maps: connectedMaps({ parentMapId: 'm1' }) }, 'a cycle.'],
    ['a map inside none', { maps: connectedMaps({ parentMapId: 'm2' }) }, 'A parent map is missing.'],
    [
      'a default map of no place',
      { maps: connectedMaps({ defaultForLocation: 'local' }).map((each) => ({ ...each, locationId: null })) },
      'Choose a location before assigning',
    ],
    [
      'two default maps for one thing',
      { maps: connectedMaps({ defaultForLocation: 'local' }, { defaultForLocation: 'local' }) },
      'This place already has a default map',
    ],
    ['a door to itself', { maps: connectedMaps({ links: [linkTo('m1')] }) }, 'A linked destination is missing'],
    ['a door to nowhere', { maps: connectedMaps({ links: [linkTo('m2')] }) }, 'A linked destination is missing'],
    ['a shop pinned twice', { maps: connectedMaps({ placements: [pin('a'), pin('b')] }) }, 'unique identities.'],
    ['a map of nowhere', { maps: [map({ locationId: 'gone' })] }, 'Map location is missing.'],
    [
      'an anchor of nowhere',
      { maps: [map({ anchors: [{ x: 0, y: 0, locationId: 'gone' }] })] },
      'A map anchor has a missing location.',
    ],
    [
      'one character twice on a map',
      { maps: [map({ tokens: [token(), token({ id: 't2' })] })] },
      'Duplicate combat entity IDs.',
    ],
    [
      'two tokens of one id',
      { maps: [map({ tokens: [token(), token({ entityId: 'ben' })] })] },
      'Duplicate combat token',
    ],
    ['two marks of one id', { maps: [map({ markers: [mark, mark] })] }, 'Duplicate map marker IDs.'],
    ['a token outside', { maps: [map({ tokens: [token({ column: 10 })] })] }, outside],
    ['a token without a grid', { maps: [map({ tokens: [token()], grid: undefined })] }, outside],
    ['a group called main', { groups: [group('main', 'blue')] }, 'Duplicate party group IDs.'],
    ['a second main letter', { groups: [group('g1', 'blue', { letter: 'A' })] }, 'Each group needs its own letter.'],
    ['a second green group', { groups: [group('g1', 'green')] }, 'Give each group its own color.'],
    [
      'a label without a split',
      { mainGroup: { name: 'All', colour: 'red' } },
      "The main group's label belongs to a split party.",
    ],
    [
      'a group merged into nothing',
      { groups: [group('g1', 'blue', { status: 'merged' })] },
      'A merged group must record where it merged.',
    ],
    [
      'a group at a place and on the road',
      { groups: [group('g1', 'blue', { locationId: 'coast', position: { environment: 'Sea', description: '' } })] },
      'A group is either at a place or on the road.',
    ],
    [
      'a member of a merged group',
      { groups: [group('g1', 'blue', { status: 'merged', mergedInto: 'main' })], characterPositions: members },
      noGroup,
    ],
    ['an NPC of another name', { npcs: [npc({ name: 'Tom' })] }, 'NPC account or location is invalid.'],
    ['a barter with oneself', { trades: [trade(rope, { awaitingId: 'mira' })] }, 'Invalid trade participants.'],
    ['more bartered than there was', { trades: [trade({ ...rope, quantity: 1 })] }, receipt],
    ["somebody else's goods in a barter", { trades: [trade({ ...rope, purseId: 'ben' })] }, receipt],
    [
      "somebody else's goods in return",
      { trades: [{ ...trade(rope), right: { ...trade(rope).left, purseId: 'ben' } }] },
      receipt,
    ],
    ['a barter of no record', { trades: [trade('rope')] }, 'JSON'],
  ] satisfies [string, Partial<WorldState>, string][])('%s is refused', (_, parts, sentence) => {
    // Given a string, `toThrow` looks for it anywhere in the message, so rows may quote just a
    // part, such as `a cycle.`.
    expect(() => validateWorld(world(parts), { relaxed: true })).toThrow(sentence)
  })
})

describe('only where every record must be at hand', () => {
  // Each of these worlds refers to something the table doesn't have in the needed form: the rope
  // exists, but it isn't a property.
  test.each([
    [
      'a token of nobody',
      { maps: [map({ tokens: [token({ entityId: 'gone' })] })] },
      "A combat token's character is missing.",
    ],
    [
      'a pin of nothing',
      { maps: connectedMaps({ placements: [pin('a', 'shop', 'gone')] }) },
      'A placed record is missing.',
    ],
    [
      'a rope pinned as a property',
      { maps: connectedMaps({ placements: [pin('a', 'property', 'rope')] }) },
      'A placed record is missing.',
    ],
    ['a token of no ship', { maps: [map({ tokens: [token({ kind: 'ship' })] })] }, "A combat token's ship is missing."],
    ['a map of no property', { maps: [map({ propertyId: 'rope' })] }, "The map's linked property is missing."],
    ['a party on no map', { partyPosition: { environment: 'Sea', description: '' } }, 'Free party placement requires'],
    ['a group nowhere', { ...split, groups: [group('g1', 'blue', { locationId: 'gone' })] }, "A group's location"],
    ['an empty group', { groups: [group('g1', 'blue')] }, "A group can't be left empty."],
    ['an NPC played by an NPC', { npcs: [npc({ controllerPurseId: 'mira' })] }, 'Choose an existing player character'],
    ['money of nobody', { npcs: [] }, 'A non-party NPC is missing its configuration.'],
  ] satisfies [string, Partial<WorldState>, string][])('%s is refused', (_, parts, sentence) => {
    expect(() => validateWorld(world(parts))).toThrow(sentence)
    // The second half matters as much as the first: it shows that the missing record is the row's
    // sole fault, since any other would be refused here too.
    expect(() => validateWorld(world(parts), { relaxed: true })).not.toThrow()
  })
})

test('a party at a place is on no map, not even in part of a campaign', () => {
  // The position names no map, which `relaxed` forgives. What remains is the current location
  // `coast`, so the refusal must come from that.
  const table = world({ partyPosition: { environment: 'Sea', description: '' } }, {}, 'coast')
  expect(() => validateWorld(table, { relaxed: true })).toThrow('Free party placement requires')
})

test('a party splits into six groups at most', () => {
  // Green stands last because it is the main group's default colour; the first five colours don't
  // clash with it.
  const colours = ['blue', 'amber', 'plum', 'teal', 'red', 'green'] as const
  const groups = colours.map((colour) => group(colour, colour))
  // Five groups and the main one make six. The mode is `relaxed` because these groups have no
  // members and would otherwise be refused as empty.
  expect(() => validateWorld(world({ groups: groups.slice(0, 5) }), { relaxed: true })).not.toThrow()
  // The sixth group also repeats green, but the limit is checked before the colours, so its
  // sentence is the one thrown.
  expect(() => validateWorld(world({ groups }), { relaxed: true })).toThrow('at most 6 groups.')
})

// Both limits belong to the range: 1.01 and 100 pass, 1 and 100.5 don't. The cast lets a string
// past the type checker, and `Number.isFinite` then turns it down.
test.each([
  [1.01, true],
  [100, true],
  [1, false],
  [100.5, false],
  ['dear' as never, false],
])('a black-market premium of %s is fine: %s', (blackMarketPremium, fine) => {
  // Wrapped in a function because `expect` has to make the call itself to catch what it throws.
  const check = () => validateWorld(world({}, { shops: [shop({ blackMarketPremium })] }))
  if (fine) expect(check).not.toThrow()
  else expect(check).toThrow('Black-market premium must be greater than ordinary prices.')
})

test('shops and properties lie at places that exist, and other goods lie nowhere', () => {
  const keep = holding({ id: 'keep', kind: 'property', locationId: 'coast' })
  const sound = world({}, { shops: [shop({ locationId: 'coast' })], holdings: [keep] })
  expect(() => assertShopLocations(sound)).not.toThrow()
  expect(() => assertPropertyLocations(sound)).not.toThrow()
  expect(() => assertShopLocations(world({}, { shops: [shop({ locationId: 'gone' })] }))).toThrow('A shop refers to')
  // The first is a property at an unknown place, the second a rope at a known one. Both get the
  // same sentence, though for different reasons.
  for (const lost of [{ ...keep, locationId: 'gone' }, holding({ locationId: 'coast' })])
    expect(() => assertPropertyLocations(world({}, { holdings: [lost] }))).toThrow('A property refers to')
})
