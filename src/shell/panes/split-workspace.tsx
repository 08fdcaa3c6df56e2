import { type CSSProperties, type ReactNode, useCallback, useLayoutEffect, useState } from 'react'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { PaneDivider } from './pane-divider.tsx'
import { placePaneHost } from './pane-host.ts'
import { clampPaneRatio } from './pane-ratio.ts'
import { type PaneSide, PaneSideContext } from './pane-side.ts'
import './panes.css'
import { useSplitView } from './split-view.ts'
import { paneLabel } from './workspace-screens.ts'

const dividerWidth = 20

/** Phones never show two screens. */
const HeadPlace = () => <div className="pane-head" />
const PaneHead = lazyPart(async () => (await import('./pane-head.tsx')).PaneHead, HeadPlace)

/**
 * The screen, with a second one beside it while the view is split. What surrounds the screen is nested alike in both
 * cases: splitting the view must not draw it anew, or its drafts would be lost.
 */
export function SplitWorkspace({ children }: { children: ReactNode }) {
  const { open, ratio: wanted, setRatio, fullWidth, primaryHref, secondaryHref } = useSplitView()
  const [element, setElement] = useState<HTMLElement | null>(null)
  const [scrollBox, setScrollBox] = useState<HTMLElement | null>(null)
  const width = usePanesWidth(open ? element : null)
  const ratio = clampPaneRatio(wanted, width)
  return (
    <div
      ref={setElement}
      className={open ? 'split-workspace' : 'contents'}
      data-full={(open && fullWidth) || undefined}
      style={{ '--pane-ratio': ratio } as CSSProperties}
    >
      <Pane side="primary" href={primaryHref}>
        <div ref={setScrollBox} className={open ? 'split-scroll' : 'contents'} data-split-scroll="primary">
          <ScrollBoxContext value={open ? scrollBox : null}>
            <PaneSideContext value={open ? 'primary' : undefined}>{children}</PaneSideContext>
          </ScrollBoxContext>
        </div>
      </Pane>
      {open && (
        <>
          <PaneDivider ratio={ratio} width={width} onChange={setRatio} />
          <Pane side="secondary" href={secondaryHref ?? '/'}>
            <SecondaryPaneSlot />
          </Pane>
        </>
      )}
    </div>
  )
}

interface PaneProps {
  side: PaneSide
  href: string
  children: ReactNode
}

function Pane({ side, href, children }: PaneProps) {
  const { open, dm, focused } = useSplitView()
  const track = usePaneFocusTracker(side)
  const marks = open && {
    role: 'group',
    tabIndex: -1,
    'aria-label': paneLabel(side, href, dm),
    'data-split-pane': side,
    'data-focused': focused === side || undefined,
    'data-unprinted': focused !== side || undefined,
  }
  return (
    <div ref={track} className={open ? 'split-pane' : 'contents'} {...marks}>
      {open && <PaneHead side={side} href={href} />}
      <div className={open ? 'split-body' : 'contents'}>{children}</div>
    </div>
  )
}

/** Takes in the second pane's screen, which outlives this frame. */
function SecondaryPaneSlot() {
  const { host } = useSplitView()
  const takeIn = useCallback(
    (slot: HTMLElement | null) => (slot && host ? placePaneHost(host, slot) : undefined),
    [host],
  )
  return <div ref={takeIn} className="contents" />
}

/** Presses and focus go by the page's own tree: the second screen is drawn by somebody else. */
function usePaneFocusTracker(side: PaneSide) {
  const { open, focus } = useSplitView()
  return useCallback(
    (pane: HTMLElement | null) => {
      if (!pane || !open) return undefined
      const mark = ({ type, target }: Event) => {
        // A screen takes the focus by itself when the address changes and nothing has it, as after any press in Safari.
        if (type !== 'focusin' || !(target instanceof Element && target.matches('main'))) focus(side)
      }
      pane.addEventListener('pointerdown', mark, true)
      pane.addEventListener('focusin', mark)
      return () => {
        pane.removeEventListener('pointerdown', mark, true)
        pane.removeEventListener('focusin', mark)
      }
    },
    [open, focus, side],
  )
}

function usePanesWidth(workspace: HTMLElement | null): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    if (!workspace) return undefined
    const observer = new ResizeObserver(() => setWidth(workspace.clientWidth - dividerWidth))
    observer.observe(workspace)
    return () => observer.disconnect()
  }, [workspace])
  return workspace ? width : 0
}
