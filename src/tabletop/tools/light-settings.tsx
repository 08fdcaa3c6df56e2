import type { MapLight } from '#model/records/world/tabletop-settings.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { settingsChange } from './scene-changes.ts'
import { SceneList } from './scene-list.tsx'
import type { ToolDesk } from './scene-tool.ts'
import { useChoices } from './tool-choices.ts'

export function LightSettings({ desk }: { desk: ToolDesk }) {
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
