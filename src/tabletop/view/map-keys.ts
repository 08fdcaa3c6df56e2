import { latinKey } from '#platform/latin-key.ts'
import type { SceneToolId } from '../tools/tool-table.ts'
import { revealTools, setupTools } from '../frame/setup-tools.ts'
import type { SetupTool } from './viewport-props.ts'

/** What keys can do on the maps. Each says whether it applied; a key that didn't stays with the browser. */
export interface MapKeyActions {
  selectTool: (tool: SceneToolId) => boolean
  stepFog: (action: 'undo' | 'redo') => boolean
  sketch: () => boolean
  toggleLayers: () => boolean
  toggleInitiative: () => boolean
  toggleQuests: () => boolean
  toggleHere: () => boolean
  togglePinging: () => boolean
  arm: (tool: SetupTool) => boolean
  /** Takes up one of the DM's tools for fog, walls and lights. */
  reveal: (tool: SceneToolId) => boolean
  /** Turns the group that is being set down. */
  rotate: () => boolean
  placeParty: () => boolean
  inspect: () => boolean
  /** Takes the selected tokens off the map, after a question. */
  removeTokens: () => boolean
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
  /** With Ctrl, or ⌘ on a Mac. */
  ctrl?: boolean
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
  { key: 't', run: ({ selectTool }) => selectTool('template') },
  { key: 'd', run: ({ sketch }) => sketch() },
  { key: 'j', run: ({ planRoute }) => planRoute() },
  { key: 'l', run: ({ toggleLayers }) => toggleLayers() },
  { key: 'i', run: ({ toggleInitiative }) => toggleInitiative() },
  { key: 'q', run: ({ toggleQuests }) => toggleQuests() },
  { key: 'e', run: ({ toggleHere }) => toggleHere() },
  { key: 'p', run: ({ togglePinging }) => togglePinging() },
  { key: 'z', ctrl: true, run: ({ stepFog }) => stepFog('undo') },
  { key: 'z', ctrl: true, shift: true, run: ({ stepFog }) => stepFog('redo') },
  ...revealTools.flatMap(({ letter, tool }) =>
    letter ? { key: letter.toLowerCase(), shift: true, run: ({ reveal }: MapKeyActions) => reveal(tool) } : [],
  ),
  ...setupTools.map(({ letter, tool }) => ({
    key: letter.toLowerCase(),
    shift: true,
    run: ({ arm }: MapKeyActions) => arm(tool),
  })),
  { key: 'a', shift: true, run: ({ placeParty }) => placeParty() },
  { key: 'o', shift: true, run: ({ inspect }) => inspect() },
  { key: 'r', run: ({ rotate }) => rotate() },
  { key: 'delete', run: ({ removeTokens }) => removeTokens() },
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

type KeyPress = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'> & { code?: string }

/** Does what a key stands for; says whether it stood for anything. */
export function pressMapKey(press: KeyPress, isOnMap: boolean, actions: MapKeyActions): boolean {
  const isCtrl = press.ctrlKey || press.metaKey
  const key = latinKey(press)
  const isLetter = /^[a-z]$/.test(key)
  const found = mapKeys.find(
    (entry) =>
      entry.key === key &&
      (entry.alt ?? false) === press.altKey &&
      (entry.ctrl ?? false) === isCtrl &&
      // Signs such as + and / need Shift on some keyboards. H works with it, too.
      (!isLetter || key === 'h' || (entry.shift ?? false) === press.shiftKey) &&
      (isOnMap || !entry.onMap),
  )
  return found?.run(actions) ?? false
}
