/*
 * Shows the settings of the light tool and the list of a map's lights. Radius and color are
 * choices for lights yet to be placed and don't touch those on the map; the list changes the
 * placed ones through desk.change. LightList also stands alone in the exploration panel, where
 * isOpen isn't given.
 */
import type { MapLight } from '#model/records/world/tabletop-settings.ts'
import { Button } from '#ui/controls/button.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { settingsChange, withItem } from './scene-changes.ts'
import { RemoveButton, SceneList } from './scene-list.tsx'
import type { ToolDesk } from './scene-tool.ts'
import { SightOffer } from './sight-offer.tsx'
import { useChoices } from './tool-choices.ts'

export function LightSettings({ desk }: { desk: ToolDesk }) {
  const [{ lightRadius, lightColor }, choose] = useChoices(desk.choices)
  // Lights make no difference to players while vision is off or ambient light is on, and then the
  // offer below appears. If both hold, the reason names the ambient light.
  const { vision, ambientLight } = desk.scene
  return (
    <div className="map-tool-settings">
      <div className="map-tool-pair">
        <NumberField
          label={`Light radius (${desk.scene.unitLabel})`}
          min={0.1}
          max={1_000_000}
          step="any"
          value={lightRadius}
          onChange={(next) => choose({ lightRadius: next })}
        />
        <label className="map-ink">
          Light color
          <input
            type="color"
            value={lightColor}
            onChange={({ currentTarget }) => choose({ lightColor: currentTarget.value })}
          />
        </label>
      </div>
      <p className="small hint">
        A light stays where you put it. For a torch that somebody carries, give their token a darkvision range.
      </p>
      {(vision === 'off' || ambientLight) && (
        <SightOffer
          desk={desk}
          reason={`Players see the same without lights while ${ambientLight ? 'ambient light is on' : 'automatic vision is off'}.`}
          label="Show players only what is lit"
          isDark
        />
      )}
      <LightList desk={desk} isOpen />
    </div>
  )
}

export function LightList({ desk, isOpen }: { desk: ToolDesk; isOpen?: boolean }) {
  const { scene, isLocked, pointed } = desk
  // Wraps a function on the lights as a change of the settings. It works on the lights of the
  // settings it is given, not on those rendered here, so other lights changed meanwhile are kept.
  const change = (next: (lights: readonly MapLight[]) => MapLight[]) =>
    settingsChange((settings) => ({ ...settings, lights: next(settings.lights) }))
  // Radii are stored in feet and shown in the scene's unit: 20 feet at 0.3 units per foot read
  // 6.0. Switching a light sets the opposite of what was rendered, so applying that change twice
  // doesn't flip it back. Removing one passes along the change that puts the same light back.
  return (
    <SceneList title="Lights" items={scene.lights} pointed={pointed} isOpen={isOpen}>
      {(light) => (
        <>
          <span>
            {(light.radiusFeet * scene.unitsPerFoot).toFixed(1)} {scene.unitLabel}
          </span>
          <Button
            variant="secondary"
            disabled={isLocked}
            onClick={() =>
              desk.change(
                change((all) =>
                  all.map((each) => (each.id === light.id ? { ...each, visible: !light.visible } : each)),
                ),
              )
            }
          >
            {light.visible ? 'Extinguish' : 'Light'}
          </Button>
          <RemoveButton
            desk={desk}
            what="Light"
            away={change((all) => all.filter(({ id }) => id !== light.id))}
            back={change((all) => withItem(all, light))}
          />
        </>
      )}
    </SceneList>
  )
}
