import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapLight } from '#model/records/world/tabletop-settings.ts'
import { randomId } from '#contract/cryptography.ts'
import { useStored } from '#platform/store.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { PictureDrawing } from '../camera/picture-drawing.tsx'
import { noDraft, pointTool } from './pointed-tools.ts'
import { settingsChange, withItem } from './scene-changes.ts'
import { LightShape } from './scene-drawing.tsx'
import { SceneList } from './scene-list.tsx'
import { isDmTool, type SceneTool, type ToolDesk } from './scene-tool.ts'
import { roundStrokePoint } from './thin-stroke.ts'
import { useChoices } from './tool-choices.ts'

export const lightTool: SceneTool = {
  label: 'Light',
  isFor: isDmTool,
  changesMap: true,
  hovers: true,
  ...pointTool((desk, point) => {
    desk.draft.write(noDraft)
    addLight(desk, point)
  }),
  Settings: LightSettings,
  Overlay: LightToCome,
}

const lightAt = ({ choices, scene }: ToolDesk, at: MapPoint): Omit<MapLight, 'id'> => {
  const { lightRadius, lightColor } = choices.read()
  return { at, radiusFeet: lightRadius / scene.unitsPerFoot, color: lightColor, visible: true }
}

function addLight(desk: ToolDesk, at: MapPoint): void {
  const light = { id: randomId(), ...lightAt(desk, at) }
  desk.change(settingsChange((settings) => ({ ...settings, lights: withItem(settings.lights, light) })))
}

/** Puts a light where somebody pointed, whatever tool is in hand. */
export function addLightAt(desk: ToolDesk, point: MapPoint): void {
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

function LightSettings({ desk }: { desk: ToolDesk }) {
  const [{ lightRadius, lightColor }, choose] = useChoices(desk.choices)
  return (
    <div className="map-tool-settings">
      <div className="map-tool-pair">
        <FormField label={`Light radius (${desk.scene.unitLabel})`}>
          <NumberInput
            min={0.1}
            max={1_000_000}
            step="any"
            value={lightRadius}
            onChange={(next) => choose({ lightRadius: next })}
          />
        </FormField>
        <label className="map-ink">
          Light color
          <input
            type="color"
            value={lightColor}
            onChange={({ currentTarget }) => choose({ lightColor: currentTarget.value })}
          />
        </label>
      </div>
      <LightList desk={desk} isOpen />
    </div>
  )
}

export function LightList({ desk, isOpen }: { desk: ToolDesk; isOpen?: boolean }) {
  const { scene, change, isLocked, pointed } = desk
  const set = (lights: (lights: readonly MapLight[]) => MapLight[]) =>
    change(settingsChange((settings) => ({ ...settings, lights: lights(settings.lights) })))
  return (
    <SceneList title="Lights" items={scene.lights} pointed={pointed} isOpen={isOpen}>
      {({ id, radiusFeet, visible }) => (
        <>
          <span>
            {(radiusFeet * scene.unitsPerFoot).toFixed(1)} {scene.unitLabel}
          </span>
          <Button
            variant="secondary"
            disabled={isLocked}
            onClick={() => set((all) => all.map((each) => (each.id === id ? { ...each, visible: !visible } : each)))}
          >
            {visible ? 'Extinguish' : 'Light'}
          </Button>
          <Button
            variant="remove"
            disabled={isLocked}
            onClick={() => set((all) => all.filter((each) => each.id !== id))}
          >
            Remove light
          </Button>
        </>
      )}
    </SceneList>
  )
}
