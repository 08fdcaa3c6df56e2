/*
 * Holds the state of the split view and gives it to everything below. The page's address decides
 * whether there is a second pane: opening and closing write its beside parameter, and
 * usePaneRouter makes or drops the pane's router to match. The second screen is drawn through a
 * portal into a host element that outlives the frame around it. The layout kept on the device
 * follows along and serves as the start for the next split.
 */
import { type AnyRouter, RouterProvider, useLocation, useRouter } from '@tanstack/react-router'
import { type ReactNode, useCallback, useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { createPortal, flushSync } from 'react-dom'
import { useSeat } from '#ledger/use-ledger.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { useChanged } from '#platform/use-changed.ts'
import { subscribeVerifiedAccount } from '#storage/device/whose.ts'
import { confirmPaneClose } from '../drafts/context-guard.ts'
import { navigateTo } from '../links/navigate-to.ts'
import { withoutBeside, writeBeside } from './beside-param.ts'
import { createPaneHost } from './pane-host.ts'
import { normalizeBesideHref } from './pane-paths.ts'
import { type PaneSide, PaneSideContext } from './pane-side.ts'
import {
  layoutOwner,
  pickBesideDefault,
  readSplitLayout,
  rememberBeside,
  saveSplitLayout,
  type SplitLayout,
} from './split-layout.ts'
import { SplitViewContext, type SplitViewState } from './split-view.ts'
import { usePaneRouter } from './use-pane-router.ts'

/** Lets a second screen stand beside the one that the page's address names. */
export function SplitViewProvider({ children }: { children: ReactNode }) {
  const main: AnyRouter = useRouter()
  const dm = useSeat().role === 'dm'
  const available = useMediaQuery('(width >= 64rem)')
  const given = useLocation({ select: ({ search }) => (search as { beside?: string }).beside })
  const primaryHref = useLocation({ select: ({ href }) => withoutBeside(href) })
  // A window that becomes too narrow drops the pane but leaves the parameter in the address, so
  // the pane comes back when there is room again.
  const beside = available ? normalizeBesideHref(given, dm) : null

  const { layout, changeLayout, remember } = useSplitLayout()
  const { pane, secondaryHref, agreeTo } = usePaneRouter(beside, dm, remember)
  // The ratio during a drag, null otherwise. It stays out of the kept layout until setRatio is
  // called with commit.
  const [dragged, setDragged] = useState<number | null>(null)
  const [focused, focus] = useState<PaneSide>('primary')
  const [fullWidth, setFullWidth] = useState<PaneSide | null>(null)
  const [host] = useState(createPaneHost)
  const open = pane !== null
  useFocusKey(open, () => {
    const other = focused === 'primary' ? 'secondary' : 'primary'
    // A pane that isn't in sight can't be gone to.
    flushSync(() => {
      focus(other)
      if (fullWidth) setFullWidth(other)
    })
    goToPane(other)
  })
  // Reads the latest focused without being a dependency, so the effect below runs when open
  // changes and not at each change of focus. A page loaded with two panes has focused at 'primary'
  // and isn't touched.
  const arrive = useEffectEvent(() => {
    // The button that asked for a second screen is gone as it opens.
    if (focused === 'secondary' && document.activeElement === document.body) goToPane('secondary')
  })
  useEffect(() => {
    if (open) arrive()
  }, [open])
  // Only a pane that has closed gives the focus back: one that is about to open has it already.
  if (useChanged(open) && !open) {
    // The pane can also go without closePane, through the Back button or a narrower window, so the
    // reset has to be here as well.
    focus('primary')
    setFullWidth(null)
  }

  // Without a second pane there is nothing to lose and nothing to ask.
  const mayReplace = async () => !open || confirmPaneClose('secondary')
  const openBeside = async (href: string) => {
    const path = normalizeBesideHref(href, dm)
    if (!available || path === null || !(await mayReplace())) return
    // Must come before the address changes. With '/party' open and '/maps' asked for,
    // usePaneRouter then finds '/maps' agreed to and moves the pane without asking a second time.
    if (open) agreeTo(path)
    remember(path)
    setFullWidth(null)
    focus('secondary')
    writeBeside(main, path)
  }
  // Closing either side ends the second pane's router, so the question is about that pane in both
  // cases. If the left one closes, the page itself goes to what the right one showed.
  const closePane = async (side: PaneSide) => {
    if (!open || !(await mayReplace())) return
    changeLayout((now) => ({ ...now, open: false }))
    setFullWidth(null)
    focus('primary')
    if (side === 'secondary') writeBeside(main, undefined)
    else navigateTo(main, secondaryHref ?? '/', { beside: undefined })
  }
  // Null for a screen that can't stand in the second pane, such as '/account'; swapping is off
  // then.
  const left = normalizeBesideHref(primaryHref, dm)
  const state: SplitViewState = {
    available,
    open,
    dm,
    primaryHref,
    secondaryHref,
    layout,
    ratio: dragged ?? layout.ratio,
    setRatio(ratio, commit) {
      setDragged(commit ? null : ratio)
      if (commit) changeLayout((now) => ({ ...now, ratio }))
    },
    focused,
    focus,
    fullWidth,
    setFullWidth,
    openBeside,
    closePane,
    async setSplit(on) {
      if (!on) await closePane('secondary')
      else if (!open) await openBeside(pickBesideDefault(layout, primaryHref, dm))
    },
    canSwap: left !== null,
    async swap() {
      if (!open || left === null || !(await mayReplace())) return
      agreeTo(left)
      // Both sides change in one navigation: '/party' with '/maps' beside it becomes '/maps' with
      // '/party' beside it.
      navigateTo(main, secondaryHref ?? '/', { beside: left, replace: true })
    },
    navigatePane(side, href, state = {}) {
      focus(side)
      if (side === 'primary') navigateTo(main, withoutBeside(href), { state })
      else if (pane) navigateTo(pane, withoutBeside(href), { state })
      else void openBeside(href)
    },
    host,
  }
  return (
    <SplitViewContext value={state}>
      {children}
      {pane &&
        createPortal(
          <PaneSideContext value="secondary">
            <RouterProvider router={pane} />
          </PaneSideContext>,
          host,
        )}
    </SplitViewContext>
  )
}

const goToPane = (side: PaneSide) => document.querySelector<HTMLElement>(`[data-split-pane="${side}"]`)?.focus()

function useSplitLayout() {
  const [layout, setLayout] = useState(readSplitLayout)
  const user = useSyncExternalStore(subscribeVerifiedAccount, layoutOwner)
  // Set while rendering, so React starts over before the former user's screens are shown. The
  // layout read has the new owner in by, which ends the repetition.
  if (layout.by !== user) setLayout(readSplitLayout)
  const changeLayout = useCallback((change: (layout: SplitLayout) => SplitLayout) => {
    // Works from the latest layout, so several changes in one event add up instead of overwriting
    // each other.
    setLayout((now) => {
      const next = change(now)
      saveSplitLayout(next)
      return next
    })
  }, [])
  const remember = useCallback((path: string) => changeLayout((now) => rememberBeside(now, path)), [changeLayout])
  return { layout, changeLayout, remember }
}

/** F6 goes over to the other pane, as it does between the parts of any window. */
function useFocusKey(open: boolean, goOver: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    // Shift isn't looked at: Shift+F6 goes over as well.
    if (event.key !== 'F6' || event.altKey || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    goOver()
  })
  useEffect(() => {
    if (!open) return undefined
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [open])
}
