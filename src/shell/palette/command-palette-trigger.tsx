/*
 * A header button that sets the shared palette state to 'search'; its spoken label names ⌘K or
 * Ctrl+K after what modifierKey returns, while aria-keyshortcuts lists both and the slash.
 */
import { Search } from 'lucide-react'
import { modifierKey } from '../shortcuts/modifier-key.ts'
import { openPalette } from './palette-state.ts'

/** Opens the palette from the header. */
export function CommandPaletteTrigger() {
  const modifier = modifierKey()
  return (
    <button
      type="button"
      className="btn btn--bare btn--square"
      aria-label={modifier === '⌘' ? 'Search (⌘K)' : 'Search (Ctrl+K)'}
      aria-haspopup="dialog"
      aria-keyshortcuts="Control+K Meta+K /"
      onClick={openPalette}
    >
      <Search className="ico" aria-hidden />
    </button>
  )
}
