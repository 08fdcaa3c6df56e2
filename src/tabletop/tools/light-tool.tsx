/*
 * Places lights on the map, with the tool or from elsewhere through addLightAt. Both ways meet in
 * addLight, which builds the light from the present choices and sends it as a change of the
 * settings. The preview under the pointer uses the same lightAt, so it shows the radius and color
 * that a press would place.
 */
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapLight } from '#model/records/world/tabletop-settings.ts'
import { randomId } from '#contract/cryptography.ts'
import { useStored } from '#platform/store.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { PictureDrawing } from '../camera/picture-drawing.tsx'
import { noDraft, onceInHaste, pointTool } from './pointed-tools.ts'
import { settingsChange, withItem } from './scene-changes.ts'
import { LightShape } from './scene-drawing.tsx'
import { isDmTool, type SceneTool, type ToolDesk } from './scene-tool.ts'
import { roundStrokePoint } from './thin-stroke.ts'

const LightSettings = lazyPart(async () => (await import('./light-settings.tsx')).LightSettings)

export const lightTool: SceneTool = {
  label: 'Light',
  isFor: isDmTool,
  changesMap: true,
  hovers: true,
  ...pointTool(
    onceInHaste((desk, point) => {
      // A light needs a single point, so the draft is emptied at once and none is left over for
      // the next press.
      desk.draft.write(noDraft)
      addLight(desk, point)
    }),
  ),
  Settings: LightSettings,
  Overlay: LightToCome,
}

const lightAt = ({ choices, scene }: ToolDesk, at: MapPoint): Omit<MapLight, 'id'> => {
  const { lightRadius, lightColor } = choices.read()
  // Chosen in the scene's unit, stored in feet: 6 at 0.3 units per foot become 20.
  return { at, radiusFeet: lightRadius / scene.unitsPerFoot, color: lightColor, visible: true }
}

function addLight(desk: ToolDesk, at: MapPoint): void {
  // The id is made outside the change, so applying it again concerns the same light and not a
  // second one.
  const light = { id: randomId(), ...lightAt(desk, at) }
  desk.change(settingsChange((settings) => ({ ...settings, lights: withItem(settings.lights, light) })))
}

/** Puts a light where somebody pointed, whatever tool is in hand. */
export function addLightAt(desk: ToolDesk, point: MapPoint): void {
  // The tool's own isFor isn't asked on this way, so the check is made here; for anyone else
  // nothing happens.
  if (isDmTool(desk)) addLight(desk, roundStrokePoint(point))
}

function LightToCome({ desk }: { desk: ToolDesk }) {
  const { hover } = useStored(desk.draft)
  if (!hover) return null
  return (
    <PictureDrawing camera={desk.camera}>
      {(picture) => <LightShape light={lightAt(desk, hover)} grid={desk.map.grid} picture={picture} />}
    </PictureDrawing>
  )
}
