/*
 * Draws the bar above one pane: a menu that names and changes its screen, and buttons for both
 * panes' layout. It holds no state: what it shows follows from its side, its address and the split
 * view, and each action goes back to the split view. The same component serves left and right, so
 * side decides the wording and which pane is navigated, widened or closed.
 */
import { ArrowLeftRight, ChevronDown, Maximize2, Minimize2, X } from 'lucide-react'
import { ActionMenu } from '#ui/menus/action-menu.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { paneKey } from './pane-paths.ts'
import type { PaneSide } from './pane-side.ts'
import { OpenInWindowItem, ScreenMenu } from './screen-menu.tsx'
import { useSplitView } from './split-view.ts'
import { paneIcons, paneScreenTitle, workspaceScreens } from './workspace-screens.ts'

/** Names the screen of a pane, and changes, exchanges, widens or closes it. */
export function PaneHead({ side, href }: { side: PaneSide; href: string }) {
  const { dm, layout, fullWidth, canSwap, swap, closePane, setFullWidth, navigatePane } = useSplitView()
  // The key leaves out query and hash: '/encounters?encounter=7' gives '/encounters', so the menu
  // marks the screen whatever is chosen on it.
  const key = paneKey(href)
  const title = paneScreenTitle(href, dm)
  // Not every key needs an icon; without one, the button shows the title alone.
  const icon = paneIcons[key]
  const [sideName, ownName] = side === 'primary' ? ['Left', 'left'] : ['Right', 'right']
  // True only for the pane that is widened itself. Pressing the button then passes null, which
  // brings both panes back.
  const isFull = fullWidth === side
  const widenLabel = isFull ? 'Show both panes' : 'Show this pane full width'
  // Undefined while the list is empty, and then no screen is given to the menu as last used.
  const [last] = layout.recent
  return (
    <div className="pane-head">
      <ActionMenu
        label={`Choose the ${ownName} pane screen`}
        align="start"
        trigger={
          <button
            type="button"
            className="btn btn--bare pane-picker"
            aria-label={`${sideName} pane screen: ${title}. Choose another screen`}
          >
            {icon && <NavigationEmblem icon={icon} size={18} />}
            <span>{title}</span>
            <ChevronDown className="ico" aria-hidden />
          </button>
        }
      >
        <ScreenMenu
          screens={workspaceScreens(dm)}
          current={key}
          lastUsed={last && paneKey(last)}
          dm={dm}
          onPick={(picked) => {
            // Keys are compared, not addresses: picking the screen that is already open would
            // otherwise replace its address and lose what is chosen on it.
            if (paneKey(picked) !== key) navigatePane(side, picked)
          }}
        />
        <OpenInWindowItem />
      </ActionMenu>
      <span className="flex-1" />
      <IconButton label="Swap panes" title="Swap panes" disabled={!canSwap} onClick={() => void swap()}>
        <ArrowLeftRight className="ico" aria-hidden />
      </IconButton>
      <IconButton
        label={widenLabel}
        title={widenLabel}
        aria-pressed={isFull}
        onClick={() => setFullWidth(isFull ? null : side)}
      >
        {isFull ? <Minimize2 className="ico" aria-hidden /> : <Maximize2 className="ico" aria-hidden />}
      </IconButton>
      <IconButton label="Close this pane" title="Close this pane" onClick={() => void closePane(side)}>
        <X className="ico" aria-hidden />
      </IconButton>
    </div>
  )
}
