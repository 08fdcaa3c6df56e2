/*
 * Defines the three fog tools of the DM: brush, rectangle and polygon. The brush gathers points in
 * desk.stroke from press to release, the other two keep their corners in desk.draft, and all hand
 * the finished shape to the painting functions. Settings are loaded lazily, while the overlays
 * draw from the stores: a ring for the brush and an outline for the areas.
 */
import type { MapPoint } from '#model/records/world/map-point.ts'
import { randomId } from '#contract/cryptography.ts'
import { useLayoutEffect, useRef } from 'react'
import { useStored } from '#platform/store.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { PictureDrawing } from '../camera/picture-drawing.tsx'
import { appendPoint } from './brush-stroke.ts'
import { Drawn, wayOf } from './drawn-line.tsx'
import { paintPolygon, paintShapes, paintStroke, strokeAt } from './fog-changes.ts'
import { addCorner, noDraft, pointTool, spanTool } from './pointed-tools.ts'
import { isDmTool, type SceneTool, type ToolDesk, type ToolDraft } from './scene-tool.ts'
import { roundStrokePoint } from './thin-stroke.ts'

/**
 * The panels come from one module that is imported on demand, so the tools can be listed without
 * it.
 */
const BrushSettings = lazyPart(async () => (await import('./fog-settings.tsx')).BrushSettings)
const FogSettings = lazyPart(async () => (await import('./fog-settings.tsx')).FogSettings)
const PolygonSettings = lazyPart(async () => (await import('./fog-settings.tsx')).PolygonSettings)

export const fogBrush: SceneTool = {
  label: 'Fog brush',
  isFor: isDmTool,
  changesMap: true,
  hovers: true,
  press(desk, start) {
    // The stroke begins with the pressed point, so a press without a drag still paints one dab on
    // release.
    desk.stroke.write(strokeAt(desk, start))
    return {
      drag({ stroke, refuse }, point) {
        const painted = stroke.read()
        // A full stroke takes no more points, and leaving here also keeps the message below from
        // coming up again with each further move.
        if (!painted || painted.isFull) return
        const longer = appendPoint(painted, point)
        stroke.write(longer)
        if (longer.isFull) refuse('This brush stroke is at its maximum length. Release to save it, then keep painting.')
      },
      release(now) {
        // Read from the store, as each drag has replaced the stroke. It is cleared afterwards even
        // if the map had no room for it.
        const painted = now.stroke.read()
        if (painted) paintStroke(now, painted)
        now.stroke.write(undefined)
        now.draft.write(noDraft)
      },
    }
  },
  key(desk, { key }, centre) {
    // The brush needs no pointer: Enter paints a dab at the given centre. Any other key, or no
    // centre, is left to others.
    if (key !== 'Enter' || !centre) return false
    paintStroke(desk, strokeAt(desk, centre))
    return true
  },
  Settings: BrushSettings,
  Overlay: BrushRing,
}

export const fogRectangle: SceneTool = {
  label: 'Fog rectangle',
  isFor: isDmTool,
  changesMap: true,
  ...spanTool((desk, a, b) => {
    const { reveal } = desk.choices.read()
    // Rounded before they are compared, so corners that differ by less than the rounding keeps
    // count as one and are refused.
    const corners = { a: roundStrokePoint(a), b: roundStrokePoint(b) }
    // It would cover nothing, and all the rest of an open map with it.
    if (corners.a.x === corners.b.x || corners.a.y === corners.b.y)
      return desk.refuse('Drag from one corner of the area to the other.')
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
    // Ctrl+Enter closes the polygon from three corners on. With fewer, the key goes to the corner
    // tool like any other.
    const isWhole = event.key === 'Enter' && event.ctrlKey && desk.draft.read().points.length > 2
    if (!isWhole) return corners.key(desk, event, centre)
    paintPolygon(desk)
    return true
  },
  Settings: PolygonSettings,
  Overlay: outlined((draft) => (draft.points.length > 0 ? wayOf(draft) : [])),
}

/** As large as the brush; it goes with the pointer by itself. */
function BrushRing({ desk: { camera, draft, choices } }: { desk: ToolDesk }) {
  const ring = useRef<SVGGElement>(null)
  const { radius } = useStored(choices)
  // Moves the ring by writing its attributes, so a moving pointer causes no render. The first call
  // places it before the browser paints, and the returned unsubscribe ends the following.
  useLayoutEffect(() => {
    const follow = () => {
      const { hover } = draft.read()
      const { fitted } = camera.read()
      ring.current?.setAttribute('visibility', hover ? 'visible' : 'hidden')
      // The hover is a fraction of the picture: 0.5 of a fitted width of 800 moves the ring 400
      // across. Both radii scale with their own side too, so on a picture that isn't square the
      // ring is an ellipse.
      if (hover)
        ring.current?.setAttribute('transform', `translate(${hover.x * fitted.width} ${hover.y * fitted.height})`)
    }
    follow()
    return draft.subscribe(follow)
  }, [camera, draft])
  return (
    <PictureDrawing camera={camera}>
      {({ width, height }) => (
        <g ref={ring}>
          <ellipse className="map-line map-line--under" rx={radius * width} ry={radius * height} />
          <ellipse className="map-line" rx={radius * width} ry={radius * height} />
        </g>
      )}
    </PictureDrawing>
  )
}

/** The outline of the area that is being drawn. */
function outlined(outline: (draft: ToolDraft) => readonly MapPoint[]) {
  // Made once per tool while the module loads, so the component keeps its identity and isn't
  // mounted anew on each render.
  return function DrawnArea({ desk: { camera, draft } }: { desk: ToolDesk }) {
    return <Drawn camera={camera} points={outline(useStored(draft))} isArea />
  }
}
