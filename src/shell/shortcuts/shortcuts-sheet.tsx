/*
 * Lists the offered shortcuts in a dialog, with their keys drawn as caps. It is open as soon as it
 * is rendered and closes through the palette state.
 */
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { closePalette } from '../palette/palette-state.ts'
import { modifierKey } from './modifier-key.ts'
import { KeyCaps } from './key-caps.tsx'
import type { Shortcut } from './shortcuts.ts'

/**
 * The keys text also identifies each row for React, so it has to be unique among those offered.
 */
export function ShortcutsSheet({ offered }: { offered: readonly Shortcut[] }) {
  return (
    <ThemedDialog open onOpenChange={closePalette} title="Keyboard shortcuts">
      <ul className="shortcuts">
        {offered.map(({ keys, text }) => (
          <li key={keys}>
            {text} <KeyCaps keys={keys} />
          </li>
        ))}
      </ul>
      <p className="small hint mt-4">
        Letter shortcuts never fire while you type in a field. Maps has keys of its own: see “Map settings”, under
        “Shortcuts &amp; help”. To search there, use {modifierKey()}+K.
      </p>
    </ThemedDialog>
  )
}
