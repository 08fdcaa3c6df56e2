/*
 * Checks when a party counts as having moved to another map, what is then cleared from the map it
 * left, and how fighters are set down for a fight. `table` builds a campaign of five maps with
 * tokens where a case wants them; partyElsewhere is asked about one of these maps and answers with
 * groups, maps and commands. The commands take effect only once applyCommand has run them. The
 * last three tests go through mapWithRoster instead and look at the tokens of the map it returns.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { campaign, dm, mapRecord, purse } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'
import { checkZoneTravel } from '../world/zone-travel.ts'
import { mapWithRoster } from './encounter-roster.ts'
import { partyElsewhere } from './party-elsewhere.ts'

const heroes = ['ana', 'ben', 'cleo']
const place = (id: string) => ({ id, name: id, kind: 'region', parentId: null, description: '' }) as const
/**
 * Called through `map`, which hands over the index as `at`: three heroes stand in columns 0, 1 and
 * 2 of the top row.
 */
const token = (entityId: string, at: number) => ({
  id: entityId,
  label: entityId,
  kind: 'character',
  entityId,
  column: at,
  row: 0,
  visibility: 'party',
})

/** The party stands in Haven, from where a way leads to the reef, and from there one to the wreck. */
function table(on: Record<string, readonly string[]>, journal: object = {}): CampaignTable {
  // `fields` is spread last, so it can replace what stands above it.
  const map = (id: string, locationId: string | null, leadsTo?: string, fields = {}) =>
    mapRecord(id, {
      locationId,
      grid: { columns: 10, rows: 10 },
      tokens: (on[id] ?? []).map(token),
      ...(leadsTo && {
        connected: {
          placements: [],
          links: [{ id: `${id}-way`, targetMapId: leadsTo, label: 'Way', x: 0.5, y: 0.5, visibility: 'party' }],
        },
      }),
      ...fields,
    })
  // The wreck has no location of its own but is joined to the reef by ways in both directions. The
  // alley has neither a location nor a way, which is what sets it apart in the cases below.
  const maps = [
    map('streets', 'Haven', 'reef'),
    map('reef', 'Reef', 'wreck'),
    map('wreck', null, 'reef'),
    map('land', null, undefined, { type: 'regional' }),
    map('alley', null),
  ]
  // `journal` is spread over the world last, so a case can add a fight or a position, or swap all
  // five maps for its own.
  return campaign({
    purses: heroes.map((id) => purse({ id, name: id })),
    journal: {
      market: { ...emptyMarket(), locations: [place('Haven'), place('Reef')], currentLocationId: 'Haven' },
      world: { ...emptyWorld(), maps, ...journal },
    },
  })
}

const mapOf = ({ journal }: CampaignTable, id: string) =>
  readWorld(journal.world).maps.find((map) => map.id === id) as MapRecord

test.each([
  ['reef', 'wreck'],
  ['wreck', 'reef'],
])('a party that was set down on the map %s can be there, and go on from there', (id, next) => {
  // The heroes have tokens on both maps at once, as after being set down on a new one without
  // being taken off the old.
  const before = table({ streets: heroes, [id]: heroes })
  const { groupIds, maps, commands } = partyElsewhere(before, mapOf(before, id))
  expect([groupIds, maps.map(({ name }) => name)]).toEqual([['main'], ['streets']])
  // The commands come without ids, so each gets one from its place in the list. They run in order,
  // each on the table the one before it left.
  const after = commands.reduce<CampaignTable>(
    (now, command, at) => applyCommand(now, dm, unchecked({ id: `c${at}`, ...command })),
    before,
  )
  expect(mapOf(after, 'streets').tokens).toEqual([])
  expect(checkZoneTravel(after, { id: 'ana', name: 'Ana' }, next, id).kind).toBe('split')
  // Asking again after the commands have run must give none, or the same move would be made twice.
  expect(partyElsewhere(after, mapOf(after, id)).commands).toEqual([])
})

// Heads alone would mislead in both cases. With three heroes on the reef, only three of six purses
// are there, yet the party has moved. With ana, the mule, the owl and the wolf, four of six are
// there, but just one of the three players, so it has not.
test.each([
  ['however many animals have no token', heroes, ['main']],
  ['and not where its animals went with one of them', ['ana', 'mule', 'owl', 'wolf'], []],
])('a party is where its players are, %s', (_, onReef, groupIds) => {
  const { purses, ...rest } = table({ reef: onReef })
  const animals = ['mule', 'owl', 'wolf'].map((id) => purse({ id, name: id, control: 'npc' }))
  const now = { ...rest, purses: [...purses, ...animals] }
  expect(partyElsewhere(now, mapOf(now, 'reef')).groupIds).toEqual(groupIds)
})

