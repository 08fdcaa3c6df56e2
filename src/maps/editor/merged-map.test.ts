/*
 * Checks the three-way merge of a map and the exchange of one file for another. In the merge tests
 * both sides are derived from `base`, so what they don't spell out counts as unchanged.
 */
import { expect, test } from 'vitest'
import { mapRecord } from '#model/testing/campaign.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSettingsSchema } from '#model/records/world/tabletop-settings.ts'
import { mergedMap, withOtherFile } from './merged-map.ts'

const media = (id: string) => ({ id, sha256: 'a'.repeat(64), mime: 'image/png' as const, width: 40, height: 30 })
const settings = (fields: object) => tabletopSettingsSchema.parse(fields)
const base: MapRecord = mapRecord('vale', { name: 'Vale', tabletop: settings({ media: media('old') }) })

test('a new picture and the fog that was drawn meanwhile both stay', () => {
  const fog = { enabled: true, base: 'concealed' }
  const frame = { id: 'frame', audience: 'party', revision: 7, media: media('frame') }
  const mine = { ...base, image: '/art/new.webp', tabletop: settings({ media: media('new') }) }
  const theirs = { ...base, tabletop: settings({ media: media('old'), fog, revision: 7, frames: [frame] }) }
  // Frames and revision are taken from `theirs` although `mine` has none of them. The media stays
  // that of `mine`, the only side that changed it.
  const { map, clashes } = mergedMap(base, mine, theirs)
  expect(clashes).toEqual([])
  expect(map).toEqual({ ...mine, tabletop: settings({ media: media('new'), fog, revision: 7, frames: [frame] }) })
})

test('who changed the same field is asked, and only about that', () => {
  const mine = { ...base, name: 'The Vale', visible: false }
  const theirs = { ...base, name: 'Lower Vale', locationId: 'vale' }
  expect(mergedMap(base, mine, theirs).clashes).toEqual(['name'])
  // The preference settles the name alone. `locationId` was set only in `theirs` and stays even
  // when `mine` is preferred.
  expect(mergedMap(base, mine, theirs, 'mine').map).toEqual({ ...mine, locationId: 'vale' })
  expect(mergedMap(base, mine, theirs, 'theirs').map).toEqual({ ...theirs, visible: false })
})

test('of a file that gives way to another one, only what was changed since stays', () => {
  const wall = { id: 'w', a: { x: 0, y: 0 }, b: { x: 1, y: 1 } }
  const blank = { ...base, name: '', visible: true }
  const scene = withOtherFile(blank, (map) => ({
    ...map,
    name: 'Crypt',
    visible: false,
    tabletop: settings({ media: media('scene'), walls: [wall], fog: { enabled: true } }),
  }))
  const take = (map: MapRecord) => ({
    ...map,
    name: map.name || 'Photo',
    tabletop: { ...settings(map.tabletop ?? {}), media: media('photo') },
  })
  const photo = { ...blank, locationId: 'vale', tabletop: settings({ media: media('photo') }) }
  // Only the location is edited after the scene came in. Name, walls and fog of the scene go
  // again, visibility returns to true, and the emptied name lets the photo supply its own.
  const edited = { ...scene.after, locationId: 'vale' }
  expect(withOtherFile(edited, take, scene).after).toEqual({ ...photo, name: 'Photo' })
  // A name typed since then is the DM's, so it outlasts the scene and `take` finds it filled.
  expect(withOtherFile({ ...edited, name: 'Our crypt' }, take, scene).after.name).toBe('Our crypt')
})
