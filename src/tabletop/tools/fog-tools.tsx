import type { MapPoint } from '#model/records/world/map-point.ts'
import { roundStrokePoint } from '#model/rules/maps/thin-stroke.ts'
import { randomId } from '#contract/cryptography.ts'
import { useStored } from '#platform/store.ts'
import { appendPoint } from './brush-stroke.ts'
import { Drawn, wayOf } from './drawn-line.tsx'
import { paintPolygon, paintShapes, paintStroke, strokeAt } from './fog-changes.ts'
import { BrushSettings, FogSettings, PolygonSettings } from './fog-settings.tsx'
import { addCorner, pointTool, spanTool } from './pointed-tools.ts'
import { isDmTool, type SceneTool, type ToolDesk, type ToolDraft } from './scene-tool.ts'

export const fogBrush: SceneTool = {
  label: 'Fog brush',
  isFor: isDmTool,
  changesMap: true,
  press(desk, start) {
    desk.stroke.write(strokeAt(desk, start))
    return {
      drag({ stroke, refuse }, point) {
        const painted = stroke.read()
        if (!painted || painted.isFull) return
        const longer = appendPoint(painted, point)
        stroke.write(longer)
        if (longer.isFull) refuse('This brush stroke is at its maximum length. Release to save it, then keep painting.')
      },
      release(now) {
        const painted = now.stroke.read()
        if (painted) paintStroke(now, painted)
        now.stroke.write(undefined)
      },
    }
  },
  key(desk, { key }, centre) {
    if (key !== 'Enter' || !centre) return false
    paintStroke(desk, strokeAt(desk, centre))
    return true
  },
  Settings: BrushSettings,
}

export const fogRectangle: SceneTool = {
  label: 'Fog rectangle',
  isFor: isDmTool,
  changesMap: true,
  ...spanTool((desk, a, b) => {
    const { reveal } = desk.choices.read()
    const corners = { a: roundStrokePoint(a), b: roundStrokePoint(b) }
    paintShapes(desk, [{ id: randomId(), kind: 'rectangle', reveal, ...corners }])
  }),
  Settings: FogSettings,
  Overlay: outlined(({ points: [a, b] }) => (a && b ? [a, { x: b.x, y: a.y }, b, { x: a.x, y: b.y }] : [])),
}

const corners = pointTool(addCorner)

export const fogPolygon: SceneTool = {
  label: 'Fog polygon',
  isFor: isDmTool,
  changesMap: true,
  hovers: true,
  press: corners.press,
  key(desk, event, centre) {
    const isWhole = event.key === 'Enter' && event.ctrlKey && desk.draft.read().points.length > 2
    if (!isWhole) return corners.key(desk, event, centre)
    paintPolygon(desk)
    return true
  },
  Settings: PolygonSettings,
  Overlay: outlined((draft) => (draft.points.length > 0 ? wayOf(draft) : [])),
}

/** The outline of the area that is being drawn. */
function outlined(outline: (draft: ToolDraft) => readonly MapPoint[]) {
  return function DrawnArea({ desk: { camera, draft } }: { desk: ToolDesk }) {
    return <Drawn camera={camera} points={outline(useStored(draft))} isArea />
  }
}
