/*
 * Checks the pin command through the placements it returns, and once through the refusals it
 * throws. The maps go through the real schema first, so the starting placements are ones that a
 * map may store.
 */
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import type { RecordReference } from '#model/records/world/record-reference.ts'
import { pinSaveCommand } from './record-pin.ts'

const plain = { id: 'cellar', name: 'Cellar', image: '/art/map.webp', locationId: null, visible: true }
const mapWith = (...placements: object[]) =>
  mapRecordSchema.parse({ ...plain, anchors: [], markers: [], connected: { links: [], placements } })

test('a moved pin stays the same, and only people have a portrait', () => {
  const sack: RecordReference = { kind: 'shop', id: 'shop' }
  const mira: RecordReference = { kind: 'npc', id: 'mira' }
  const old = { id: 'old', record: mira, x: 0.1, y: 0.2, label: 'Mira', style: 'portrait', visibility: 'dm' }
  const cellar = mapWith(old, { id: 'other', record: sack, x: 0, y: 0, visibility: 'party' })
  const newId = () => 'new'
  const pins = (...parameters: Parameters<typeof pinSaveCommand>) =>
    pinSaveCommand(...parameters).map.connected?.placements
  // The changed pin is at index 1 because it is appended after the pins that were left alone. Its
  // id, label, style and visibility survive a change that names only x and y.
  expect(pins(cellar, mira, { x: 0.7, y: 0.8 }, newId)?.[1]).toEqual({ ...old, x: 0.7, y: 0.8 })
  expect(pins(cellar, mira, { style: 'icon' }, newId)?.[1]).not.toHaveProperty('style')
  // A shop asks for a portrait here and gets a pin without a style; visibility falls back to
  // party.
  expect(pins(mapWith(), sack, { x: 0, y: 1, style: 'portrait' }, newId)).toEqual([
    { id: 'new', record: sack, x: 0, y: 1, visibility: 'party' },
  ])
  expect(pins(cellar, mira, null, newId)).toHaveLength(1)
  expect(() => pins(mapWith(), mira, null, newId)).toThrow('This record has no exact pin on this map.')
  expect(() => pins(mapWith(), mira, { visibility: 'dm' }, newId)).toThrow('Choose where the pin goes on the map.')
})
