import type { Shortcut } from './shortcuts.ts'

/** How long the first key of a sequence waits for the second one. */
const patience = 1500

/** Whether it is ⌘K or Ctrl+K, whatever the device: it works everywhere, in text fields too. */
export function isSearchChord({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && !altKey && !shiftKey && key.toLowerCase() === 'k'
}

/** Gives the shortcut that each pressed key completes, if it does; it remembers the beginning of a sequence. */
export function createKeyReader(): (press: KeyboardEvent, offered: readonly Shortcut[]) => Shortcut | undefined {
  let begun: { key: string; at: number } | undefined
  return ({ key, shiftKey, timeStamp }, offered) => {
    const before = begun && timeStamp - begun.at < patience ? `${begun.key} ` : ''
    begun = undefined
    // On most keyboards the question mark needs Shift.
    if (shiftKey && key !== '?') return undefined
    const typed = before + key.toUpperCase()
    if (!before && offered.some(({ keys }) => keys.startsWith(`${typed} `)))
      begun = { key: key.toUpperCase(), at: timeStamp }
    return offered.find(({ keys }) => keys === typed)
  }
}
