/*
 * Checks the library's listing and search together on one small campaign, seen by the DM and by a
 * player. The fixtures hold pairs that tell the two seats apart, such as a shown and a hidden map,
 * a marker for the party and one for the DM, and a visible and a hidden NPC. All tests share these
 * fixtures and leave them unchanged; the last one builds a second table beside the first, because
 * it depends on untouched records being the very same objects.
 */
import { expect, test } from 'vitest'
import { campaign, holding, position, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { resourcePack } from '#model/testing/random/place-commands.ts'
import { defaultSeat, type Seat } from '#storage/device/seat.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { buildLibraryRecords } from './library-records.ts'
import { searchLibraryRecords } from './library-record.ts'

/**
 * Lends its shape to both entries below, so only what the tests look at is written out.
 */
const orc = resourcePack().entries[0]
/**
 * The two null stats lead to the "Unknown" texts and to one warning each.
 */
const stats = { ac: 13, hp: null, cr: 0.5, xp: 100, initiativeBonus: null }
/**
 * Den has to be in the same pack as Orc, because a related id from outside the pack gives no link.
 */
const pack = resourcePack({
  entries: [
    { ...orc, id: 'den', name: 'Den', kind: 'location', locationKind: 'region', parentId: null },
    { ...orc, id: 'orc', name: 'Orc', kind: 'creature', stats, relatedIds: ['den'], warnings: ['Smudged.'] },
  ] as never,
})

const marker = (id: string, visibility: 'dm' | 'party') => ({ id, label: id, description: '', visibility, x: 0, y: 0 })
const map = (id: string, visible: boolean, ...markers: ReturnType<typeof marker>[]) => ({
  id,
  name: id,
  image: 'data:image/png;base64,AAAA',
  visible,
  anchors: [],
  markers,
  locationId: 'vale',
})
/**
 * Takes the id of a purse, as the shared id is what ties an NPC to its sheet.
 */
const npc = (id: string, name: string, visible: boolean) => ({
  id,
  name,
  visible,
  description: '',
  locationId: 'vale',
  barterAllowed: true,
  controllerPurseId: null,
})

/**
 * Several of these are here to be left out. The till belongs to an exchange, so it isn't listed as
 * a character even for the DM, and Ruin, with a quantity of 0, shows for nobody. Spy, Mill, Cellar
 * and "Not yet open" are for the DM alone.
 */
const table = campaign({
  purses: [
    purse({ sheet: { species: 'Elf', classes: 'Bard', background: 'Sage', level: 3, description: 'Sings.' } as never }),
    purse({ id: 'mira', name: 'Mira', control: 'npc', nonParty: true }),
    purse({ id: 'spy', name: 'Spy', control: 'npc', nonParty: true }),
    purse({ id: 'till', name: 'Till of the exchange' }),
  ],
  holdings: [
    holding({ id: 'inn', kind: 'property', name: 'Inn', locationId: 'vale' }),
    holding({ id: 'mill', kind: 'property', name: 'Mill', purseId: 'mira' }),
    holding({ id: 'ruin', kind: 'property', name: 'Ruin', quantity: 0 }),
  ],
  shops: [
    shop({ locationId: 'vale', place: 'Café Åse' }),
    shop({ id: 'cellar', name: 'Cellar', blackMarket: true }),
    shop({ id: 'empty', name: 'Not yet open', closed: true }),
  ],
  stock: [stockLine()],
  journal: {
    market: {
      locations: [
        { id: 'vale', kind: 'region', parentId: null, name: 'Vale', description: 'Green.' },
        { id: 'ford', kind: 'town', parentId: 'vale', name: 'Ford', description: '' },
      ],
      currentLocationId: 'ford',
    },
    world: {
      npcs: [npc('mira', 'Mira', true), npc('spy', 'Spy', false)],
      characterPositions: [position({ purseId: 'mira', inParty: true, sheetVisible: false })],
      maps: [map('Old map', true, marker('Shrine', 'party'), marker('Trap', 'dm')), map('Lair', false)],
    } as never,
    tradeEconomy: {
      exchanges: [
        { id: 'x', purseId: 'till', name: 'Exchange', locationId: 'vale', open: true, visible: true, offers: [] },
      ],
    } as never,
    resourceLibrary: { packs: [pack] } as never,
  },
})

const rope: CatalogItem = {
  id: 'rope',
  name: 'Rope',
  category: 'general',
  rarity: 'common',
  baseCopper: 100,
  notes: '',
  origin: 'hand',
  service: false,
}
const lexicon = [{ id: 'belra', kind: 'person', name: 'Belra', bookId: '', notes: '' }]
/**
 * All three shops are on the seat, so the two that are missing from the player's list are kept out
 * by the rules and not for want of an id.
 */
const player: Seat = { ...defaultSeat, role: 'player', purseIds: ['ana'], shopIds: ['shop', 'cellar', 'empty'] }
/**
 * Goods and names are passed for the player as well, so that it is the role that has to keep them
 * out.
 */
const recordsOf = (seat: Seat) => buildLibraryRecords(table, seat, [rope], lexicon)
const told = (seat: Seat) => recordsOf(seat).map(({ name, kind }) => `${name}: ${kind}`)
/**
 * Takes the first record of that name: for the DM "Mira" is the character, which sorts before the
 * NPC, and for the player it is the NPC, the only Mira listed.
 */
const named = (name: string, seat = defaultSeat) => recordsOf(seat).find((record) => record.name === name)

test('the DM finds everything, by name and then by kind', () => {
  // Comparing whole lists fixes order and number too, so a record too many fails as surely as one
  // that is missing.
  expect(told(defaultSeat)).toEqual([
    'Ana: Character',
    'Belra: Name',
    'Cellar: Black market',
    'Den: Source location',
    'Ford: Location',
    'Inn: Property',
    'Lair: Map',
    'Mill: Property',
    'Mira: Character',
    'Mira: NPC',
    'Not yet open: Shop',
    'Old map: Map',
    'Orc: Monster',
    'Rope: Item',
    'Shrine: Map marker',
    'Spy: Character',
    'Spy: NPC',
    'The Full Sack: Shop',
    'Trap: Map marker',
    'Vale: Location',
  ])
})

test('a player finds what the party knows, and nothing that is the DM’s', () => {
  // Mira is here as an NPC but not as a character, since her sheet isn't visible, and her Mill
  // stays out with it.
  expect(told(player)).toEqual([
    'Ana: Character',
    'Ford: Location',
    'Inn: Property',
    'Mira: NPC',
    'Old map: Map',
    'Shrine: Map marker',
    'The Full Sack: Shop',
    'Vale: Location',
  ])
  expect(named('Mira', player)?.fields.map(([label]) => label)).not.toContain('Visibility')
  expect(named('Mira', player)?.links.map(({ name }) => name)).not.toContain('Open NPC sheet')
})

test('what a book doesn’t tell of a creature is named, and related entries are a press away', () => {
  const { fields, warnings, links } = named('Orc') ?? {}
  // Fields are looked up by label, so their order doesn't count, and others, such as XP, go
  // unchecked.
  expect(Object.fromEntries(fields ?? [])).toMatchObject({
    AC: '13',
    HP: 'Unknown — source review required',
    CR: '0.5',
  })
  // What the pack itself warns of comes before what is worked out from the stats.
  expect(warnings).toEqual([
    'Smudged.',
    'Missing hp; encounter use requires review.',
    'Missing initiativeBonus; encounter use requires review.',
  ])
  // The links are paths without a host, which URL can't read without a base; any base would do.
  const address = new URL(links?.[0]?.href ?? '', 'https://site.example')
  expect(address.searchParams.get('record')).toBe(named('Den')?.key)
})

// A blank query matches everything, which leaves the kind to choose. Case and accents don't count,
// and "party" and "vale" are found in different fields of one record. Cellar isn't found among
// "Shop" because its kind is "Black market", and "undefined" makes sure that no missing value has
// slipped into the text as a word.
test.each([
  ['  ', 'Map', ['Lair', 'Old map']],
  ['cafe ase', '', ['The Full Sack']],
  ['ELF bärd', '', ['Ana']],
  ['in party vale', 'NPC', ['Mira', 'Spy']],
  ['cellar', 'Shop', []],
  ['undefined', '', []],
  // Everything has a price, and a name counts more than what is said of others.
  ['price', '', []],
  ['ford', '', ['Ford', 'Ana', 'Mira', 'Mira']],
])('"%s" among "%s" finds %j', (query, kind, found) => {
  expect(searchLibraryRecords(recordsOf(defaultSeat), query, kind).map(({ name }) => name)).toEqual(found)
})

test('a change leaves every other record, and the text that finds it, as it was', () => {
  // A set knows objects by identity, so a record that was built again with the same content would
  // count as new and fail the test.
  const before = new Set(recordsOf(defaultSeat))
  // Only the cellar becomes a new object; copying the other shops too would give each of them a
  // new entry.
  const shops = table.shops.map((one) => (one.id === 'cellar' ? { ...one, name: 'Vault' } : one))
  const after = buildLibraryRecords({ ...table, shops }, defaultSeat, [rope], lexicon)
  expect(after.filter((record) => !before.has(record)).map(({ name }) => name)).toEqual(['Vault'])
})
