/*
 * Runs two commands through `applyCommand` against small campaign tables: placing the party or a
 * group on a map, and saving zones. Each half has a helper that fills in a command the table would
 * accept, and a test overrides just the fields it is about. What comes back is a new table, which
 * some tests feed into a second command to follow a change and its undoing.
 */
import { describe, expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { PartyGroup } from '../../records/party/party-group.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { emptyWorld, type WorldState } from '../../records/world/world-state.ts'
import { groupPlace } from '../../rules/party/party-groups.ts'
import { zonesFingerprint } from '../../rules/world/place-travel.ts'
import { campaign, dm, player, position, purse } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * The only location of the table. It is where both the party and the scouts begin, and zones refer
 * to it as `loc:coast`.
 */
const coast = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: '' } as const
const map = { image: '/art/map.webp', locationId: null, visible: true, anchors: [], markers: [] }
const maps = ['cave', 'wood'].map((id) => mapRecordSchema.parse({ ...map, id, name: id }))

/**
 * The scouts are hidden, which is why their events below are expected to be for the DM only.
 */
const scouts: PartyGroup = {
  id: 'scouts',
  name: 'Scouts',
  colour: 'blue',
  status: 'active',
  locationId: 'coast',
  hidden: true,
  createdAt: 1,
}

/** Ana and Ben at the coast, Ben with the scouts. */
function table(world: Partial<WorldState> = {}): CampaignTable {
  // The fields of `world` are spread last, so a test can replace a whole list: `{ maps: [] }`
  // leaves a table without maps.
  const split = { groups: [scouts], characterPositions: [position({ purseId: 'ben', groupId: 'scouts' })] }
  return campaign({
    purses: ['ana', 'ben'].map((id) => purse({ id, name: id })),
    journal: {
      market: { locations: [coast], currentLocationId: 'coast' },
      world: { ...emptyWorld(), maps, ...split, ...world },
    },
  })
}

describe('out on a map', () => {
  const ford = { mapId: 'wood', x: 0.5, y: 0.5, environment: 'River', description: 'The ford' }
  // The defaults say what is true of the fresh table: no free position, and a location at the
  // coast. A second placement has to send what the first one left behind.
  const place = (before: CampaignTable, fields: object = {}) => {
    const command = {
      kind: 'party-map-position' as const,
      before: null,
      beforeLocationId: 'coast',
      position: ford,
      ...fields,
    }
    return applyCommand(before, dm, unchecked({ id: 'c', ...command }))
  }

  test.each([
    ['the party', 'main', 'Party travel position updated', 'Free party position cleared', undefined],
    ['a group', 'scouts', 'Scouts: travel position updated', 'Scouts: free position cleared', true],
  ])('%s is at no place, also once it is off it again', (_, groupId, updated, cleared, dmOnly) => {
    const there = place(table(), { groupId })
    expect(groupPlace(there, groupId)).toEqual({ locationId: null, position: ford })
    // By now the group stands at the ford and at no location, so the command has to say so to be
    // accepted. Taking it off the map doesn't bring it back to the coast.
    const back = place(there, { groupId, before: ford, beforeLocationId: null, position: null })
    expect(groupPlace(back, groupId)).toEqual({ locationId: null, position: undefined })
    expect(back.journal.events.map((event) => [event.summary, event.dmOnly])).toEqual([
      [updated, dmOnly],
      [cleared, dmOnly],
    ])
  })

  // The first two rows send a stale view: one a missing location though the party is at the coast,
  // the other a position the scouts don't have. The last two send nothing stale but ask for a
  // group or a map that isn't there.
  test.each([
    ['the party that moved', {}, { beforeLocationId: null }, 'The party moved. Refresh before placing it.'],
    ['a group that moved', {}, { groupId: 'scouts', before: ford }, 'Scouts moved. Refresh before placing it.'],
    ['a group that is over', {}, { groupId: 'guards' }, 'This group no longer exists.'],
    ['anybody on a map that is gone', { maps: [] }, {}, 'Free party placement requires an existing map'],
  ])('nobody puts %s', (_, world, fields, sentence) => {
    expect(() => place(table(world), fields)).toThrow(sentence)
  })
})

