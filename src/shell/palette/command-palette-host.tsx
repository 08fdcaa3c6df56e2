import { lazy, Suspense, useMemo, useSyncExternalStore } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { useShellSlots } from '../frame/shell-slots.ts'
import { shortcuts } from '../shortcuts/shortcuts.ts'
import { useShortcutKeys } from '../shortcuts/use-shortcut-keys.ts'
import { getPaletteState, subscribePalette } from './palette-state.ts'
import { useGoTo } from './use-go-to.ts'

const CommandPalette = lazy(async () => ({ default: (await import('./command-palette.tsx')).CommandPalette }))
const ShortcutsSheet = lazy(async () => ({
  default: (await import('../shortcuts/shortcuts-sheet.tsx')).ShortcutsSheet,
}))

/** Answers the keyboard on every screen, and shows the palette or the list of shortcuts. */
export function CommandPaletteHost() {
  const dm = useSeat().role === 'dm'
  const { hasScreen } = useShellSlots()
  const state = useSyncExternalStore(subscribePalette, getPaletteState)
  const goTo = useGoTo()
  const offered = useMemo(
    () => shortcuts(dm).filter(({ href }) => href === undefined || hasScreen(href)),
    [dm, hasScreen],
  )
  useShortcutKeys(offered, goTo)
  return (
    <Suspense>
      {state === 'search' && <CommandPalette goTo={goTo} />}
      {state === 'shortcuts' && <ShortcutsSheet offered={offered} />}
    </Suspense>
  )
}
