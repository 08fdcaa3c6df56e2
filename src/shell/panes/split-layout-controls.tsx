/*
 * Draws the header's choice between one screen and two, from the state of the split view. While
 * there is one screen, a menu offers others to open beside it; the two buttons stay in both cases
 * and show which layout is on. Each action goes to the split view, which may first ask the user
 * before a second pane is lost.
 */
import { ChevronDown, Columns2, Square } from 'lucide-react'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { ActionMenu } from '#ui/menus/action-menu.tsx'
import { paneKey } from './pane-paths.ts'
import { OpenInWindowItem, ScreenMenu } from './screen-menu.tsx'
import { useSplitView } from './split-view.ts'
import { workspaceScreens } from './workspace-screens.ts'

/** Chooses between one screen and two. */
export function SplitLayoutControls() {
  const { available, open, dm, primaryHref, layout, openBeside, setSplit } = useSplitView()
  // Compared by key, not by address: with '/party?section=funds' on the left, '/party' isn't
  // offered either.
  const screens = workspaceScreens(dm).filter(({ key }) => key !== paneKey(primaryHref))
  if (!available) return null
  // Undefined as long as nothing is remembered; no entry is marked as last used then.
  const [last] = layout.recent
  return (
    <>
      {!open && (
        <ActionMenu
          label="Open beside"
          trigger={
            <button type="button" className="btn btn--bare open-beside" aria-label="Open beside">
              <Columns2 className="ico" aria-hidden />
              <span>Open beside</span>
              <ChevronDown className="ico" aria-hidden />
            </button>
          }
        >
          <p className="menu-note">Opens on the right. Drag the divider to resize.</p>
          <ScreenMenu
            screens={screens}
            lastUsed={last && paneKey(last)}
            dm={dm}
            onPick={(href) => void openBeside(href)}
          />
          <OpenInWindowItem />
        </ActionMenu>
      )}
      <div role="group" aria-label="Layout" className="layout-toggle">
        <IconButton
          label="Single screen"
          title="Single screen"
          aria-pressed={!open}
          onClick={() => void setSplit(false)}
        >
          <Square className="ico" aria-hidden />
        </IconButton>
        <IconButton label="Split view" title="Split view" aria-pressed={open} onClick={() => void setSplit(true)}>
          <Columns2 className="ico" aria-hidden />
        </IconButton>
      </div>
    </>
  )
}
