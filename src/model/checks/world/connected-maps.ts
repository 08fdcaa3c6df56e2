/*
 * Checks the maps that carry connections: their chain of parents, their claim to be a place's
 * default, their links and their pinned records. What concerns one map alone is tested apart from
 * what needs the other maps or the whole table. Parents and links are followed even when
 * `relaxed`, so a partial table must still hold the maps they name; just the search for lost
 * records is skipped.
 */
import { must, refuse } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import { allDistinct } from '../../records/fields.ts'
import type { ConnectedMap } from '../../records/world/connected-map.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { recordReferenceKey } from '../../records/world/record-reference.ts'
import { lostRecordKeys } from '../../rules/maps/placed-records.ts'
import type { CampaignIndex } from './campaign-index.ts'

const assertOnce = remembered(({ links, placements }: ConnectedMap) =>
  must(
    [
      links.map(({ id }) => id),
      placements.map(({ id }) => id),
      placements.map(({ record }) => recordReferenceKey(record)),
    ].every(allDistinct),
    'Map links and record placements must have unique identities.',
  ),
)

/** Maps lie in each other without a circle, lead to maps that are there, and pin what the campaign has. */
export function validateConnectedMaps({ table, world, maps }: CampaignIndex, relaxed: boolean): void {
  const connected = world.maps.filter((map) => map.connected !== undefined)
  if (connected.length === 0) return
  const defaults = connected.map(defaultKey)
  // Left undefined when `relaxed`, which makes the test of placed records below pass.
  const lost = relaxed ? undefined : lostRecordKeys(table)

  for (const map of connected) {
    if (!map.connected) continue
    const { links, placements, defaultForLocation } = map.connected
    assertContained(map, maps)
    if (defaultForLocation) {
      must(map.locationId !== null, 'Choose a location before assigning its default map.')
      must(
        defaults.filter((key) => key === defaultKey(map)).length === 1,
        'This place already has a default map for that purpose. Clear it before assigning another.',
      )
    }
    assertOnce(map.connected)
    // The first bad link is kept, not just a yes or no, because the sentence below names its
    // label.
    const astray = links.find(({ targetMapId }) => targetMapId === map.id || !maps.has(targetMapId))
    must(
      !astray,
      `A linked destination is missing or refers to this map. Update its connected maps first. Look at “${astray?.label}” on ${map.name}.`,
    )
    must(
      !lost?.size || !placements.some(({ record }) => lost.has(recordReferenceKey(record))),
      'A placed record is missing. Remove its map placement before deleting the record.',
    )
  }
}

/**
 * Two `local` defaults at `coast` both give `local:coast` and clash, while a `battle` default
 * there gives `battle:coast` and doesn't. A map that is no default yields undefined.
 */
const defaultKey = ({ connected, locationId }: MapRecord) =>
  connected?.defaultForLocation && `${connected.defaultForLocation}:${locationId}`

function assertContained(map: MapRecord, maps: ReadonlyMap<string, MapRecord>): void {
  // Starting with the map's own id catches a map that is its own parent. Since a repeated id is
  // refused, the walk up the parents ends even when they form a ring.
  const inside = new Set([map.id])
  let parentId = map.connected?.parentMapId
  while (parentId !== undefined) {
    must(!inside.has(parentId), 'Map containment cannot contain a cycle.')
    inside.add(parentId)
    const parent =
      maps.get(parentId) ?? refuse(`A parent map is missing. Update its connected maps first. Look at ${map.name}.`)
    parentId = parent.connected?.parentMapId
  }
}
