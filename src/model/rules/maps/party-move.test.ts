/*
 * Moves tokens and the whole party between small maps and compares where everybody stands before
 * and after. The functions of `party-move.ts` work out commands from one table, `applyCommand`
 * runs them one by one, and the table that it returns is the input of the next command. The
 * earlier table is kept, to check that taking back restores it. A long random walk looks for lost
 * and doubled tokens, while the shorter cases pin down exact squares, hints and messages.
 */
import { expect, test } from 'vitest'
import { canonicalJson } from '../../base/canonical-json.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import { campaign, dm, mapRecord, purse } from '../../testing/campaign.ts'
import { emptyMarket } from '../../records/places/market-state.ts'
import { mainGroupId } from '../../records/party/party-group.ts'
import { groupPlace } from '../party/party-groups.ts'
import { Chance } from '../../testing/random/chance.ts'
import { mapWithRoster } from './encounter-roster.ts'
import {
  keptPlace,
  partyMoveBack,
  partyMoveCommands,
  partyMoveDestinations,
  partyToken,
  sendTokensCommands,
} from './party-move.ts'
import { takeBackTokens } from './token-placements.ts'
import { unchecked } from '../../testing/unchecked.ts'

const heroes = ['ana', 'ben', 'cleo', 'dov', 'eda']
const grid = (size: number) => mapGridSchema.parse({ columns: size, rows: size, diagonal: 'alternating' })
/**
 * The point lies far from the middle, so that an arrival at the entrance can be told from one at
 * the fallback view, which is the middle.
 */
const link = (id: string, targetMapId: string) => ({
  id,
  targetMapId,
  label: `To ${targetMapId}`,
  x: 0.9,
  y: 0.1,
  visibility: 'party',
})

const lair = { id: 'lair', name: 'Lair', kind: 'region', parentId: null, description: '' } as const
const partyPosition = { mapId: 'field', x: 0.2, y: 0.3, environment: 'Roads', description: 'By the ford' } as const

/** A field with a den and, in the den, a hole that hardly anybody fits into. */
function table(): CampaignTable {
  const map = (id: string, size: number, fields: object) => mapRecord(id, { grid: grid(size), ...fields })
  // Without an `entityId`: `sendTokensCommands` finds a creature on the other map by its token id,
  // a character by its entity.
  const creature = (column: number) => ({
    id: `wolf-${column}`,
    kind: 'other',
    label: 'Wolf',
    column,
    row: 5,
    visibility: 'dm',
  })
  // The sizes matter. The hole has 2 × 2 = 4 squares for five characters, so a formation there
  // leaves some out, and whoever isn't placed isn't removed from the source either.
  const maps = [
    map('field', 12, { tokens: [creature(1), { ...creature(4), sizeClass: 'large', anchor: 'corner' }] }),
    map('den', 5, {
      locationId: 'lair',
      connected: { parentMapId: 'field', placements: [], links: [link('out', 'field')] },
    }),
    map('hole', 2, { connected: { parentMapId: 'den', placements: [], links: [] } }),
  ]
  // The characters have no tokens yet: the first move that places them has to make these with
  // `partyToken`.
  return campaign({
    purses: heroes.map((id) => purse({ id, name: id })),
    journal: { market: { ...emptyMarket(), locations: [lair] }, world: { ...emptyWorld(), maps, partyPosition } },
  })
}

const mapsOf = ({ journal }: CampaignTable) => readWorld(journal.world).maps
const tokensOf = (campaignTable: CampaignTable) => mapsOf(campaignTable).flatMap(({ tokens = [] }) => tokens)
/**
 * Sorted by id, as a token that is taken back may come to another position in its map's list. What
 * counts is which map it is on, and with which fields.
 */
const places = (campaignTable: CampaignTable) =>
  mapsOf(campaignTable).map(({ tokens = [] }) => tokens.toSorted((a, b) => (a.id < b.id ? -1 : 1)))

