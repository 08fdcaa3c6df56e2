import { useRouter } from '@tanstack/react-router'
import { ArrowLeft, ChevronDown, Eye, EyeOff, Settings2, X } from 'lucide-react'
import { type ReactNode, Suspense, useEffect, useEffectEvent, useId, useRef } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { registerBackHandler, registerBackLayer } from '#shell/back/back-layers.ts'
import { UnreadBadgeSlot } from '#shell/chat/unread-badge-slot.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { mapExitPath } from '#shell/links/map-exit-path.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { ReviewBadge } from '#shell/review/review-badge.tsx'
import { useReviewCount } from '#shell/review/use-review-count.ts'
import { buttonClass } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { lazyPart } from '#ui/lazy-part.tsx'
import { MapSearch, type MapSearchResult } from './map-search.tsx'
import { useMapToolLayout } from './tool-layout.ts'
import type { TitleBarControl } from './use-title-bar.ts'

const MapTitleMenu = lazyPart(async () => (await import('./map-title-menu.tsx')).MapTitleMenu)

export interface MapTitleBarProps {
  /** From `useTitleBar`. */
  bar: TitleBarControl
  map: MapRecord | undefined
  maps: readonly MapRecord[]
  /** The way through the connected maps. */
  navigation?: (close: () => void) => ReactNode
  results: () => readonly MapSearchResult[]
  selectResult: (result: MapSearchResult) => void
  settingsOpen: boolean
  toggleSettings: () => void
  hidden: boolean
  setHidden: (hidden: boolean) => void
  parent?: MapRecord | undefined
  onBack?: (() => void) | undefined
  /** Closes the topmost panel, and says whether there was one. */
  closePanel: () => boolean
  compactSearch?: boolean
  subtitle?: string | undefined
  /** Stands beside the title, such as whose turn it is. */
  status?: ReactNode
}

/** Which map this is, the way to the others, and the way out. */
export function MapTitleBar(props: MapTitleBarProps) {
  const { bar, map, parent, onBack, hidden, setHidden, settingsOpen, toggleSettings, subtitle, status } = props
  const isPhone = useMapToolLayout() === 'phone'
  useMapBackButton(props)
  const { toggle, follow } = useToggleFocus(hidden)
  const waiting = useReviewCount(useSeat().role === 'dm')
  const waitingId = useId()
  const unreadId = useId()
  if (hidden)
    return (
      <header className="map-head" {...follow}>
        {/* Without a key, it would turn into the button that leads back, with the focus. */}
        <IconButton
          key="show"
          ref={toggle}
          label="Show interface"
          title="Show interface (H)"
          onClick={() => setHidden(false)}
        >
          <Eye className="ico" aria-hidden />
        </IconButton>
      </header>
    )
  const name = map?.name ?? 'Maps'
  const openSettings = () => {
    bar.closeMenus()
    toggleSettings()
  }
  return (
    <header className="map-head" {...follow}>
      {parent && onBack && (
        <IconButton
          label={`Back to ${parent.name}`}
          title={`Back to ${parent.name} (Backspace)`}
          aria-keyshortcuts="Backspace Alt+ArrowUp"
          onClick={onBack}
        >
          <ArrowLeft className="ico" aria-hidden />
        </IconButton>
      )}
      <button
        type="button"
        className="map-name"
        aria-expanded={bar.menuOpen}
        aria-label={`${[parent && `${parent.name} ›`, name, subtitle].filter(Boolean).join(' ')}, map navigation menu`}
        aria-describedby={waiting > 0 ? `${waitingId} ${unreadId}` : unreadId}
        onClick={bar.toggleMenu}
      >
        {parent && <small className="map-name-up">{parent.name} ›</small>} <strong>{name}</strong>{' '}
        {subtitle && <small className="map-name-sub">{subtitle}</small>}
        <ReviewBadge count={waiting} descriptionId={waitingId} />
        {/* Whoever plays on a map sees no other place that tells of a message. */}
        <span id={unreadId} className="contents">
          <UnreadBadgeSlot />
        </span>
        <ChevronDown className="ico" aria-hidden />
      </button>
      <Suspense>{bar.menuOpen && <MapTitleMenu {...props} openSettings={openSettings} />}</Suspense>
      {status}
      <div className="flex ml-auto">
        <MapSearch {...props} compact={isPhone || (props.compactSearch ?? false)} covers={isPhone} />
        <IconButton label="Map settings" title="Map settings" aria-expanded={settingsOpen} onClick={openSettings}>
          <Settings2 className="ico" aria-hidden />
        </IconButton>
        <IconButton ref={toggle} label="Hide interface" title="Hide interface (H)" onClick={() => setHidden(true)}>
          <EyeOff className="ico" aria-hidden />
        </IconButton>
        <AppLink
          href={mapExitPath()}
          className={buttonClass('ghost', 'btn--square')}
          aria-label="Close map"
          title="Close map"
        >
          <X className="ico" aria-hidden />
        </AppLink>
      </div>
    </header>
  )
}

/** What hides takes the focus along: whoever had it here goes on at the button for the way back. */
function useToggleFocus(hidden: boolean) {
  const toggle = useRef<HTMLButtonElement>(null)
  // What is taken off the page with the focus doesn't say that it lost it.
  const isHere = useRef(false)
  useEffect(() => {
    if (isHere.current && document.activeElement === document.body) toggle.current?.focus()
  }, [hidden])
  const onFocus = () => void (isHere.current = true)
  const onBlur = () => void (isHere.current = false)
  return { toggle, follow: { onFocus, onBlur } }
}

/** The phone's Back button goes one step at a time: what is open, the map around this one, and out of the maps. */
function useMapBackButton({ bar, closePanel, parent, onBack }: MapTitleBarProps): void {
  const router = useRouter()
  const closeOpen = useEffectEvent(() => bar.closeMenus() || closePanel())
  const press = useEffectEvent(() => {
    if (closeOpen()) return true
    if (parent && onBack) onBack()
    // The router asks about drafts.
    else navigateTo(router, mapExitPath())
    return true
  })
  useEffect(() => registerBackHandler(() => press()), [])
  // In a browser, too, where it covers the map. Beside the map it stays open, and Back leads out at once.
  const isPhone = useMapToolLayout() === 'phone'
  useEffect(() => (isPhone ? registerBackLayer({ close: () => closeOpen() }) : undefined), [isPhone])
}
