import { createListeners } from '#platform/listeners.ts'

/** What is open in this window: the palette, the list of shortcuts, or neither. */
export type PaletteState = 'closed' | 'search' | 'shortcuts'

const { subscribe, notify } = createListeners()
let state: PaletteState = 'closed'

export const subscribePalette = subscribe

export function getPaletteState(): PaletteState {
  return state
}

export function setPaletteState(next: PaletteState): void {
  state = next
  notify()
}

export const openPalette = () => setPaletteState('search')
export const openShortcutsSheet = () => setPaletteState('shortcuts')
export const closePalette = () => setPaletteState('closed')
