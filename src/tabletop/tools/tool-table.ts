import { measureTool } from './measure-tool.tsx'
import { placeTool } from './place-tool.ts'
import type { SceneTool } from './scene-tool.ts'
import type { SceneToolId } from './scene-tools.ts'
import { panTool, selectTool } from './select-tool.ts'

export const toolTable: Readonly<Record<SceneToolId, SceneTool>> = {
  select: selectTool,
  pan: panTool,
  measure: measureTool,
  place: placeTool,
}