test('whoever goes from map to map is neither lost nor doubled, and comes back exactly', () => {
  const chance = new Chance(37)
  let now = table()
  // One counter serves commands (`c…`) and new tokens and scenes (`t…`), so no id comes up twice
  // during the walk.
  let ids = 0
  let [sent, moved] = [0, 0]
  const run = (command: object) => {
    ids += 1
    now = applyCommand(now, dm, unchecked({ id: `c${ids}`, ...command }))
  }
  /** Somebody who came along goes on before the DM takes it back. */
  const stepAside = (commands: readonly ReturnType<typeof partyMoveCommands>[number][]) => {
    // Taking back must also work for a token that has moved since it arrived. The first character
    // of a placement goes one column to the left, or from column 0 to column 1, which even the
    // hole has.
    for (const command of commands) {
      // `false` for a change of place or scene, `undefined` when creatures alone were placed; both
      // are passed over.
      const hero = command.kind === 'map-tokens-place' && command.place.find(({ token }) => token.kind === 'character')
      if (!hero) continue
      const { column, row } = hero.token
      const after = { column: column === 0 ? 1 : column - 1, row }
      const moves = [{ tokenId: hero.tokenId, before: { column, row }, after }]
      run({ kind: 'map-token-move', mapId: command.mapId, moves })
    }
  }
  for (let step = 0; step < 300; step += 1) {
    const maps = mapsOf(now)
    const source = chance.pick(maps) as MapRecord
    // Compared by identity, which works because source and target come from the same list.
    const target = chance.pick(maps.filter((map) => map !== source)) as MapRecord
    const before = now
    if (chance.below(2) === 0) {
      const commands = sendTokensCommands(now, source, target, chance.some(source.tokens ?? [], 4))
      // Nobody was chosen, or nobody found room. The table is unchanged, so the checks below would
      // tell nothing new.
      if (commands.length === 0) continue
      for (const command of commands) run(command)
      sent += 1
      if (chance.below(2) === 0) {
        stepAside(commands)
        for (const command of takeBackTokens(commands)) run(command)
        expect(places(now)).toEqual(places(before))
      }
    } else {
      // Without `placeTokens` the party's place and the players' scene may change while the tokens
      // stay, and that has to be undone, too.
      const options = { follow: chance.below(2) === 0, placeTokens: chance.below(4) > 0 }
      const newId = () => `t${(ids += 1)}`
      const commands = partyMoveCommands(now, source, target, options, newId)
      for (const command of commands) run(command)
      if (chance.below(3) === 0) {
        stepAside(commands)
        // Takes `before`, not `now`: the way back reads the party's old position and the old scene
        // from the table that it left.
        for (const command of partyMoveBack(before, commands, newId)) run(command)
        expect(places(now)).toEqual(places(before))
        // Tokens alone don't show this: a party that stood at a point of a map must get that point
        // back, not just its location.
        expect(groupPlace(now, mainGroupId)).toEqual(groupPlace(before, mainGroupId))
      }
      moved += 1
    }
    const tokens = tokensOf(now)
    const wolves = ({ kind }: MapToken) => kind === 'other'
    expect(tokens.filter(wolves)).toHaveLength(2)
    // Counted for each map by itself, since a character may stand on several: the source is picked
    // at random, and whoever isn't on it keeps a token elsewhere.
    for (const { tokens: here = [] } of mapsOf(now)) {
      const who = here.flatMap(({ entityId }) => entityId ?? [])
      expect(new Set(who).size).toBe(who.length)
    }
    // Nobody who stood on a map is on none now.
    for (const { entityId } of tokensOf(before)) expect(tokens.some((token) => token.entityId === entityId)).toBe(true)
  }
  // Guards the walk itself: if nearly all steps were skipped, the checks above would pass without
  // having tested much.
  expect([sent > 50, moved > 50]).toEqual([true, true])
})

