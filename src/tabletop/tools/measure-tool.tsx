/*
 * Measures a way across the map as its corners are set. Taps, drags and Enter all end in
 * addCorner, which appends to the desk's draft. The overlay and the settings panel work from that
 * same draft, so the figure follows the pointer without a state of its own. The panel's buttons
 * shorten or empty the draft, which is never stored on the map here.
 */
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { pathFeet } from '#model/rules/maps/geometry.ts'
import { scaleDistance } from '#model/rules/maps/measure.ts'
import { useStored } from '#platform/store.ts'
import { Button } from '#ui/controls/button.tsx'
import { DrawnLine, wayOf } from './drawn-line.tsx'
import { addCorner, pointTool } from './pointed-tools.ts'
import type { SceneTool, ToolDesk, ToolDraft } from './scene-tool.ts'

/**
 * The press below has to come after the spread, as it replaces the one from pointTool; the key
 * handler of pointTool stays.
 */
export const measureTool: SceneTool = {
  label: 'Measure',
  hovers: true,
  ...pointTool(addCorner),
  /** Dragged over the map, it measures from where the press began. */
  press: (_, start) => ({
    // A first drag puts its start down as a corner, so that release leaves two. With corners
    // already set, the start is ignored and the way goes on from the last one.
    drag: (desk, point) => {
      const { points } = desk.draft.read()
      desk.draft.write({ points: points.length > 0 ? points : [start], hover: point })
    },
    release: addCorner,
  }),
  Settings: MeasureSettings,
  Overlay: DrawnLine,
}

/** The length of the way that is being measured, with its unit. */
export function measuredText(map: MapRecord, draft: ToolDraft): string {
  const way = wayOf(draft)
  const { grid, scale } = map
  const { unitsPerFoot, unitLabel } = mapTabletopSettings(map)
  // A grid takes precedence over a scale bar: 30 feet at 0.3 units per foot reads "9.0" and the
  // label.
  if (grid) return `${(pathFeet(grid, way) * unitsPerFoot).toFixed(1)} ${unitLabel}`
  if (!scale) return `0.0 ${unitLabel}`
  // The first corner has none before it and is measured against itself.
  const length = way.reduce((sum, to, index) => sum + scaleDistance(scale, way[index - 1] ?? to, to), 0)
  return `${length.toFixed(1)} ${scale.unit}`
}

function MeasureSettings({ desk: { map, draft } }: { desk: ToolDesk }) {
  const current = useStored(draft)
  const { points } = current
  return (
    <div className="map-measure">
      {/* The line of the tool in hand says it aloud. */}
      <output aria-label="Measured distance" aria-live="off" className="map-measured">
        {measuredText(map, current)}
      </output>
      <Button variant="secondary" onClick={() => draft.write({ points: [] })}>
        Clear measurement
      </Button>
      <Button
        variant="secondary"
        disabled={points.length === 0}
        onClick={() => draft.write({ points: points.slice(0, -1) })}
      >
        Undo waypoint
      </Button>
      {!map.grid && !map.scale && <p className="help">Configure a grid or set the map&rsquo;s scale bar to measure.</p>}
    </div>
  )
}
