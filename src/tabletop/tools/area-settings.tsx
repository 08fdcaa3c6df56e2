/*
 * Shows the settings of the area tool and the list of areas that lie on the map. The fields write
 * to the desk's choices, from which the next area is built; areas already laid keep their
 * measures. The list reads the scene and offers removal through the same change that lays an area.
 */
import type { AreaTemplate } from '#model/records/world/tabletop-settings.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { areaChange } from './area-tool.tsx'
import { RemoveButton, SceneList } from './scene-list.tsx'
import type { ToolDesk } from './scene-tool.ts'
import { type ToolChoices, useChoices } from './tool-choices.ts'

const shapes = { circle: 'Circle', cone: 'Cone', ray: 'Line', rectangle: 'Rectangle' }

/**
 * The choices that are plain numbers, so that one field function can serve them all.
 */
type Measure = 'distance' | 'width' | 'direction' | 'angle'

export function AreaSettings({ desk }: { desk: ToolDesk }) {
  const [choices, choose] = useChoices(desk.choices)
  const { unitLabel } = desk.scene
  // The name is both the choice that is read and the key that is written, so a change touches no
  // other choice.
  const field = (label: string, name: Measure, [min, max]: readonly [number, number], step: number | 'any') => (
    <NumberField
      label={label}
      min={min}
      max={max}
      step={step}
      value={choices[name]}
      onChange={(next) => choose({ [name]: next } satisfies Partial<ToolChoices>)}
    />
  )
  return (
    <div className="map-tool-settings">
      {desk.isLocked && <p role="status">No area can be laid just now.</p>}
      <SegmentedControl label="Shape" options={shapes} value={choices.area} onChange={(area) => choose({ area })} />
      <div className="map-tool-pair">
        {field(`Distance (${unitLabel})`, 'distance', [0.1, 1_000_000], 'any')}
        {field(`Width (${unitLabel})`, 'width', [0.1, 1_000_000], 'any')}
        {field('Direction °', 'direction', [0, 360], 1)}
        {choices.area === 'cone' && field('Cone angle °', 'angle', [1, 360], 1)}
      </div>
      <p className="small hint">Tap an origin to save a visible area. No damage or rules are applied.</p>
      <AreaList desk={desk} isOpen />
    </div>
  )
}

/**
 * Lists all areas of the scene, also those that this seat may not remove.
 */
export function AreaList({ desk, isOpen }: { desk: ToolDesk; isOpen?: boolean }) {
  const { scene, seat, pointed } = desk
  // The DM may remove any area, a player those whose controller is one of their purses. Both
  // lengths and owner come from the stored area; the stored feet are turned into the scene's unit
  // for display, so 30 feet at 0.3 units per foot read 9.0.
  const isOwn = ({ controllerPurseId = '' }: AreaTemplate) =>
    seat.role === 'dm' || seat.purseIds.includes(controllerPurseId)
  return (
    <SceneList title="Persistent areas" items={scene.templates} pointed={pointed} isOpen={isOpen}>
      {(area) => (
        <>
          <span>
            {area.label || area.kind} · {(area.distanceFeet * scene.unitsPerFoot).toFixed(1)} {scene.unitLabel}
          </span>
          {isOwn(area) && (
            <RemoveButton
              desk={desk}
              what="Area"
              away={areaChange(area.id, area, null)}
              back={areaChange(area.id, null, area)}
            />
          )}
        </>
      )}
    </SceneList>
  )
}
