import type { SceneToolId } from '../tools/scene-tools.ts'
import { setupTools } from '../frame/setup-tools.ts'
import type { SetupTool } from './viewport-props.ts'

/** What keys can do on the maps. Each says whether it applied; a key that didn't stays with the browser. */
export interface MapKeyActions {
  selectTool: (tool: SceneToolId) => boolean
  sketch: () => boolean
  toggleLayers: () => boolean
  arm: (tool: SetupTool) => boolean
  planRoute: () => boolean
  goParent: () => boolean
  /** Takes the last waypoint away, or leads to the map around this one. */
  stepBack: () => boolean
  search: () => boolean
  toggleInterface: () => boolean
  zoom: (factor: number) => boolean
  pan: (dx: number, dy: number) => boolean
  fit: () => boolean
  /** Places what waits for a point in the middle of what is seen. */
  placeAtCentre: () => boolean
  /** Closes a panel, or else drops what the tools are doing. */
  escape: () => boolean
}

interface MapKey {
  /** `KeyboardEvent.key`; letters in lower case. */
  key: string
  shift?: boolean
  alt?: boolean
  /** Only with the map itself in focus: elsewhere, the page or a control uses it. */
  onMap?: boolean
  run: (actions: MapKeyActions) => boolean
}

const step = 40

/** Every key of the maps but those of the tools themselves. One table, so that none is taken twice. */
const mapKeys: readonly MapKey[] = [
  { key: 'v', run: ({ selectTool }) => selectTool('pan') },
  { key: 's', run: ({ selectTool }) => selectTool('select') },
  { key: 'm', run: ({ selectTool }) => selectTool('measure') },
  { key: 'd', run: ({ sketch }) => sketch() },
  { key: 'j', run: ({ planRoute }) => planRoute() },
  { key: 'l', run: ({ toggleLayers }) => toggleLayers() },
  ...setupTools.map(({ letter, tool }) => ({
    key: letter.toLowerCase(),
    shift: true,
    run: ({ arm }: MapKeyActions) => arm(tool),
  })),
  { key: 'backspace', run: ({ stepBack }) => stepBack() },
  { key: 'arrowup', alt: true, run: ({ goParent }) => goParent() },
  { key: '/', run: ({ search }) => search() },
  { key: 'h', run: ({ toggleInterface }) => toggleInterface() },
  { key: 'escape', run: ({ escape }) => escape() },
  { key: '+', onMap: true, run: ({ zoom }) => zoom(1.2) },
  { key: '=', onMap: true, run: ({ zoom }) => zoom(1.2) },
  { key: '-', onMap: true, run: ({ zoom }) => zoom(1 / 1.2) },
  { key: 'home', onMap: true, run: ({ fit }) => fit() },
  { key: 'arrowleft', onMap: true, run: ({ pan }) => pan(step, 0) },
  { key: 'arrowright', onMap: true, run: ({ pan }) => pan(-step, 0) },
  { key: 'arrowup', onMap: true, run: ({ pan }) => pan(0, step) },
  { key: 'arrowdown', onMap: true, run: ({ pan }) => pan(0, -step) },
  { key: 'enter', onMap: true, run: ({ placeAtCentre }) => placeAtCentre() },
  { key: ' ', onMap: true, run: ({ placeAtCentre }) => placeAtCentre() },
]

type KeyPress = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

/** Does what a key stands for; says whether it stood for anything. */
export function pressMapKey(press: KeyPress, isOnMap: boolean, actions: MapKeyActions): boolean {
  if (press.ctrlKey || press.metaKey) return false
  const key = press.key.toLowerCase()
  const isLetter = /^[a-z]$/.test(key)
  const found = mapKeys.find(
    (entry) =>
      entry.key === key &&
      (entry.alt ?? false) === press.altKey &&
      // Signs such as + and / need Shift on some keyboards. H works with it, too.
      (!isLetter || key === 'h' || (entry.shift ?? false) === press.shiftKey) &&
      (isOnMap || !entry.onMap),
  )
  return found?.run(actions) ?? false
}
