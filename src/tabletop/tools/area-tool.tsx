/*
 * Lets a seat lay spell or trap areas on the map by tapping a point. The same function builds the
 * area for the preview under the pointer and for the tap, so both have the shape that the choices
 * give. Laying and removing go through one kind of change, which holds the local result and the
 * command.
 */
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { AreaTemplate } from '#model/records/world/tabletop-settings.ts'
import { randomId } from '#contract/cryptography.ts'
import { useStored } from '#platform/store.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { PictureDrawing } from '../camera/picture-drawing.tsx'
import { noDraft, onceInHaste, pointTool } from './pointed-tools.ts'
import type { SceneChange } from './scene-changes.ts'
import { AreaShape } from './area-shape.tsx'
import type { SceneTool, ToolDesk } from './scene-tool.ts'

/**
 * The settings import areaChange from here, so a static import would close a circle between the
 * two modules.
 */
const AreaSettings = lazyPart(async () => (await import('./area-settings.tsx')).AreaSettings)

export const areaTool: SceneTool = {
  label: 'Area template',
  isFor: mayPlaceAreas,
  changesMap: true,
  hovers: true,
  ...pointTool(
    onceInHaste((desk, point) => {
      // Clears the draft first, so that the preview does not stay on top of the area just laid.
      desk.draft.write(noDraft)
      const area = areaAt(desk, point)
      desk.change(areaChange(area.id, null, area))
    }),
  ),
  Settings: AreaSettings,
  Overlay: AreaToCome,
}

export function mayPlaceAreas({ seat, scene }: Pick<ToolDesk, 'seat' | 'scene'>): boolean {
  return seat.role === 'dm' || scene.playerTemplates
}

/**
 * Choices are in the scene's unit, areas in feet: 9 units at 0.3 per foot become 30 feet. A
 * player's area carries their first purse, by which the list later knows the owner.
 */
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
export function areaChange(
  templateId: string,
  before: AreaTemplate | null,
  template: AreaTemplate | null,
): SceneChange {
  return {
    // Filters by id before adding, so the same id never stands twice; with null the area is just
    // taken out.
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
