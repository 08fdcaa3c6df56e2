/*
 * Turns what the DM paints or presses into changes of the map's fog. Strokes and polygons become
 * shapes with fresh ids and pass through paintShapes, which checks the room left on the map;
 * changes of the whole fog pass through changeWholeFog, which may ask first. Both ways end in
 * sendFog, which hands desk.change a local update together with the matching command.
 */
import { sameParts } from '#model/base/same-parts.ts'
import { type FogShape, maxFogShapes } from '#model/records/world/fog.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings, type TabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { changeFog, type FogChange } from '#model/rules/maps/change-fog.ts'
import { needsProtectedPlayerView } from '#model/view/world/player-map-view.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { randomId } from '#contract/cryptography.ts'
import { type BrushStroke, strokeRuns } from './brush-stroke.ts'
import { noDraft } from './pointed-tools.ts'
import type { ToolDesk } from './scene-tool.ts'
import { roundStrokePoint } from './thin-stroke.ts'

/** Whether players suddenly see all of a map that hid something from them. */
function opensMap({ visible, tabletop }: MapRecord, next: TabletopSettings): boolean {
  // A map that players can't see, or that was open to them before, needs no question.
  return visible && needsProtectedPlayerView(mapTabletopSettings({ tabletop })) && !needsProtectedPlayerView(next)
}

/** Asks the DM before players see everything. */
export async function mayShowPlayers(map: MapRecord, next: TabletopSettings): Promise<boolean> {
  if (!opensMap(map, next)) return true
  return askConfirm({
    title: 'Show players the whole map?',
    body: `With neither fog nor automatic vision, players see all of ${map.name} at once.`,
    confirmLabel: 'Show the whole map',
  })
}

export function sendFog({ change }: Pick<ToolDesk, 'change'>, wanted: FogChange, onRefused?: () => void): boolean {
  const { shape } = wanted
  const steps = ({ fogUndo, fogRedo }: TabletopSettings) => [fogUndo, fogRedo]
  // A shape counts as stored once its id is in the fog. Other changes have no id, so there the
  // undo and redo lists are compared with those of the settings it was sent for; without sentFor
  // they are compared with themselves, and the change is applied.
  const isStored = (settings: TabletopSettings, sentFor = settings) =>
    shape ? settings.fog.shapes.some(({ id }) => id === shape.id) : !sameParts(steps(settings), steps(sentFor))
  return change({
    // Applying a stored change again would add a shape twice or go two steps back, so the settings
    // then stay as they are.
    apply: (settings, sentFor) => (isStored(settings, sentFor) ? settings : changeFog(settings, wanted)),
    // A change without a shape also names the fog it started from; a shape is added to whatever is
    // there.
    command: (map) => ({
      kind: 'map-fog',
      mapId: map.id,
      ...(!shape && { before: mapTabletopSettings(map).fog }),
      ...wanted,
    }),
    onRefused,
  })
}

/** Changes the whole fog, or goes a step back or forth: one step too many may show players everything. */
export function changeWholeFog(desk: ToolDesk, wanted: FogChange): void {
  // Worked out here just to see what it would open; sendFog computes the change again from the
  // settings it is applied to.
  const next = changeFog(desk.scene, wanted)
  // Steps that follow each other fast wait for nothing.
  if (!opensMap(desk.map, next)) sendFog(desk, wanted)
  else void mayShowPlayers(desk.map, next).then((may) => may && sendFog(desk, wanted))
}

/** Paints one area; a long stroke has several shapes. False when the map has no room for it. */
export function paintShapes(
  desk: ToolDesk,
  [shape, ...continued]: readonly FogShape[],
  onRefused?: () => void,
): boolean {
  const { length } = desk.scene.fog.shapes
  // A stroke is saved whole or not at all: one of three shapes needs 3, so it is refused when just
  // 2 are free.
  const needed = continued.length + 1
  if (length + needed > maxFogShapes) {
    const own = continued.length > 0 ? ` and this stroke needs ${needed}` : ''
    desk.refuse(
      `This map already has ${length} of ${maxFogShapes} fog shapes${own}. This stroke was not saved and your fog is unchanged. Consolidate fog in Exploration & lighting may free shapes; Reveal all or Conceal all starts a fresh fog layer.`,
    )
    return false
  }
  return sendFog(desk, { action: 'shape', shape, ...(continued.length > 0 && { continued }) }, onRefused)
}

export function strokeAt({ choices }: ToolDesk, point: MapPoint): BrushStroke {
  const { reveal, radius } = choices.read()
  return { reveal, radius, points: [point], thinned: 0 }
}

/**
 * Neighbouring runs share an end point, so the separate shapes join without a gap. A stroke of a
 * single point still gives one run and thus one shape.
 */
export function paintStroke(desk: ToolDesk, stroke: BrushStroke): void {
  const { reveal, radius } = stroke
  const shapes = strokeRuns(stroke).map((points) => ({
    id: randomId(),
    kind: 'brush' as const,
    reveal,
    radius,
    points,
  }))
  paintShapes(desk, shapes)
}

export function paintPolygon(desk: ToolDesk): void {
  const { points } = desk.draft.read()
  const { reveal } = desk.choices.read()
  const shape: FogShape = { id: randomId(), kind: 'polygon', reveal, points: points.map(roundStrokePoint) }
  // The corners are cleared once the change is taken on, and come back from the points read above
  // if it is refused later. When the map has no room, the draft stays untouched.
  if (paintShapes(desk, [shape], () => desk.draft.write({ points }))) desk.draft.write(noDraft)
}

/** Lets players see what lies around a point. */
export function revealAround(desk: ToolDesk, point: MapPoint): void {
  if (desk.seat.role !== 'dm') return
  const { length } = desk.scene.fog.shapes
  // One point makes one shape, so a single free place is enough. The radius is that of the brush,
  // but reveal is set whatever the brush is set to.
  if (length < maxFogShapes) paintStroke(desk, { ...strokeAt(desk, point), reveal: true })
  else
    desk.refuse(
      `This map already has ${length} of ${maxFogShapes} fog shapes. Consolidate fog in Exploration & lighting first.`,
    )
}
