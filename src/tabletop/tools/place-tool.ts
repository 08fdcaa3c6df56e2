import { clamp } from '#model/base/clamp.ts'
import type { MapPoint } from '#model/records/world/map-point.ts'
import { tokenImagePoint } from '#model/rules/maps/tokens.ts'
import { aimPlacement, placeGroup, squareAt } from './placement.ts'
import type { SceneTool, ToolDesk } from './scene-tool.ts'
import { arrowSteps } from './select-tool.ts'

/** Sets a group of tokens down together. Whoever begins that takes the tool up. */
export const placeTool: SceneTool = {
  label: 'Place tokens',
  isFor: ({ seat }) => seat.role === 'dm',
  hover: aimPlacement,
  press(desk, start) {
    aimPlacement(desk, start)
    return {
      drag: aimPlacement,
      release(now, point) {
        aimPlacement(now, point)
        placeGroup(now)
      },
    }
  },
  key(desk, { key, altKey }, centre) {
    const step = altKey ? undefined : arrowSteps[key]
    if (step && centre) return aimBeside(desk, centre, step)
    if (key !== 'Enter' || !centre) return false
    aimPlacement(desk, centre)
    placeGroup(desk)
    return true
  },
}

/** Goes on by a square, which comes into the middle: there, Enter sets the group down. */
function aimBeside(desk: ToolDesk, centre: MapPoint, [dx, dy]: readonly [number, number]): boolean {
  const { grid } = desk.map
  const from = squareAt(desk.map, centre)
  if (!grid || !from) return false
  const next = tokenImagePoint(grid, {
    column: clamp(from.column + dx, 0, grid.columns - 1),
    row: clamp(from.row + dy, 0, grid.rows - 1),
  })
  desk.camera.centreOn(next)
  aimPlacement(desk, next)
  return true
}
