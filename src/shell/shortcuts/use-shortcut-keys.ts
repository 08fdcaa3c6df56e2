import { useEffect, useEffectEvent, useState } from 'react'
import { getPaletteState, setPaletteState } from '../palette/palette-state.ts'
import { createKeyReader, isSearchChord } from './key-reader.ts'
import type { Shortcut } from './shortcuts.ts'

/** Where letters are typed, or have a meaning of their own. */
const takesLetters = [
  'input, textarea, select, dialog',
  ...['dialog', 'alertdialog', 'textbox', 'combobox', 'menu'].map((role) => `[role="${role}"]`),
].join()

function isTyping({ target }: KeyboardEvent): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.closest(takesLetters) !== null)
}

/** Listens to the shortcuts for as long as the frame is there. */
export function useShortcutKeys(offered: readonly Shortcut[], goTo: (href: string) => void): void {
  const [read] = useState(createKeyReader)
  const press = useEffectEvent((event: KeyboardEvent) => {
    // A question of the application lies over everything and is answered first.
    if (event.defaultPrevented || document.querySelector('[data-themed-dialog]')) return
    if (isSearchChord(event)) {
      event.preventDefault()
      if (!event.repeat) setPaletteState(getPaletteState() === 'search' ? 'closed' : 'search')
      return
    }
    if (getPaletteState() !== 'closed' || event.repeat || event.ctrlKey || event.metaKey || event.altKey) return
    // The map has tools on the same keys.
    if (window.location.pathname === '/maps' || isTyping(event)) return
    const shortcut = read(event, offered)
    if (!shortcut?.opens && !shortcut?.href) return
    event.preventDefault()
    if (shortcut.opens) setPaletteState(shortcut.opens)
    if (shortcut.href) goTo(shortcut.href)
  })
  useEffect(() => {
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])
}
