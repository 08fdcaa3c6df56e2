/*
 * Checks maps in two layers: what a map's own anchors, markers, tokens and grid must satisfy among
 * themselves, and what they refer to in the rest of the campaign. Places are looked up in either
 * mode, whereas the linked property and the entities behind tokens are looked up only when the
 * table isn't `relaxed`.
 */
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import { tokenInsideGrid } from '../../records/world/token-inside-grid.ts'
import type { CampaignIndex } from './campaign-index.ts'
import { assertDistinct } from './distinct.ts'

// What a map says about itself holds as long as the map does; only what it says about others is looked at every time.

const assertSoundMarks = remembered(({ anchors, markers }: MapRecord) => {
  assertDistinct(
    anchors.map((anchor) => anchor.locationId),
    'map anchor',
  )
  assertDistinct(
    markers.map((marker) => marker.id),
    'map marker',
  )
})

const assertSoundTokens = remembered(({ tokens = [], grid }: MapRecord) => {
  assertDistinct(
    tokens.map((token) => token.id),
    'combat token',
  )
  // Kind and id form the key together, so `character:ana` may stand once on a map, and a ship with
  // the same id wouldn't clash with it. Tokens without an entity are left out and may be many.
  assertDistinct(
    tokens.filter((token) => token.entityId !== undefined).map((token) => `${token.kind}:${token.entityId}`),
    'combat entity',
  )
  // Without a grid the first token fails, but a map with no tokens passes with or without one.
  must(
    tokens.every((token) => grid && tokenInsideGrid(grid, token)),
    'Combat tokens must fit inside the configured grid.',
  )
})

const entitiesOnMap = remembered(({ tokens = [] }: MapRecord) => {
  const ids = (kind: 'character' | 'ship') =>
    tokens.filter((token) => token.kind === kind).flatMap((token) => token.entityId ?? [])
  return { characters: ids('character'), ships: ids('ship') }
})

export function assertMaps(campaign: CampaignIndex, relaxed: boolean): void {
  const { world, locations, purses, vessels, table } = campaign
  for (const map of world.maps) {
    must(map.locationId === null || locations.has(map.locationId), 'Map location is missing.')
    assertSoundMarks(map)
    must(
      map.anchors.every((anchor) => locations.has(anchor.locationId)),
      'A map anchor has a missing location.',
    )
    must(
      relaxed || map.propertyId === undefined || findById(table.holdings, map.propertyId)?.kind === 'property',
      "The map's linked property is missing.",
    )
    assertSoundTokens(map)
    if (relaxed) continue
    const { characters, ships } = entitiesOnMap(map)
    must(
      characters.every((id) => purses.get(id)?.kind === 'character'),
      "A combat token's character is missing.",
    )
    // A ship token carries the vessel's `propertyId`, so that is the field to compare.
    must(
      ships.every((id) => vessels.some((vessel) => vessel.propertyId === id)),
      "A combat token's ship is missing.",
    )
  }
}
