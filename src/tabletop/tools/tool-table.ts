import { areaTool } from './area-tool.tsx'
import { fogBrush, fogPolygon, fogRectangle } from './fog-tools.tsx'
import { lightTool } from './light-tool.tsx'
import { measureTool } from './measure-tool.tsx'
import { placeTool } from './place-tool.ts'
import type { SceneTool } from './scene-tool.ts'
import { panTool, selectTool } from './select-tool.ts'
import { wallTool } from './wall-tool.tsx'

/** What a press on the map does. */
export const toolTable = {
  select: selectTool,
  pan: panTool,
  measure: measureTool,
  'fog-brush': fogBrush,
  'fog-rectangle': fogRectangle,
  'fog-polygon': fogPolygon,
  wall: wallTool,
  light: lightTool,
  template: areaTool,
  place: placeTool,
  // A press moves the map; a tap is the view's to send.
  ping: { label: 'Ping' },
} satisfies Record<string, SceneTool>

export type SceneToolId = keyof typeof toolTable