describe('zones', () => {
  const zone = { id: 'z', name: 'Wilds', kind: 'wilderness', mapIds: ['wood'], settings: { travel: 'free' } } as const
  // The fingerprint is taken from the very table that the command is applied to, so it fits unless
  // a test sends another one.
  const save = (before: CampaignTable, zones: readonly object[], fields: object = {}) =>
    applyCommand(
      before,
      dm,
      unchecked({
        id: 'c',
        kind: 'zone-save',
        before: zonesFingerprint(before),
        zones,
        splitRule: null,
        ...fields,
      }),
    )

  test('are replaced as a whole, and empty lists leave nothing behind', () => {
    const splitRule = { rule: 'block', majority: 'majority', minutes: 0 }
    const saved = save(table(), [zone], { splitRule })
    expect(saved.journal.world).toMatchObject({ zones: [zone], splitRule })
    // The second save sends no zones and, by the helper's default, a null split rule. Both keys
    // are then undefined, not an empty list or null.
    const { zones, splitRule: rule } = save(saved, []).journal.world ?? {}
    expect([zones, rule]).toEqual([undefined, undefined])
  })

  test('are saved without maps that are gone by now', () => {
    // The stored zone already names the missing map, so saving it again drops that map quietly. A
    // zone that newly names a missing map is refused, as a row further down shows.
    const stored = { ...zone, mapIds: ['wood', 'gone'], locationIds: [] }
    const saved = save(table({ zones: [stored] }), [stored])
    expect(saved.journal.world?.zones?.[0]?.mapIds).toEqual(['wood'])
  })

  test('take over what was said of the places that they were made from', () => {
    // `loc:coast` turns into `zone:shore` because that zone was derived from the coast, and
    // `map:wood` into `zone:z` because that zone holds the wood. Both zones come later in the list
    // than the one that refers to them.
    const far = { ...zone, id: 'far', mapIds: [], settings: { travel: 'free', notAdjacent: ['loc:coast', 'map:wood'] } }
    const made = { ...zone, id: 'shore', mapIds: [], derivedFrom: 'loc:coast' }
    const saved = save(table(), [far, made, zone])
    expect(saved.journal.world?.zones?.[0]?.settings.notAdjacent).toEqual(['zone:shore', 'zone:z'])
  })

  // Each row breaks one rule and keeps clear of the others: the two zones with one id, for
  // instance, don't share a map, or the refusal could be about that instead.
  test.each([
    ['somebody else saved some', [zone], { before: '{}' }, 'Zones changed. Refresh before saving;'],
    ['two have one id', [zone, { ...zone, mapIds: [] }], {}, 'Each zone needs its own ID.'],
    ['two share a map', [zone, { ...zone, id: 'y' }], {}, 'A map can be in only one zone.'],
    ['a map isn’t there', [{ ...zone, mapIds: ['gone'] }], {}, 'Choose existing maps for zones.'],
    ['a location is named twice', [{ ...zone, locationIds: ['coast', 'coast'] }], {}, 'in only one zone.'],
    ['one lies in itself', [{ ...zone, parentZoneId: 'zone:z' }], {}, "A zone can't be inside itself."],
  ])('aren’t saved when %s', (_, zones, fields, sentence) => {
    expect(() => save(table(), zones, fields)).toThrow(sentence)
  })

  test('are the DM’s', () => {
    const command = {
      id: 'c',
      kind: 'zone-save',
      before: zonesFingerprint(table()),
      zones: [],
      splitRule: null,
    } satisfies CommandInput
    // The fingerprint fits and an empty list is a valid save, as shown above, so what stands in
    // the way is that a player sends it.
    expect(() => applyCommand(table(), player('ana'), command)).toThrow('Only the DM can edit zones.')
  })
})
