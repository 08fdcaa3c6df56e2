import type { MapPoint } from '#model/records/world/map-point.ts'
import { distance } from '#model/rules/maps/distance.ts'
import { hastyPause, strayReach } from '#platform/one-press.ts'
import { toScreen } from '../camera/camera.ts'
import type { SceneTool, ToolDesk, ToolDraft } from './scene-tool.ts'

export const noDraft: ToolDraft = { points: [] }

type Pointed = Required<Pick<SceneTool, 'press' | 'key'>>

/** A tool that sets one point after the other: with each press, or with Enter in the middle of what is seen. */
export function pointTool(set: (desk: ToolDesk, point: MapPoint) => void): Pointed {
  return {
    press: () => ({ release: set }),
    key(desk, { key }, centre) {
      if (key !== 'Enter' || !centre) return false
      set(desk, centre)
      return true
    },
  }
}

/**
 * Leaves out the second half of a hasty double press. It would lay another light over the first, which nobody sees: whoever
 * puts out the torch would leave the room lit.
 */
export function onceInHaste(act: (desk: ToolDesk, point: MapPoint) => void): typeof act {
  let last = { at: -Infinity, point: { x: 0, y: 0 } }
  return (desk, point) => {
    const [view, before, at] = [desk.camera.read(), last, performance.now()]
    last = { at, point }
    const [from, to] = [toScreen(view, before.point), toScreen(view, point)]
    const isSecond = at < before.at + hastyPause && distance(to.x - from.x, to.y - from.y) < strayReach
    if (!isSecond) act(desk, point)
  }
}

/** A tool that goes from one point to another: by dragging, or with Enter for each of them. */
export function spanTool(set: (desk: ToolDesk, from: MapPoint, to: MapPoint) => void): Pointed {
  const finish = (desk: ToolDesk, from: MapPoint, to: MapPoint) => {
    desk.draft.write(noDraft)
    set(desk, from, to)
  }
  return {
    press({ draft }, start) {
      draft.write({ points: [start] })
      return {
        drag: (desk, point) => desk.draft.write({ points: [start, point] }),
        release: (desk, point) => finish(desk, start, point),
      }
    },
    key(desk, { key }, centre) {
      if (key !== 'Enter' || !centre) return false
      const [from] = desk.draft.read().points
      if (from) finish(desk, from, centre)
      else desk.draft.write({ points: [centre] })
      return true
    },
  }
}

const mostPoints = 200

/** One more corner of what is being drawn. */
export function addCorner({ draft }: ToolDesk, point: MapPoint): void {
  const { points } = draft.read()
  if (points.length < mostPoints) draft.write({ points: [...points, point], hover: point })
}
