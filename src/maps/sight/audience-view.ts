import type { MapAssetBundle } from '#contract/maps/map-asset.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { visionSources } from '#model/rules/maps/sight.ts'
import { mapPicture, renderPlayerView } from './render-player-view.ts'

interface AudienceView {
  /** All that is in the picture: while it is the same, so is the picture. */
  inputs: readonly unknown[]
  draw: () => Promise<MapAssetBundle>
  /** Soon, and small. */
  drawHastily: () => Promise<MapAssetBundle>
}

/** What the party sees is drawn for the room and for the display at the table: whoever asks later gets the same. */
let shared: { mapId: string; inputs: readonly unknown[]; bundle: Promise<MapAssetBundle> } | undefined

/** What an audience sees of a map: `party`, or `purse:` and the id of a character. */
export function audienceView(table: CampaignTable, map: MapRecord, audience: string): AudienceView {
  const [, purseId] = audience.split(/^purse:/)
  const isParty = purseId === undefined
  const viewer = { role: 'player', purseIds: isParty ? [] : [purseId] } as const
  const sources = visionSources(table, map, viewer, isParty)
  const { fog, vision, ambientLight, walls, lights } = mapTabletopSettings(map)
  const picture = mapPicture(map)
  const eyes = vision === 'off' ? [] : [map.grid, ambientLight, walls, lights, sources]
  const inputs = [picture.name, fog, ...eyes]
  const draw = () => renderPlayerView(picture, map, sources)
  const drawOnce = () => {
    if (shared?.mapId === map.id && sameParts(shared.inputs, inputs)) return shared.bundle
    const drawing = { mapId: map.id, inputs, bundle: draw() }
    shared = drawing
    drawing.bundle.catch(() => {
      if (shared === drawing) shared = undefined
    })
    return drawing.bundle
  }
  const drawHastily = () => renderPlayerView(picture, map, sources, true)
  return { inputs, draw: isParty ? drawOnce : draw, drawHastily }
}
