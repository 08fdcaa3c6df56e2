/*
 * Draws the menu behind a map's title: map settings, connected scenes, the sections of the
 * application, and a last part for the seat, windows, account and hiding the interface. It keeps
 * no state of its own. What to show comes from the props and the seat's role, and choices go back
 * through callbacks such as `selectResult`, `setHidden` and `bar.closeMenus`. The DM's role feeds
 * the scene list, the sections and the count of waiting reviews alike, so these three agree on who
 * is looking.
 */
import { Map as MapIcon } from 'lucide-react'
import { useId, useRef } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { connectedScenes } from '#model/rules/maps/place-maps.ts'
import { UnreadBadgeSlot } from '#shell/chat/unread-badge-slot.tsx'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { CampaignButton } from '#shell/frame/header-bar.tsx'
import { openManagement } from '#shell/frame/management-button.tsx'
import { navItems } from '#shell/frame/nav-items.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { openWorkspaceWindows } from '#shell/panes/workspace-windows.tsx'
import { ReviewBadge } from '#shell/review/review-badge.tsx'
import { useReviewCount } from '#shell/review/use-review-count.ts'
import { RoleChip } from '#shell/role/role-chip.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import type { MapTitleBarProps } from './map-title-bar.tsx'
import { useClosing } from './use-closing.ts'

/** From here to the maps around this one, and to the rest of the application. */
export function MapTitleMenu(props: MapTitleBarProps & { openSettings: () => void }) {
  const { bar, map, maps, navigation, settingsOpen, openSettings, selectResult, setHidden } = props
  const isDm = useSeat().role === 'dm'
  const menu = useRef<HTMLElement>(null)
  // The menu's own element and the `.map-name` selector go along with the closing callback; the
  // ref is still null while this first renders.
  useClosing(menu, '.map-name', bar.closeMenus)
  const waiting = useReviewCount(isDm)
  // Ties the Desk link to the badge inside it: the badge gets this id for its description, and the
  // link refers to it only while `waiting` is above 0.
  const waitingId = useId()
  // With no map open the list is empty, and the whole part with its heading is left out.
  const scenes = map ? connectedScenes(maps, map, isDm) : []
  // The path is fixed, since this menu stands only at a map.
  const places = navItems(isDm, { pathname: '/maps' })
  return (
    <section ref={menu} className="map-menu" aria-label="Map and application navigation">
      <button type="button" aria-expanded={settingsOpen} onClick={openSettings}>
        Map settings
      </button>
      {navigation && <div className="map-menu-part">{navigation(bar.closeMenus)}</div>}
      {map && scenes.length > 0 && (
        <div className="map-menu-part">
          <h2 className="caps hint">Connected scenes</h2>
          <ul aria-label="Connected scenes">
            {scenes.map(({ id, name }) => (
              <li key={id}>
                <button
                  type="button"
                  onClick={() =>
                    runWithContextGuard(() => {
                      // Both steps wait inside the guard's callback: if it does not run, the menu
                      // stays open and the map stays as it is.
                      bar.closeMenus()
                      // The scene's id serves as both `key` and `mapId`, while `context` carries
                      // the name of the map being left.
                      selectResult({ key: id, label: name, kind: 'Map', context: map.name, mapId: id })
                    })
                  }
                >
                  <MapIcon className="ico" aria-hidden />
                  {name}
                </button>
              </li>
            ))}
          </ul>
        </div>
      )}
      <nav className="map-menu-part" aria-label="Sections">
        {places.map(({ href, label, icon, active }) => (
          <AppLink
            key={href}
            href={href}
            aria-current={active ? 'page' : undefined}
            aria-describedby={icon === 'Desk' && waiting > 0 ? waitingId : undefined}
          >
            <NavigationEmblem icon={icon} size={22} />
            {label}
            {icon === 'Desk' && <ReviewBadge count={waiting} descriptionId={waitingId} />}
          </AppLink>
        ))}
      </nav>
      <div className="map-menu-part">
        <div className="map-menu-seat">
          <CampaignButton />
          <RoleChip full />
        </div>
        <button type="button" onClick={openWorkspaceWindows}>
          Tabs & windows
        </button>
        <AppLink href="/share?chat=1">
          Messages <UnreadBadgeSlot />
        </AppLink>
        <AppLink href="/account">My account</AppLink>
        <AppLink href="/settings">Application settings</AppLink>
        <button type="button" onClick={openManagement}>
          Settings & Management
        </button>
        <button
          type="button"
          onClick={() => {
            // The menus are closed first, so none is still open when the interface comes back.
            bar.closeMenus()
            setHidden(true)
          }}
        >
          Hide interface
        </button>
      </div>
    </section>
  )
}
