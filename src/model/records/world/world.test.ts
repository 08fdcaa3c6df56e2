/*
 * Checks the schemas and helpers for maps and the world from both sides: what they accept, and
 * what they refuse with which sentence. The small records below are valid as they stand, and the
 * refusal cases spread them and break one thing, so the expected sentence points at that rule.
 * Later tests read whole worlds, where object identity matters as well as content.
 */
import { expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { deepFreeze } from '../../base/frozen.ts'
import { parseOrRefuse } from '../../base/refusal.ts'
import { largeCampaign } from '../../testing/large-campaign.ts'
import { mapGridSchema } from './map-grid.ts'
import { mapRecordSchema } from './map-record.ts'
import { mapScaleSchema } from './map-scale.ts'
import { mapTokenSchema } from './map-token.ts'
import { playerGridForm } from './player-grid-form.ts'
import { parseRecordReference, recordReferenceKey } from './record-reference.ts'
import { tokenInsideGrid } from './token-inside-grid.ts'
import { emptyWorld, readWorld } from './world-state.ts'

const grid = { columns: 10, rows: 8 }
/**
 * The handles are 0.0004 apart across the image. Times the aspect of 3 that is 0.0012, just over
 * the 0.001 that the schema asks for; with an aspect of 2, as in the refused case, it is 0.0008.
 */
const scale = { a: { x: 0.5, y: 0.5 }, b: { x: 0.5004, y: 0.5 }, distance: 10, unit: 'mi', aspect: 3 }
/**
 * The kind `other` needs neither an entity nor a combatant, and without a size the token counts as
 * one square, so it needs no corner anchor.
 */
const token = { id: 't', label: 'Goblin', kind: 'other', column: 2, row: 3, visibility: 'party' }
const marker = { x: 0, y: 1, id: 'm', label: 'Ford', description: '', visibility: 'dm' }
const map = {
  id: 'm1',
  name: 'Docks',
  image: '/art/docks.webp',
  locationId: null,
  visible: true,
  anchors: [],
  markers: [marker],
}

test.each([
  ['grid to the edge', mapGridSchema, { ...grid, x: 0.5, width: 0.5 }],
  ['scale', mapScaleSchema, scale],
  ['token', mapTokenSchema, token],
  ['wide token at its corner', mapTokenSchema, { ...token, sizeClass: 'huge', anchor: 'corner' }],
  ['map with tabletop settings', mapRecordSchema, { ...map, tabletop: { fog: { enabled: true } } }],
])('a %s is read as it is', (_, schema, record) => {
  // Matches only the given fields, because parsing adds defaults such as `feetPerTile`.
  expect(parseOrRefuse(schema, record)).toMatchObject(record)
})

// The grid case adds up to 1.000000002, just beyond the tolerance of 1.000000001 for rounding.
test.each([
  ['past the image', mapGridSchema, { ...grid, x: 0.5, width: 0.500000002 }, 'Grid must fit inside the map image.'],
  ['handles on one spot', mapScaleSchema, { ...scale, aspect: 2 }, 'Drag the scale handles apart.'],
  ['nobody', mapTokenSchema, { ...token, kind: 'character' }, 'Choose an existing character or ship.'],
  [
    'half a combatant',
    mapTokenSchema,
    { ...token, kind: 'creature', encounterId: 'e' },
    'Choose an encounter combatant.',
  ],
  [
    'a wide token in the middle',
    mapTokenSchema,
    { ...token, footprint: 2 },
    'A token wider than one square is placed by its top-left square.',
  ],
  ['a token off every grid', mapTokenSchema, { ...token, column: 200 }, '"column" must be at most 199.'],
  [
    'a blank marker',
    mapRecordSchema,
    { ...map, markers: [{ ...marker, label: '  ' }] },
    '"markers.0.label" can’t be empty.',
  ],
  ['a picture that is a page', mapRecordSchema, { ...map, image: 'data:text/html;base64,AA==' }, 'A picture must be'],
  ['a strange field', mapRecordSchema, { ...map, secret: 1 }, 'secret'],
])('%s is refused', (_, schema, record, sentence) => {
  expect(() => parseOrRefuse(schema, record)).toThrow(sentence)
})

// `JSON.parse` makes `__proto__` a key of the object itself. Written in an object literal it would
// set the prototype, and there would be no key to refuse.
test.each([
  ['no record', 7, 'must be a record'],
  ['a strange field', { weather: 'rain' }, 'weather'],
  ['a key that reaches for the prototype', JSON.parse('{"__proto__":{"maps":[]}}'), '__proto__'],
  ['too many maps', { maps: Array.from({ length: 101 }, () => map) }, '"maps" can have at most 100 entries.'],
  ['a broken entry of a list', { maps: [{ ...map, name: '' }] }, '"name" can’t be empty.'],
])('a world with %s is refused', (_, world, sentence) => {
  expect(() => readWorld(world)).toThrow(sentence)
})

test('a world is filled up with its defaults, and a missing one is empty', () => {
  expect(readWorld(undefined)).toEqual(emptyWorld())
  expect(readWorld(null)).toEqual(emptyWorld())
  const world = readWorld({ tabletop: { activeMapId: 'm1' }, maps: [{ ...map, grid }], npcBarter: {} })
  expect(world).toMatchObject({ tabletop: { activeMapId: 'm1' }, blackMarketActive: false, trades: [] })
  expect(world.maps[0]?.grid).toEqual({
    ...grid,
    feetPerTile: 5,
    diagonal: 'equal',
    x: 0,
    y: 0,
    width: 1,
    height: 1,
  })
  expect(world.npcBarter).toMatchObject({ revision: 0, attempts: [], rules: { mode: 'dm', acceptPercent: 110 } })
})

test('a whole world stays the very same when it is read, after a change too', () => {
  const world = readWorld(largeCampaign().journal.world)
  // `toBe` asks for the same object, not an equal copy, so reading a world that was already read
  // must hand it back untouched.
  expect(readWorld(world)).toBe(world)
  const draft = createDraft(world)
  for (const each of draft.maps[3]?.tokens?.slice(0, 1) ?? []) each.column = 7
  const moved = finishDraft(draft)
  expect(moved).not.toBe(world)
  expect(readWorld(moved)).toBe(moved)
})

test('one broken token in a sound world is found', () => {
  const world = readWorld(largeCampaign().journal.world)
  // `with` copies only the list, so the other maps are the very objects that were already read.
  // The bad token must be found even among them.
  const broken = deepFreeze({ ...world, maps: world.maps.with(9, { ...world.maps[9], tokens: [{}] } as never) })
  expect(() => readWorld(broken)).toThrow('"tokens.id" is missing.')
})

// The grid has 10 columns and 8 rows. Held by its corner, a token of 3 squares at column 7 and row
// 5 ends exactly at 10 and 8; at column 8 it would end at 11. Held by its middle, only its square
// counts, so the offset of 0.5 in the last column changes nothing.
test.each([
  ['by its middle, at the edge', { column: 9, row: 7, offsetX: 0.5 }, true],
  ['by its middle, outside', { column: 10, row: 0 }, false],
  ['by its corner, with all its squares', { column: 7, row: 5, footprint: 3, anchor: 'corner' }, true],
  ['by its corner, half outside', { column: 8, row: 5, footprint: 3, anchor: 'corner' }, false],
  ['by its corner, moved past the edge', { column: 0, row: 0, offsetX: -0.1, anchor: 'corner' }, false],
] as const)('a token held %s', (_, placed, inside) => {
  expect(tokenInsideGrid(grid, placed)).toBe(inside)
})

test('earlier clients read alternating diagonals as equal ones, wherever a grid stands', () => {
  // The map's name is the same word as the diagonal, to show that only an object with columns,
  // rows and that diagonal is rewritten, not every matching string.
  const alternating = { maps: [{ name: 'alternating', grid: { ...grid, diagonal: 'alternating' } }] }
  expect(playerGridForm(alternating)).toEqual({ maps: [{ name: 'alternating', grid: { ...grid, diagonal: 'equal' } }] })
  // Without the word anywhere in its JSON, the value comes back as the same object, not a copy.
  expect(playerGridForm(map)).toBe(map)
})

test('a reference survives as text, and other texts are none', () => {
  // The id holds a colon itself: the text `shop:a:b` is split at the first one only.
  const reference = { kind: 'shop', id: 'a:b' } as const
  expect(parseRecordReference(recordReferenceKey(reference))).toEqual(reference)
  // In order: no colon twice, an empty id, an unknown kind, a control character in the id, and an
  // id of 151 characters.
  for (const text of ['', 'shop', 'shop:', 'purse:a', 'shop:a\nb', `shop:${'a'.repeat(151)}`])
    expect(parseRecordReference(text)).toBeUndefined()
})
