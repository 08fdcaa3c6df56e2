import { useRouter } from '@tanstack/react-router'
import { useMemo, useSyncExternalStore } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'
import { useEndOfScreen } from '../back/use-end-of-screen.ts'
import { openDrafts } from '../drafts/open-drafts.ts'
import { withReturnParam } from '../links/app-paths.ts'
import type { PaneSide } from '../panes/pane-side.ts'
import { useSplitView } from '../panes/split-view.ts'
import { shortcuts } from '../shortcuts/shortcuts.ts'
import { useShortcutKeys } from '../shortcuts/use-shortcut-keys.ts'
import { EarlySearch } from './early-search.tsx'
import { closePalette, getPaletteState, subscribePalette } from './palette-state.ts'

const CommandPalette = dialogOnPress(async () => (await import('./command-palette.tsx')).CommandPalette, EarlySearch)
const ShortcutsSheet = dialogOnPress(async () => (await import('../shortcuts/shortcuts-sheet.tsx')).ShortcutsSheet)

/** Answers the keyboard on every screen, and shows the palette or the list of shortcuts. */
export function CommandPaletteHost() {
  const dm = useSeat().role === 'dm'
  const state = useSyncExternalStore(subscribePalette, getPaletteState)
  useEndOfScreen(closePalette)
  const goTo = useGoTo()
  const offered = useMemo(() => shortcuts(dm), [dm])
  useShortcutKeys(offered, goTo)
  return (
    <>
      {state === 'search' && <CommandPalette goTo={goTo} onClose={closePalette} />}
      {state === 'shortcuts' && <ShortcutsSheet offered={offered} onClose={closePalette} />}
    </>
  )
}

/** Leads to a screen, in the pane where the user is; in the other one, where only this one has something unsaved. */
function useGoTo(): (href: string) => void {
  const router = useRouter()
  const { open, fullWidth, primaryHref, secondaryHref, focused, navigatePane } = useSplitView()
  return (href) => {
    const other = focused === 'primary' ? 'secondary' : 'primary'
    const hrefOf = (side: PaneSide) => (side === 'secondary' && secondaryHref) || primaryHref
    // Another part of the same screen takes nothing away.
    const leaves = hrefOf(focused).split('#')[0] !== href.split('#')[0]
    const keeps = leaves && open && !fullWidth && openDrafts(focused).length > 0 && openDrafts(other).length === 0
    const side = keeps ? other : focused
    const current = hrefOf(side)
    const { pathname, search, hash } = withReturnParam(href, current)
    const target = pathname + search + hash
    const go = () => navigatePane(side, target)
    // A screen starts what its address asks for when that changes: the same once more needs one between, in the page’s own.
    if (target === current && search && side === 'primary')
      void router.navigate({ href: pathname, replace: true }).then(go)
    else go()
  }
}
