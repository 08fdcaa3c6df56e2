import type { MapPoint } from '#model/records/world/map-point.ts'
import type { AreaTemplate } from '#model/records/world/tabletop-settings.ts'
import { randomId } from '#contract/cryptography.ts'
import { useStored } from '#platform/store.ts'
import { Button } from '#ui/controls/button.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { PictureDrawing } from '../camera/picture-drawing.tsx'
import { noDraft, pointTool } from './pointed-tools.ts'
import type { SceneChange } from './scene-changes.ts'
import { AreaShape } from './area-shape.tsx'
import { SceneList } from './scene-list.tsx'
import type { SceneTool, ToolDesk } from './scene-tool.ts'
import { type ToolChoices, useChoices } from './tool-choices.ts'

const shapes = [
  { value: 'circle', label: 'Circle' },
  { value: 'cone', label: 'Cone' },
  { value: 'ray', label: 'Line' },
  { value: 'rectangle', label: 'Rectangle' },
] as const

export const areaTool: SceneTool = {
  label: 'Area template',
  isFor: mayPlaceAreas,
  changesMap: true,
  hovers: true,
  ...pointTool((desk, point) => {
    desk.draft.write(noDraft)
    const area = areaAt(desk, point)
    desk.change(areaChange(area.id, null, area))
  }),
  Settings: AreaSettings,
  Overlay: AreaToCome,
}

export function mayPlaceAreas({ seat, scene }: Pick<ToolDesk, 'seat' | 'scene'>): boolean {
  return seat.role === 'dm' || scene.playerTemplates
}

function areaAt({ choices, scene, seat }: ToolDesk, origin: MapPoint): AreaTemplate {
  const { area: kind, distance, width, direction, angle } = choices.read()
  return {
    id: randomId(),
    label: '',
    kind,
    origin,
    distanceFeet: distance / scene.unitsPerFoot,
    widthFeet: width / scene.unitsPerFoot,
    direction,
    angle,
    visibility: 'party',
    ...(seat.role !== 'dm' && { controllerPurseId: seat.purseIds[0] }),
  }
}

/** Lays an area on the map, or takes it away. */
function areaChange(templateId: string, before: AreaTemplate | null, template: AreaTemplate | null): SceneChange {
  return {
    apply: (settings) => ({
      ...settings,
      templates: [...settings.templates.filter(({ id }) => id !== templateId), ...(template ? [template] : [])],
    }),
    command: ({ id: mapId }) => ({ kind: 'map-template', mapId, templateId, before, template }),
  }
}

function AreaToCome({ desk }: { desk: ToolDesk }) {
  const { hover } = useStored(desk.draft)
  const { grid } = desk.map
  if (!hover || !grid || desk.isLocked) return null
  return (
    <PictureDrawing camera={desk.camera}>
      {(picture) => <AreaShape area={areaAt(desk, hover)} grid={grid} picture={picture} />}
    </PictureDrawing>
  )
}

type Measure = 'distance' | 'width' | 'direction' | 'angle'

function AreaSettings({ desk }: { desk: ToolDesk }) {
  const [choices, choose] = useChoices(desk.choices)
  const { unitLabel } = desk.scene
  const field = (label: string, name: Measure, [min, max]: readonly [number, number], step: number | 'any') => (
    <FormField label={label}>
      <NumberInput
        min={min}
        max={max}
        step={step}
        value={choices[name]}
        onChange={(next) => choose({ [name]: next } satisfies Partial<ToolChoices>)}
      />
    </FormField>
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

export function AreaList({ desk, isOpen }: { desk: ToolDesk; isOpen?: boolean }) {
  const { scene, seat, change, isLocked, pointed } = desk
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
            <Button variant="remove" disabled={isLocked} onClick={() => change(areaChange(area.id, area, null))}>
              Remove area
            </Button>
          )}
        </>
      )}
    </SceneList>
  )
}
