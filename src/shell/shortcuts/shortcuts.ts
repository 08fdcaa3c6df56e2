import { homePath } from '../links/app-paths.ts'
import { pageTitle } from '../links/page-title.ts'
import type { PaletteState } from '../palette/palette-state.ts'

/** One declaration for whoever listens to the keys, lists them, or shows them beside what they do. */
export interface Shortcut {
  /** The keys of a chord joined by "+", the steps of a sequence by a space; "Mod" is ⌘ on Apple devices, else Ctrl. */
  keys: string
  text: string
  opens?: PaletteState
  /** Leads to a screen. */
  href?: string
}

const goTo = { D: homePath, P: '/party', M: '/maps', K: '/market', L: '/library' }

export function shortcuts(dm: boolean): Shortcut[] {
  return [
    { keys: 'Mod+K', text: 'Search screens, records and actions', opens: 'search' },
    { keys: '/', text: 'Search (outside text fields)', opens: 'search' },
    { keys: '?', text: 'This list', opens: 'shortcuts' },
    ...Object.entries(goTo).map(([key, href]) => ({ keys: `G ${key}`, text: `Go to ${pageTitle(href, dm)}`, href })),
    { keys: 'Esc', text: 'Close a sheet, dialog or menu; in a fight, go from a card back to its row' },
    { keys: 'Alt+T', text: 'Go to the last message, with its Undo or View' },
    ...(dm ? [{ keys: 'Mod+S', text: 'Save the encounter that you change' }] : []),
    { keys: 'Mod+Enter', text: 'Send the chat message that you write' },
    { keys: 'F6', text: 'Switch panes in split view' },
  ]
}

/** The keys that lead to a screen, for showing them beside its name. */
export function keysTo(href: string): string | undefined {
  return shortcuts(true).find((shortcut) => shortcut.href === href)?.keys
}
