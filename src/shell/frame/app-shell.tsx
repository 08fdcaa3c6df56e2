import { useLocation, useMatch } from '@tanstack/react-router'
import {
  memo,
  type ReactNode,
  type RefObject,
  Suspense,
  use,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { overlayStatusBar } from '#platform/phone-bridge.ts'
import { closeReceipt, getReceipt, subscribeReceipt } from '#platform/receipts.ts'
import { getReportSummary, subscribeReportSummary } from '#storage/player-link/report-summary.ts'
import { clsx } from 'clsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'
import { goOnInSight } from '#ui/go-on-in-sight.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { useBackButton } from '../back/use-back-button.ts'
import { AppLink } from '../links/app-link.tsx'
import { homePath } from '../links/app-paths.ts'
import { recordExitPath } from '../links/map-exit-path.ts'
import { pageTitle } from '../links/page-title.ts'
import { SubmenuScenery } from '../scenery/submenu-scenery.tsx'
import { CompactRail } from '../panes/compact-rail.tsx'
import { usePaneSide } from '../panes/pane-side.ts'
import { SplitWorkspace } from '../panes/split-workspace.tsx'
import { useSplitView } from '../panes/split-view.ts'
import './frame.css'
import './feature-header.css'
import { LibrarySearchSlot } from '../library/library-slots.tsx'
import { CampaignContext } from './campaign-context.ts'
import { HeaderBar } from './header-bar.tsx'
import { NavLinks } from './nav-links.tsx'
import { Rail } from './rail.tsx'
import { useShellSlots } from './shell-slots.ts'
import { SkipLink } from './skip-link.tsx'
import { useRecentCampaign } from './use-recent-campaign.ts'
import { useWindowTitle } from './use-window-title.ts'

const ActionReceipt = dialogOnPress(async () => (await import('../receipt/action-receipt.tsx')).ActionReceipt)

const ActivityReportReview = lazyPart(
  async () => (await import('../review/activity-report-review.tsx')).ActivityReportReview,
)

/** What stands around a screen needn't be drawn anew with every purchase in it. */
const Still = {
  Rail: memo(Rail),
  CompactRail: memo(CompactRail),
  HeaderBar: memo(HeaderBar),
  NavLinks: memo(NavLinks),
}

/** The frame around every campaign screen; in the second pane, the screen alone. */
export function AppShell({ children }: { children: ReactNode }) {
  return usePaneSide() === 'secondary' ? <PaneShell>{children}</PaneShell> : <MainShell>{children}</MainShell>
}

function PaneShell({ children }: { children: ReactNode }) {
  const { role } = useSeat()
  const { host } = useSplitView()
  const pathname = useOwnPath()
  const address = useLocation({ select: ({ href }) => href })
  const screen = useArrivalFocus(pathname)
  return (
    <ScrollBoxContext value={host}>
      <LibrarySearchSlot />
      <SubmenuScenery pathname={pathname}>
        <main ref={screen} tabIndex={-1} className="screen" aria-label={pageTitle(address, role === 'dm')}>
          {children}
        </main>
      </SubmenuScenery>
    </ScrollBoxContext>
  )
}

/** Where you are, who you are, and the way to everywhere else. */
function MainShell({ children }: { children: ReactNode }) {
  const { role } = useSeat()
  const hasCampaign = use(CampaignContext)
  const { open, available: isWide } = useSplitView()
  const pathname = useLocation({ select: (location) => location.pathname })
  const address = useLocation({ select: (location) => location.href })
  const ownPath = useOwnPath()
  const { notices } = useShellSlots()
  const screen = useArrivalFocus(ownPath)
  useBackButton(pathname)
  useRecentCampaign()
  useWindowTitle()
  useEffect(overlayStatusBar, [])
  useEffect(keepHelpInSight, [])
  useEffect(goOnInSight, [])
  useEffect(() => recordExitPath(pathname, address), [pathname, address])
  return (
    <div
      className={clsx(
        'shell',
        `role-${role}`,
        open ? 'split-on' : pathname === '/maps' && 'maps-shell',
        !hasCampaign && 'shell--alone',
      )}
    >
      <SkipLink />
      {hasCampaign && (open ? <Still.CompactRail /> : isWide && <Still.Rail />)}
      <div className="column">
        {hasCampaign ? <Still.HeaderBar /> : <BareBar />}
        {notices.map((Notice, index) => (
          <Notice key={index} />
        ))}
        <SplitWorkspace>
          <SubmenuScenery pathname={ownPath}>
            <main
              ref={screen}
              id="main"
              tabIndex={-1}
              className="screen"
              aria-label={pageTitle(address, role === 'dm')}
            >
              {children}
            </main>
          </SubmenuScenery>
        </SplitWorkspace>
      </div>
      {hasCampaign && !isWide && (
        <nav className="tabbar" aria-label="Sections">
          <Still.NavLinks />
        </nav>
      )}
      <Outcomes />
    </div>
  )
}

/** The way to a campaign, for those who have none. */
function BareBar() {
  return (
    <header className="bar">
      <AppLink href={homePath} className="campaign">
        Coinreckoner
      </AppLink>
    </header>
  )
}

/** Browsers bring a field into view, but not the help below it: that may lie under the tab bar or another one. */
function keepHelpInSight(): () => void {
  const show = (event: Event) => {
    const { target } = event
    // A list of choices that has just opened would close.
    if (!(target instanceof Element) || (event.type === 'click' && !target.matches('input, textarea'))) return
    const help = target.closest('.field')?.querySelector(':scope > .help')
    if (!help) return
    const { left, bottom } = help.getBoundingClientRect()
    const isSeen = help.contains(document.elementFromPoint(left + 1, bottom - 1))
    if (!isSeen) help.scrollIntoView({ block: 'nearest' })
  }
  const listening = new AbortController()
  const { signal } = listening
  // Not with the focus: the field would slide away from under the finger.
  document.addEventListener('click', show, { signal })
  document.addEventListener('keyup', (event) => event.key === 'Tab' && show(event), { signal })
  return () => listening.abort()
}

/** What an action or a player's report came to. Dialogs load when they open. */
function Outcomes() {
  const receipt = useSyncExternalStore(subscribeReceipt, getReceipt)
  const report = useSyncExternalStore(subscribeReportSummary, getReportSummary)
  return (
    <Suspense>
      {receipt && <ActionReceipt receipt={receipt} onClose={closeReceipt} />}
      {report && <ActivityReportReview summary={report} />}
    </Suspense>
  )
}

/** The address changes before its screen is there: until then, the one before it keeps its scene. */
function useOwnPath(): string {
  return useMatch({ strict: false, select: ({ pathname }) => pathname })
}

/** A page that has just loaded begins at its top. */
let isFirstScreen = true

/**
 * The link that led here is gone, and with it the place of whoever goes by keyboard or by ear: they go on at the new
 * screen. Features share their frame, which stays while one leads to another.
 */
function useArrivalFocus(pathname: string): RefObject<HTMLElement | null> {
  const screen = useRef<HTMLElement>(null)
  useEffect(() => {
    const { activeElement } = document
    // A link of the menu may stay, and a message leaves: both have done their work.
    const isDone = activeElement?.matches('body, nav a, [data-sonner-toaster] *') && !activeElement.closest('main')
    if (!isFirstScreen && isDone) screen.current?.focus({ preventScroll: true })
    isFirstScreen = false
  }, [pathname])
  // A link may also lead to another part of the same screen, and hide the one that had the focus. What knows better where
  // to go on has done so by then.
  const address = useLocation({ select: ({ href }) => href })
  const [firstAddress] = useState(address)
  useEffect(() => {
    if (address === firstAddress) return undefined
    const timer = setTimeout(() => {
      if (document.activeElement === document.body) screen.current?.focus({ preventScroll: true })
    }, 300)
    return () => clearTimeout(timer)
  }, [address, firstAddress])
  return screen
}
