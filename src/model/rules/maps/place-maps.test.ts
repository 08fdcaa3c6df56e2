/*
 * Checks how maps are picked for a place and joined to one another, using short lists of records
 * built for each test. `map` makes a visible map of the place `city`, and the functions of
 * place-maps.ts are given such lists directly, so no campaign is needed. The last test does build
 * one, because the name of a pinned record is looked up in the campaign's own lists.
 */
import { expect, test } from 'vitest'
import { type MapRecord, mapRecordSchema } from '../../records/world/map-record.ts'
import { parseRecordReference } from '../../records/world/record-reference.ts'
import { campaign, holding, purse } from '../../testing/campaign.ts'
import { connectedScenes, defaultMapForPlace, mapAncestry, mapsForLocation, parentMapOf } from './place-maps.ts'
import { mapRecordName } from './placed-records.ts'

const plain = { image: '/art/map.webp', locationId: 'city', visible: true, anchors: [], markers: [] }
/**
 * The name repeats the id, so an order by name can be read off the ids.
 */
const map = (id: string, fields: object = {}): MapRecord => mapRecordSchema.parse({ ...plain, id, name: id, ...fields })

test('a place opens the map that was chosen for it, else its only one', () => {
  const [streets, sewers, battle] = [
    map('streets'),
    map('sewers', { type: 'dungeon' }),
    map('battle', { type: 'battle' }),
  ]
  // Being chosen for `local` lets this map through the filter by purpose, although its type is
  // `battle`.
  const chosen = map('walls', { type: 'battle', connected: { defaultForLocation: 'local' } })
  const maps = [streets, sewers, battle]
  // `streets` has no type and counts as local, as does the dungeon `sewers`. Two maps fit and
  // neither was chosen, so none opens by itself.
  expect(defaultMapForPlace(maps, 'city')).toBeUndefined()
  expect(defaultMapForPlace(maps, 'city', 'battle')).toBe(battle)
  expect(defaultMapForPlace([...maps, chosen], 'city')).toBe(chosen)
  expect(mapsForLocation([...maps, chosen], 'city', 'local')).toEqual([chosen, sewers, streets])
  // Without a purpose `battle` stays in the list, but the map chosen for `local` still comes
  // first.
  expect(mapsForLocation([...maps, chosen], 'city')).toEqual([chosen, battle, sewers, streets])
})

test('the maps around a map end where they begin to repeat', () => {
  const inside = (id: string, parentMapId: string) => map(id, { connected: { parentMapId } })
  // `house` and `street` name each other as parent. The walk from `cellar` adds `house`, then
  // `street`, and stops on meeting `house` again.
  const maps = [inside('cellar', 'house'), inside('house', 'street'), inside('street', 'house')]
  expect(
    maps
      .slice(0, 1)
      .flatMap((cellar) => mapAncestry(maps, cellar))
      .map(({ id }) => id),
  ).toEqual(['street', 'house', 'cellar'])
  const own = inside('loop', 'loop')
  expect([inside('cellar', 'house'), own].map((one) => parentMapOf([...maps, own], one)?.id)).toEqual([
    'house',
    undefined,
  ])
})

test('players aren’t led through an entrance that only the DM knows', () => {
  const link = { x: 0, y: 0, label: 'Door' }
  const links = [
    { ...link, id: 'a', targetMapId: 'crypt', visibility: 'dm' },
    { ...link, id: 'b', targetMapId: 'attic', visibility: 'party' },
  ]
  const house = map('house', { connected: { links } })
  const cellar = map('cellar', { connected: { parentMapId: 'house' } })
  const maps = [house, cellar, map('crypt'), map('attic'), map('sea')]
  const scenes = (isDm: boolean) => connectedScenes(maps, house, isDm).map(({ id }) => id)
  // The order is that of `maps`, not of the links.
  expect(scenes(true)).toEqual(['cellar', 'crypt', 'attic'])
  expect(scenes(false)).toEqual(['cellar', 'attic'])
})

test('a map leads into those inside it, and through an entrance both ways', () => {
  const entrance = (targetMapId: string, visibility = 'party') => ({
    id: targetMapId,
    targetMapId,
    label: 'Door',
    x: 0,
    y: 0,
    visibility,
  })
  const maps = [
    map('vale'),
    map('town', { connected: { parentMapId: 'vale', links: [entrance('cellar'), entrance('vault', 'dm')] } }),
    map('inn', { connected: { parentMapId: 'town', links: [entrance('town')] } }),
    map('cellar'),
    map('vault'),
  ]
  const from = (id: string, isDm: boolean) =>
    maps.filter((each) => each.id === id).flatMap((each) => connectedScenes(maps, each, isDm).map(({ id: to }) => to))
  // `vale` is missing because a map's parent isn't listed among the scenes it leads to.
  expect(from('town', true)).toEqual(['inn', 'cellar', 'vault'])
  expect(from('town', false)).toEqual(['inn', 'cellar'])
  // `cellar` has no links of its own; the way back is read from the link in `town`. The one to
  // `vault` is for the DM, so it stays hidden from that side too.
  expect(from('cellar', false)).toEqual(['town'])
  expect(from('vault', false)).toEqual([])
})

test('a pinned record goes by its name or title, if it is there', () => {
  const entry = { id: 'e', at: 1, authorId: 'x', purseId: '', text: '', reportIds: [] }
  const table = campaign({
    purses: [purse(), purse({ id: 'fund', name: 'Fund', kind: 'party' })],
    holdings: [holding({ id: 'farm', name: 'Farm', kind: 'property' }), holding({ id: 'rope', name: 'Rope' })],
    journal: {
      entries: [
        { ...entry, title: 'A storm', visibility: 'dm' },
        { ...entry, id: 'f', title: '', visibility: 'dm' },
      ],
    },
  })
  // `fund` is a purse of the kind `party`, so it isn't found as a character. Entry `f` has an
  // empty title and gets the general name.
  const named = ['character:ana', 'character:fund', 'property:farm', 'property:rope', 'entry:e', 'entry:f', 'shop:gone']
  const names = named.map((key) => {
    const reference = parseRecordReference(key)
    return reference && mapRecordName(table, reference)
  })
  expect(names).toEqual(['Ana', undefined, 'Farm', undefined, 'A storm', 'Journal entry', undefined])
})
