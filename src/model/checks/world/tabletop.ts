/*
 * Checks the shared table view: the scene, camera and presentation must point at maps that may be
 * shown, and tokens may be controlled only by characters. Lists inside a map's settings are tested
 * for repeated ids on their own, without the campaign, while map and purse references go through
 * the index.
 */
import { must } from '../../base/refusal.ts'
import { remembered } from '../../base/remembered.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { TabletopSettings } from '../../records/world/tabletop-settings.ts'
import type { CampaignIndex } from './campaign-index.ts'
import { assertDistinct } from './distinct.ts'

type Identified = readonly { readonly id: string }[]

/**
 * Calling this inside `assertSettings` would make a new remembered function on each run, so the
 * four checks are built once, below, with a label for the error sentence.
 */
const idsOnce = (label: string) =>
  remembered((list: Identified) =>
    assertDistinct(
      list.map(({ id }) => id),
      label,
    ),
  )

const assertWalls = idsOnce('wall')
const assertLights = idsOnce('light')
const assertTemplates = idsOnce('template')
const assertFogShapes = idsOnce('fog shape')

const assertSettings = remembered(({ walls, lights, templates, fog }: TabletopSettings) => {
  assertWalls(walls)
  assertLights(lights)
  assertTemplates(templates)
  assertFogShapes(fog.shapes)
})

const controllersOf = remembered(({ tokens = [] }: MapRecord) => [
  ...new Set(tokens.flatMap(({ controllerPurseIds = [] }) => controllerPurseIds)),
])

/** What the table looks at can be seen, and whoever may move a token is there. */
export function validateTabletop({ world, maps, purses }: CampaignIndex, relaxed: boolean): void {
  const { activeMapId, camera, presentation } = world.tabletop ?? {}
  // No map at all is fine. An unknown id is refused even when `relaxed`; a map that is there but
  // hidden passes only then.
  const isShared = (mapId: string | null | undefined) => {
    const map = typeof mapId === 'string' ? maps.get(mapId) : undefined
    return mapId === null || mapId === undefined || (map !== undefined && (relaxed || map.visible))
  }
  must(isShared(activeMapId), 'The active player scene must be a shared map.')
  must(isShared(camera?.mapId), 'A synchronized camera must refer to a shared map.')
  must(isShared(presentation?.mapId), 'Combat presentation requires a shared map.')
  for (const map of world.maps) {
    if (map.tabletop) assertSettings(map.tabletop)
    must(
      relaxed || controllersOf(map).every((id) => purses.get(id)?.kind === 'character'),
      'Token control must refer to an existing character.',
    )
  }
}
