/*
 * Checks which party records the schemas accept and which they refuse, and with what sentence. The
 * fixtures are plain records that the tables spread and then alter, so a refusal can be traced to
 * the altered field. The last two tests cover the filling in of travel rules and the wording of a
 * position.
 */
import { expect, test } from 'vitest'
import { parseOrRefuse } from '../../base/refusal.ts'
import { characterPositionSchema } from './character-position.ts'
import { journeySchema } from './journey.ts'
import { partyGroupSchema } from './party-group.ts'
import { partyPositionLabel, partyPositionSchema } from './party-position.ts'
import { defaultSplitRule, splitRuleSchema } from './split-rule.ts'
import { defaultTravelSettings, travelSettings } from './travel-settings.ts'
import { zoneSchema } from './zone.ts'

const road = { environment: 'Roads', description: 'A day out of town' }
const position = { purseId: 'ana', inParty: true, locationId: null, visible: true, sheetVisible: true }
/**
 * `F` is the last letter that the schema lists, which makes `G` below the nearest refusal. The
 * fractional `createdAt` has to come through unrounded.
 */
const group = {
  id: 'g1',
  name: 'Scouts',
  colour: 'blue',
  letter: 'F',
  status: 'active',
  locationId: null,
  position: road,
  createdAt: 1.5,
}
/**
 * Not in the table of records read as they are: the schema would add empty `mapIds` and
 * `locationIds`, and `toEqual` would then fail.
 */
const zone = { id: 'z', name: 'Old Town', kind: 'district', settings: { travel: 'free', adjacent: ['map:m1'] } }
/**
 * Without `points` the number of legs is free, and a leg may omit its description, unlike a
 * position.
 */
const journey = {
  id: 'j',
  status: 'planned',
  requestedBy: 'dm',
  legs: [{ environment: 'Sea' }],
  pace: { preset: 'normal', milesPerDay: 24 },
  forcedMarchHours: 0,
  costs: { rations: true, mounts: false, payerId: null, mountHoldingIds: [] },
  elapsedMinutes: 1440,
  downtimeIds: [],
  createdAt: 0,
}
/**
 * Two points make one leg, matching the single entry in `legs`. The coordinates 0 and 1 also show
 * that the map's edges are allowed.
 */
const points = [
  { x: 0, y: 0 },
  { x: 1, y: 1, locationId: 'port' },
]
/**
 * 240 tenths of a mile are 24 miles, one day at the fixture's pace, hence 1440 minutes. The
 * journey's `elapsedMinutes` equals that, so the accepted case sits exactly on the limit and 1441
 * below is one past it.
 */
const frozen = { durationMinutes: 1440, travellerIds: ['ana'], legDeciMiles: [240] }

test.each([
  ['place on the road', partyPositionSchema, road],
  ['place on a map', partyPositionSchema, { ...road, mapId: 'm1', x: 0.2, y: 0.4 }],
  ['character', characterPositionSchema, position],
  ['group', partyGroupSchema, group],
  ['split rule', splitRuleSchema, { ...defaultSplitRule, minutes: 0 }],
  ['journey without a map', journeySchema, journey],
  ['journey on its way', journeySchema, { ...journey, points, frozen }],
])('a %s is read as it is', (_, schema, record) => {
  // Comparing the whole result also catches a schema that drops, adds or converts a field, not
  // just one that refuses.
  expect(parseOrRefuse(schema, record)).toEqual(record)
})

test.each([
  ['half a map point', partyPositionSchema, { ...road, mapId: 'm', x: 0 }, 'Party map coordinates must be complete.'],
  ['wilderness of no kind', partyPositionSchema, { ...road, environment: 'Wilderness' }, 'Choose a wilderness biome.'],
  ['a forest road', partyPositionSchema, { ...road, biome: 'Forest' }, 'Biomes apply to wilderness positions.'],
  ['an unknown colour', partyGroupSchema, { ...group, colour: 'pink' }, '"colour" must be one of'],
  ['a seventh letter', partyGroupSchema, { ...group, letter: 'G' }, '"letter" must be one of'],
  ['a vote of ten minutes', splitRuleSchema, { ...defaultSplitRule, minutes: 10 }, '"minutes"'],
  ['a long zone name', zoneSchema, { ...zone, name: 'z'.repeat(81) }, '"name" can have at most 80 characters.'],
  ['a place of no kind', zoneSchema, { ...zone, parentZoneId: 'town:x' }, 'A place is a zone, a location or a map.'],
  ['a leg too few', journeySchema, { ...journey, points: [...points, { x: 0, y: 1 }] }, 'Each leg needs its terrain.'],
  [
    'a frozen leg too many',
    journeySchema,
    { ...journey, frozen: { ...frozen, legDeciMiles: [1, 2] } },
    'Frozen legs do not match the route.',
  ],
  [
    'travel past the end',
    journeySchema,
    { ...journey, frozen, elapsedMinutes: 1441 },
    'A journey cannot travel past its end.',
  ],
  [
    'a leg through nameless wilderness',
    journeySchema,
    { ...journey, legs: [{ environment: 'Wilderness' }] },
    'Choose a wilderness biome for each wilderness leg.',
  ],
])('%s is refused', (_, schema, record, sentence) => {
  // `toThrow` with a string looks for it anywhere in the message, so a fragment such as
  // `"minutes"` is enough. The call is wrapped in a function so that `expect` can catch the throw.
  expect(() => parseOrRefuse(schema, record)).toThrow(sentence)
})

test('travel rules that a campaign leaves open are as usual', () => {
  const own = { paces: { slow: 20, normal: 25, fast: 30 }, forcedMarch: { allowed: true, maxExtraHours: 2 } }
  expect(travelSettings(undefined)).toEqual(defaultTravelSettings())
  expect(travelSettings(own)).toEqual({ ...defaultTravelSettings(), ...own })
  // Defaults don't reach inside `paces`: once rules are stored, each pace must be there.
  expect(() => travelSettings({ ...own, paces: {} })).toThrow('"paces.slow" is missing.')
})

test('a place on the road is told by all that is known of it', () => {
  const wood = { environment: 'Wilderness', biome: 'Forest', description: 'By the mill' } as const
  // The blank description and the missing biome leave no stray separators, and no position at all
  // gives an empty text.
  expect([wood, { ...wood, biome: undefined, description: '' }, undefined].map(partyPositionLabel)).toEqual([
    'Wilderness · Forest · By the mill',
    'Wilderness',
    '',
  ])
})
