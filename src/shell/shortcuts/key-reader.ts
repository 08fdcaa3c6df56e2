import { latinKey } from '#platform/latin-key.ts'
import type { Shortcut } from './shortcuts.ts'

/** How long the first key of a sequence waits for the second one. */
const patience = 1500

/** Whether it is ⌘K or Ctrl+K, whatever the device: it works everywhere, in text fields too. */
export const isSearchChord = (press: KeyboardEvent) => isChord(press, 'k')
export const isSaveChord = (press: KeyboardEvent) => isChord(press, 's')

function isChord(press: KeyboardEvent, letter: string): boolean {
  return (press.ctrlKey || press.metaKey) && !press.altKey && !press.shiftKey && latinKey(press) === letter
}

/** Gives the shortcut that each pressed key completes, if it does; it remembers the beginning of a sequence. */
export function createKeyReader(): (press: KeyboardEvent, offered: readonly Shortcut[]) => Shortcut | undefined {
  let begun: { key: string; at: number } | undefined
  return (press, offered) => {
    const { shiftKey, timeStamp } = press
    const key = latinKey(press).toUpperCase()
    const before = begun && timeStamp - begun.at < patience ? `${begun.key} ` : ''
    begun = undefined
    // Signs need Shift on most keyboards: the question mark, and / on German and French ones.
    if (shiftKey && /^[A-Z]$/.test(key)) return undefined
    const typed = before + key
    if (!before && offered.some(({ keys }) => keys.startsWith(`${typed} `))) begun = { key, at: timeStamp }
    return offered.find(({ keys }) => keys === typed)
  }
}
