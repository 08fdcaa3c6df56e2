import { aimPlacement, placeGroup } from './placement.ts'
import type { SceneTool } from './scene-tool.ts'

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
  key(desk, { key }, centre) {
    if (key !== 'Enter' || !centre) return false
    aimPlacement(desk, centre)
    placeGroup(desk)
    return true
  },
}