test.each([
  ['where it is anyway', { streets: heroes }, 'streets', {}],
  ['with one who scouts ahead', { reef: ['ana'] }, 'reef', {}],
  ['in a fight on a picture that belongs nowhere', { alley: heroes }, 'alley', {}],
  ['over the land, which one travels by journeys', { land: heroes }, 'land', {}],
  [
    'in a fight on the road',
    { reef: heroes },
    'reef',
    { partyPosition: { mapId: 'land', x: 0.5, y: 0.5, environment: 'Roads', description: '' } },
  ],
])('the party stays at its place %s', (_, on, id, journal) => {
  const now = table(on, journal)
  // One hero of three on the reef is not enough, and neither are all three while `partyPosition`
  // puts the party on the land.
  expect(partyElsewhere(now, mapOf(now, id)).commands).toEqual([])
})

test('a fight that goes on on another map leaves nobody on the last one', () => {
  const foe = (id: string, encounterId = 'ambush') => ({
    ...token(id, 5),
    kind: 'creature',
    encounterId,
    combatantId: id,
  })
  const withFoes = (id: string, foes: object[]) => ({ ...mapOf(table({}), id), tokens: foes })
  // The wolf has a token on both maps, the boar only on the streets, and the rat belongs to
  // another encounter. No hero has a token here, so any command is about the foes.
  const maps = [withFoes('streets', [foe('wolf'), foe('boar'), foe('rat', 'cellar')]), withFoes('reef', [foe('wolf')])]
  const fight = {
    id: 'fight',
    encounterId: 'ambush',
    encounterRevision: 0,
    mode: 'grid',
    phase: 'active',
    scaleConfirmed: true,
    showPlayers: true,
    returnMapId: 'streets',
    returnCamera: { x: 0.5, y: 0.5, zoom: 1 },
  }
  const leftBehind = (mapId: string) => {
    const now = table({}, { maps, combat: { ...fight, mapId } })
    return partyElsewhere(now, mapOf(now, 'reef')).commands
  }
  // Only the wolf goes: it already stands where the fight is now. The boar would be lost
  // altogether, and the rat is not in this fight. toMatchObject also compares the length of an
  // array, so a second removal would fail.
  expect(leftBehind('reef')).toMatchObject([{ remove: [{ mapId: 'streets', tokenId: 'wolf' }] }])
  // While the fight is still on the streets, the wolf's token there has to stay, though the reef
  // holds one too.
  expect(leftBehind('streets')).toEqual([])
})

test('players see their own side of a fight at once, and nobody who lies in wait', () => {
  const villain = purse({ id: 'villain', name: 'Duke', nonParty: true, control: 'npc' })
  const squire = purse({ id: 'squire', name: 'Squire', control: 'npc' })
  const { purses, ...rest } = table({})
  const now = { ...rest, purses: [...purses, villain, squire] }
  const fighting = ['ana', 'squire', 'villain', 'wolf'].map((id) => ({ id, name: id }))
  // Every new token gets the id `new`, so the tokens are told apart by label. That label follows
  // the `fighting` list: the purse named Duke comes out as `villain`.
  const { tokens = [] } = mapWithRoster(now, mapOf(now, 'reef'), 'ambush', fighting, () => 'new')
  expect(tokens.map(({ label, kind, visibility }) => [label, kind, visibility])).toEqual([
    ['ana', 'character', 'party'],
    ['squire', 'character', 'party'],
    ['villain', 'character', 'dm'],
    ['wolf', 'creature', 'dm'],
  ])
})

// On 28 cells, 0.75 is cell 21, the first one in the open corner. There ana stands, and the wolf
// six cells up and to the left at 15, still under fog. With 1, the open rectangle has no size, and
// both line up from the first cell.
test.each([
  ['where the fog is open', 0.75, '21/21 15/15'],
  ['anywhere in a fog without room', 1, '0/0 1/0'],
])('the party stands %s when a fight comes onto a map, and its foes nearby', (_, open, expected) => {
  const now = table({})
  const lit = { id: 'lit', kind: 'rectangle', reveal: true, a: { x: open, y: open }, b: { x: 1, y: 1 } } as const
  const reef = mapRecord('reef', {
    grid: { columns: 28, rows: 28 },
    tabletop: { fog: { enabled: true, base: 'concealed', shapes: [lit] } },
  })
  const fighting = ['wolf', 'ana'].map((id) => ({ id, name: id }))
  const { tokens = [] } = mapWithRoster(now, reef, 'ambush', fighting, () => 'new')
  expect(tokens.map(({ column, row }) => `${column}/${row}`).join(' ')).toBe(expected)
})

test('on a large map, the foes wait near the party, where the DM looks', () => {
  const now = table({})
  const ana = { id: 'ana', label: 'ana', kind: 'character', entityId: 'ana', column: 40, row: 30, visibility: 'party' }
  const reef = mapRecord('reef', { grid: { columns: 60, rows: 42 }, tokens: [ana] })
  const pack = ['wolf', 'bear'].map((id) => ({ id, name: id }))
  const { tokens = [] } = mapWithRoster(now, reef, 'ambush', pack, () => 'new')
  // ana already has a token and stays first, so slice leaves the foes. From her 40/30, six back
  // each way gives 34/24 for the wolf, and the bear takes the next column.
  expect(tokens.slice(1)).toMatchObject([
    { column: 34, row: 24 },
    { column: 35, row: 24 },
  ])
})
