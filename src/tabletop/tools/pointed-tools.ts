import type { MapPoint } from '#model/records/world/map-point.ts'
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
