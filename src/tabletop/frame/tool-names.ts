import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { createStore, useStored } from '#platform/store.ts'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { useMapToolLayout } from './tool-layout.ts'

/** Whether the tools show their names; at first they do, with a word about it. */
type ToolNamesState = 'first-use' | 'shown' | 'hidden'

const key = anybodysKey('coinreckon.map.toolNames.v1')

const kept = readValue(key)
const toolNames = createStore<ToolNamesState>(kept === 'shown' || kept === 'hidden' ? kept : 'first-use')

export function setToolNames(next: 'shown' | 'hidden'): void {
  toolNames.write(next)
  keepValue(key, next)
}

export function useToolNames(): ToolNamesState {
  return useStored(toolNames)
}

/** Only a window of its own, of some width and height, has room for names. */
export function useNamesShown(): boolean {
  const layout = useMapToolLayout()
  const hasRoom = usePaneSide() === undefined && (layout === 'desktop' || layout === 'short')
  return useToolNames() !== 'hidden' && hasRoom
}
