/*
 * Checks the three commands that change a campaign's settlements: the profile of one place, the
 * ladder of tiers, and the limits by tier. The builders at the top fill in complete commands from
 * the few values a case cares about. Successful commands are judged by the `settlements` section
 * they leave in the journal, which is absent when it would hold nothing but defaults; refused ones
 * by part of their sentence.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { SettlementLimits, Settlements } from '../../records/places/settlements.ts'
import { settlementLimits } from '../../rules/settlements/settlement-limits.ts'
import { campaign, dm, player } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

const place = { parentId: 'coast', description: '' }
const market = {
  currentLocationId: null,
  locations: [
    { ...place, id: 'coast', kind: 'region', parentId: null, name: 'Coast' },
    { ...place, id: 'port', kind: 'city', name: 'Port' },
    { ...place, id: 'mill', kind: 'town', name: 'Mill' },
    { ...place, id: 'docks', kind: 'area', parentId: 'port', name: 'Docks' },
  ],
} as const
/**
 * The fixture is deeply constant, so its locations are copied into an ordinary array. Without an
 * argument the campaign has no settlements section.
 */
const withTowns = (settlements?: Settlements) =>
  campaign({ journal: { market: { ...market, locations: [...market.locations] }, settlements } })
const village = { tier: 'village' }
const save = {
  id: 'c',
  kind: 'settlement-profile',
  locationId: 'port',
  before: null,
  profile: village,
} satisfies CommandInput
/**
 * Both sides start as the default ladder without names of its own, so `ladder({}, {})` would
 * describe no change.
 */
const ladder = (before: object, after: object) =>
  ({
    id: 'c',
    kind: 'settlement-ladder',
    before: { ladder: 'pf1', names: {}, ...before },
    after: { ladder: 'pf1', names: {}, ...after },
  }) satisfies CommandInput
/**
 * The complete limits of a campaign that has set none. The form sends complete limits on both
 * sides, so the cases override single fields of these.
 */
const noLimits = settlementLimits({})
const limit = (after: Partial<SettlementLimits>, before: Partial<SettlementLimits> = {}) =>
  ({
    id: 'c',
    kind: 'settlement-limits',
    before: { ...noLimits, ...before },
    after: { ...noLimits, ...after },
  }) satisfies CommandInput
const settled = (table: ReturnType<typeof campaign>, command: object) =>
  applyCommand(table, dm, unchecked(command)).journal.settlements

describe('the section of settlements', () => {
  test('is there only while it tells something', () => {
    const saved = applyCommand(withTowns(), dm, save)
    expect(saved.journal.settlements).toEqual({ places: { port: village } })
    expect(saved.journal.events.map(({ summary, dmOnly }) => [summary, dmOnly])).toEqual([
      ['Settlement tier saved: Port · Village', true],
    ])
    expect(settled(saved, { ...save, id: 'd', before: village, profile: null })).toBeUndefined()
    // 50,000 is what a village has anyway, and 'Thorp' below is what that tier is called anyway.
    // Neither is worth storing, so no section appears.
    expect(settled(withTowns(), limit({ saleLimits: { village: 50_000 } }))).toBeUndefined()
    expect(settled(withTowns(), ladder({}, { names: { thorp: 'Thorp' } }))).toBeUndefined()
  })

  test('does not change when a place that has no profile is cleared', () => {
    const table = withTowns()
    // `toBe` asks for the identical journal object: clearing nothing must not even make a copy.
    expect(applyCommand(table, dm, { ...save, profile: null }).journal).toBe(table.journal)
  })

  test('keeps the limits that still differ on another ladder', () => {
    const limits = {
      sale: 'refuse',
      maxRarity: { village: 'common' },
      saleLimits: { village: 60_000, metropolis: 5 },
    } as const
    const after = settled(
      withTowns({ limits, places: {} }),
      ladder({}, { ladder: 'simple', names: { town: 'Borough' } }),
    )
    // The village's 60,000 still differs on the new ladder and stays. Its rarity and the
    // metropolis's limit are dropped, and so are parts that would be empty, apart from `places`.
    expect(after).toEqual({
      ladder: 'simple',
      names: { town: 'Borough' },
      limits: { sale: 'refuse', saleLimits: { village: 60_000 } },
      places: {},
    })
  })
})

/**
 * Profiles for p0 to p999, which are no locations of the market. Only their number matters to the
 * case that uses them.
 */
const crowded = { places: Object.fromEntries(Array.from({ length: 1000 }, (_, index) => [`p${index}`, village])) }
/**
 * Two places with tiers that the five-step ladder lacks, to reach the plural sentence; a single
 * place has a sentence of its own.
 */
const thorps = { places: { port: { tier: 'thorp' }, mill: { tier: 'hamlet' } } }
const toFive = ladder({}, { ladder: 'simple' })

test.each([
  ['a player asks', undefined, save, 'Only the DM can change settlements.'],
  ['it changed meanwhile', undefined, { ...save, before: village }, "This place's settlement changed elsewhere."],
  ['the place is gone', undefined, { ...save, locationId: 'moon' }, 'This place no longer exists. Refresh.'],
  ['it is an area', undefined, { ...save, locationId: 'docks' }, 'Only cities and towns have a settlement tier'],
  ['there is no such tier', undefined, { ...save, profile: { tier: 'capital' } }, "Choose a tier from this campaign's"],
  ['no purse is refilled', undefined, { ...save, profile: { ...village, refill: 5 } }, 'Set a merchant purse before'],
  ['a field is unknown', undefined, { ...save, profile: { ...village, mayor: 'Ana' } }, 'don’t belong there: mayor'],
  ['there are 1,000', crowded, save, 'A campaign keeps at most 1000 settlement profiles.'],
  [
    'the ladder changed meanwhile',
    undefined,
    ladder({ names: { village: 'Dorf' } }, { names: { village: 'Ham' } }),
    'The settlement ladder changed elsewhere.',
  ],
  [
    'a name has no tier',
    undefined,
    ladder({}, { names: { capital: 'Rome' } }),
    "Each name belongs to one of this ladder's",
  ],
  [
    'a tier is in use',
    { places: { port: { tier: 'thorp' } } },
    toFive,
    "1 place uses a tier this ladder doesn't have.",
  ],
  [
    'tiers are in use',
    thorps,
    toFive,
    "2 places use tiers this ladder doesn't have. Change or clear their tiers first",
  ],
  [
    'the limits changed meanwhile',
    undefined,
    limit({ sale: 'pay-limit' }, { sale: 'refuse' }),
    'The settlement limits changed elsewhere.',
  ],
  [
    'a limit has no tier',
    undefined,
    limit({ saleLimits: { capital: 5 } }),
    "Each limit belongs to one of this campaign's",
  ],
])('settlements stay as they are when %s', (reason, settlements, command, sentence) => {
  // The actor hangs on the title of the case, so rewording that title means changing this line
  // too, or the DM would send the command.
  const actor = reason === 'a player asks' ? player('ana') : dm
  expect(() => applyCommand(withTowns(settlements), actor, command)).toThrow(sentence)
})

test('a crowded campaign can still change the towns it has', () => {
  // Drops p0 and adds the port, so there are again exactly 1,000. Saving the port replaces an
  // entry and adds none, which the maximum allows.
  const places = Object.fromEntries([...Object.entries(crowded.places).slice(1), ['port', village]])
  const after = settled(withTowns({ places }), { ...save, before: village, profile: { tier: 'thorp' } })
  expect(after?.places['port']).toEqual({ tier: 'thorp' })
})
