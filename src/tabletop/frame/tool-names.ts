import { useSyncExternalStore } from 'react'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { createStore, useStored } from '#platform/store.ts'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { followRoom, useMapToolLayout } from './tool-layout.ts'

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

const followWindow = (listener: () => void) => followRoom(null, listener)

/** Only a window of its own, of some width and height, has room for names: in half a screen, they took half of the map. */
export function useNamesShown(): boolean {
  const layout = useMapToolLayout()
  const isWide = useSyncExternalStore(followWindow, () => window.innerWidth >= 1000)
  const hasRoom = usePaneSide() === undefined && isWide && (layout === 'desktop' || layout === 'short')
  return useToolNames() !== 'hidden' && hasRoom
}
