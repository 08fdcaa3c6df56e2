/*
 * Runs the draft functions over one small campaign and checks which places, neighbours and names
 * come out. The tests start from `places`, the campaign's own zones put through `withDraftZones`,
 * and `drawn` hands the draft and the key from one change to the next. One test also sends the
 * result through `applyCommand`, to see that a drawn zone holds once it is saved.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '#model/engine/apply-command.ts'
import type { Zone } from '#model/records/party/zone.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { mapPlaceKey, mapsAtPlace, placeOfKey } from '#model/rules/world/place-keys.ts'
import { placesAdjacent, zonesFingerprint } from '#model/rules/world/place-travel.ts'
import { campaign, dm, mapRecord } from '#model/testing/campaign.ts'
import { changeZone, joinToZone, placesOfMapsAndZones, setAdjacent, withDraftZones } from './zone-draft.ts'

const map = (id: string, locationId: string | null) => mapRecord(id, { locationId })

const zone = (id: string, fields: Partial<Zone>): Zone => ({
  id,
  name: id,
  kind: 'custom',
  mapIds: [],
  locationIds: [],
  settings: { travel: 'free' },
  ...fields,
})

const place = { description: '', parentId: 'coast' } as const
/**
 * The town has the map `square`, `well` lies at no location, and `cave` belongs to `deep`. `deep`
 * denies the way to the town while `wood` grants it, so both hold the key `loc:town`, which has to
 * be rewritten once the town is a zone.
 */
const table = campaign({
  journal: {
    market: {
      locations: [
        { ...place, id: 'coast', kind: 'region', parentId: null, name: 'Coast' },
        { ...place, id: 'town', kind: 'town', name: 'Town' },
      ],
      currentLocationId: 'town',
    },
    world: {
      ...emptyWorld(),
      maps: [map('square', 'town'), map('well', null), map('cave', null)],
      zones: [
        zone('deep', { mapIds: ['cave'], settings: { travel: 'free', notAdjacent: ['loc:town'] } }),
        zone('wood', { settings: { travel: 'free', adjacent: ['loc:town', 'map:well'] } }),
      ],
    },
  },
})

/** The zones after a few changes in a row, each of the place as it is called by then. */
function drawn(key: string, ...changes: ((draft: typeof places, key: string) => ReturnType<typeof joinToZone>)[]) {
  // The key travels along with the draft: after its first change `loc:town` goes by `zone:new`,
  // and the next change has to meet that zone.
  let [draft, current] = [places, key]
  for (const change of changes) {
    const next = change(draft, current)
    ;[draft, current] = [withDraftZones(table, next.zones), next.key]
  }
  return { draft, key: current }
}
const places = withDraftZones(table, readWorld(table.journal.world).zones ?? [])
/**
 * A fixed id makes the new key predictable; it is enough because no test makes two zones in one
 * draft.
 */
const newId = () => 'new'

test('a place becomes a zone with its first change, and stays where others have it', () => {
  const { draft, key } = drawn('loc:town', (now, town) =>
    changeZone(now, town, newId, (made) => ({ ...made, settings: { ...made.settings, splitRule: 'allow' } })),
  )
  expect([key, mapPlaceKey(draft, 'square'), placesAdjacent(draft, key, 'zone:wood')]).toEqual(['zone:new', key, true])
  // Maps come first and repeats drop out: square, well and cave give `zone:new`, `map:well` and
  // `zone:deep`, and of the zones themselves only `wood` adds a key.
  expect(placesOfMapsAndZones(draft)).toEqual(['zone:new', 'map:well', 'zone:deep', 'zone:wood'])
  const lone = drawn('map:well', (now, well) => changeZone(now, well, newId, (made) => ({ ...made, kind: 'dungeon' })))
  expect(mapPlaceKey(lone.draft, 'well')).toBe('zone:new')
})

test('a map belongs to the zone that it was added to last, and the room takes what was drawn', () => {
  // The same map is added twice, which must leave it in the list once.
  const { draft, key } = drawn(
    'loc:town',
    (now, town) => joinToZone(now, town, newId, 'mapIds', 'cave'),
    (now, town) => joinToZone(now, town, newId, 'mapIds', 'cave'),
  )
  expect(mapsAtPlace(draft, key).map(({ id }) => id)).toEqual(['square', 'cave'])
  const zones = readWorld(draft.journal.world).zones ?? []
  const before = zonesFingerprint(table)
  const saved = applyCommand(table, dm, { id: 's', kind: 'zone-save', before, zones, splitRule: null })
  expect(mapPlaceKey(saved, 'cave')).toBe(key)
})

test('whatever the other place said, the switch between two places does what it shows', () => {
  const turn = (isNear: boolean) => (now: typeof places, key: string) =>
    setAdjacent(now, key, newId, { to: 'zone:deep', isNear })
  const near = drawn('loc:town', turn(true))
  // `deep` lists the town as not adjacent, so nearness has to be settled on both sides to hold.
  expect(placesAdjacent(places, 'loc:town', 'zone:deep')).toBe(false)
  expect(placesAdjacent(near.draft, near.key, 'zone:deep')).toBe(true)
  const far = drawn('loc:town', turn(true), turn(false))
  expect(placesAdjacent(far.draft, far.key, 'zone:deep')).toBe(false)
})

// Trailing blanks and an empty name have to survive the draft, or a space typed between two words
// would vanish at once.
test.each(['Old ', ' ', ''])('a zone is called “%s” while its name is typed', (name) => {
  const { draft } = drawn('zone:deep', (now, key) => changeZone(now, key, newId, (deep) => ({ ...deep, name })))
  expect(placeOfKey(draft, 'zone:deep').zone?.name).toBe(name)
})