// `quarter` is what changes on arrival. The cat loses its offset of 0.25 and begins at -0.25 in
// both directions; the bear fills whole squares and gets no offset.
test.each([
  { name: 'a cat', body: { sizeClass: 'tiny', offsetX: 0.25, offsetY: -0.25 }, quarter: { offsetX: -0.25 } },
  { name: 'a bear', body: { sizeClass: 'large', anchor: 'corner' }, quarter: {} },
])('a character who is set down on a new map is there as before: $name', ({ body, quarter }) => {
  const vision = { enabled: true, rangeFeet: 60, darkvisionFeet: 30 }
  const seer = { id: 'seer', label: 'ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }
  const maps = [
    mapRecord('den', { grid: grid(5) }),
    mapRecord('field', { tokens: [{ ...seer, vision, ...body, locked: true }] }),
  ]
  const before = campaign({ purses: [purse({ id: 'ana' })], journal: { world: { ...emptyWorld(), maps } } })
  // `locked` is missing on purpose: it belongs to the token on the old map, and `toEqual` would
  // fail if it came along.
  const fresh = { ...seer, vision, ...body, ...quarter, id: 'new', column: 0, row: 0 }
  expect(partyToken(before, { id: 'ana', name: 'ana' }, 'new')).toEqual(fresh)
  // The roster's token may have further fields, hence `toMatchObject`; there must still be exactly
  // one token.
  const { tokens } = mapWithRoster(before, maps[0] as MapRecord, 'ambush', [{ id: 'ana', name: 'ana' }], () => 'new')
  expect(tokens).toMatchObject([fresh])
})

test('whoever is sent to another floor arrives at its stairs', () => {
  const before = table()
  const [field, den] = mapsOf(before) as [MapRecord, MapRecord]
  const [wolf] = field.tokens as [MapToken]
  // Nothing is applied here. The squares are read from the commands, so it doesn't matter that the
  // wolf isn't really in the den.
  const arrive = (from: MapRecord, to: MapRecord) =>
    sendTokensCommands(before, from, to, [wolf]).flatMap(({ place }) => place.map(({ token }) => token))
  // The den's link back to the field lies at 0.9 and 0.1: 0.9 × 5 = 4.5 gives column 4, and 0.1 ×
  // 5 = 0.5 gives row 0.
  expect(arrive(field, den)).toMatchObject([{ column: 4, row: 0 }])
  // The field has no link to the den, and the den's link names no view of its own, so the middle
  // is taken: 0.5 × 12 = 6. Without tokens on the field, the wolf counts as a newcomer.
  expect(arrive(den, { ...field, tokens: [] })).toMatchObject([{ column: 6, row: 6 }])
})

test('a crowd goes to another map and back', () => {
  const before = table()
  const { journal } = before
  // Fills ten rows of twelve: `rat-13` stands in column 1, row 1.
  const crowd = Array.from({ length: 120 }, (_, at): MapToken => {
    return { id: `rat-${at}`, kind: 'other', label: 'Rat', column: at % 12, row: Math.floor(at / 12), visibility: 'dm' }
  })
  // The den grows to 12 × 12 = 144 squares, so that all 120 rats find room.
  const maps = mapsOf(before)
    .slice(0, 2)
    .map((map, at) => ({ ...map, grid: grid(12), tokens: at === 0 ? crowd : [] }))
  const [field, den] = maps as [MapRecord, MapRecord]
  const start = { ...before, journal: { ...journal, world: { ...readWorld(journal.world), maps } } }
  // `inParts` may split a crowd over several commands, and each has to build on the table that the
  // last one left.
  const run = (now: CampaignTable, commands: readonly object[]) =>
    commands.reduce<CampaignTable>(
      (last, command, at) => applyCommand(last, dm, unchecked({ id: `c${at}`, ...command })),
      now,
    )
  const commands = sendTokensCommands(start, field, den, crowd)
  const after = run(start, commands)
  expect(mapsOf(after).map(({ tokens = [] }) => tokens.length)).toEqual([0, 120])
  expect(places(run(after, takeBackTokens(commands)))).toEqual(places(start))
})

test('the party goes into the maps inside, and along every way just once', () => {
  const maps = mapsOf(table())
  const den = maps.find(({ id }) => id === 'den') as MapRecord
  const { submaps, connected } = partyMoveDestinations(maps, den)
  // The hole has no link in the den, hence the plain hint. The field is both parent and target of
  // a link; the parent comes first in the list, so its hint wins over `To field`.
  expect([submaps, connected].map((ways) => ways.map(({ map, hint }) => [map.id, hint]))).toEqual([
    [['hole', 'submap']],
    [['field', 'parent map']],
  ])
})

test('a map without a location says where those who go there still shop', () => {
  const before = table()
  const [field, den] = mapsOf(before) as [MapRecord, MapRecord]
  const start = { ...before, journal: { ...before.journal, market: { ...emptyMarket(), locations: [lair] } } }
  // Without a `groupId`, this moves the main group. `beforePosition` names the position that the
  // party gives up for the lair.
  const inLair = applyCommand(start, dm, {
    id: 'go',
    kind: 'party-location',
    before: null,
    beforePosition: canonicalJson(partyPosition),
    locationId: 'lair',
  })
  // A note needs both: a party that is at a location, and a target without one. The den has its
  // own, so it gives none.
  expect([start, inLair].map((now) => [field, den].map((map) => keptPlace(now, map)))).toEqual([
    ['', ''],
    ['field belongs to no location: for shops, people and travel, they stay in Lair.', ''],
  ])
})
