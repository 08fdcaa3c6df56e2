/*
 * Turns the navigation items of the current role into links, marked for where the user is. The
 * items are worked out once for the main address and, when a second pane is open, once more for
 * its address; the two lists are then merged entry by entry. The links add the unread and review
 * badges and the wording for screen readers.
 */
import { useId } from 'react'
import { useLocation } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { UnreadBadgeSlot } from '../chat/unread-badge-slot.tsx'
import { AppLink } from '../links/app-link.tsx'
import { readAppUrl } from '../links/app-paths.ts'
import { ReviewBadge } from '../review/review-badge.tsx'
import { useReviewCount } from '../review/use-review-count.ts'
import { useSplitView } from '../panes/split-view.ts'
import { type NavItem, navItems } from './nav-items.ts'

interface NavLinksProps {
  /** `compact` shows the emblems alone. */
  layout?: 'full' | 'compact'
}

/** The places of the application, for the rail and for the tab bar. */
export function NavLinks({ layout = 'full' }: NavLinksProps) {
  // Told whether the user is the DM. The count feeds both the badge and the description of the
  // entry with the Desk icon, which are tied together by the id below.
  const waiting = useReviewCount(useSeat().role === 'dm')
  const waitingId = useId()
  return usePlaces().map(({ href, label, rest = '', icon, active, current, note }) => {
    const isCompact = layout === 'compact'
    // The note reaches screen readers through this name, as in "Market (open in right pane)";
    // sighted users see only the highlight.
    const name = note ? `${label} (${note})` : label
    return (
      <AppLink
        key={href}
        href={href}
        className={active ? 'is-active' : undefined}
        aria-current={current ? 'page' : undefined}
        aria-label={isCompact || note ? name : undefined}
        title={isCompact ? label : undefined}
        aria-describedby={icon === 'Desk' && waiting > 0 ? waitingId : undefined}
      >
        <NavigationEmblem icon={icon} size={isCompact ? 24 : 26} />
        {!isCompact && (
          <span>
            {label.slice(0, label.length - rest.length)}
            {rest && <span className="nav-rest">{rest}</span>}
          </span>
        )}
        {icon === 'Campaign' && <UnreadBadgeSlot />}
        {icon === 'Desk' && <ReviewBadge count={waiting} descriptionId={waitingId} />}
      </AppLink>
    )
  })
}

interface Place extends NavItem {
  /** The screen that the user is in. */
  current: boolean
  /**
   * Set only for a place that the second pane alone has open.
   */
  note: string | undefined
}

/** With two panes two places are open, and the one with the focus is where the user is. */
function usePlaces(): Place[] {
  const dm = useSeat().role === 'dm'
  const pathname = useLocation({ select: (location) => location.pathname })
  const view = useLocation({ select: (location) => (location.search as { view?: string }).view })
  const { secondaryHref, focused } = useSplitView()
  // No second pane means no second list, and then every place counts as not open beside.
  const beside = secondaryHref === null ? undefined : readAppUrl(secondaryHref)
  // A missing view comes back as null from the search parameters, while the items expect
  // undefined.
  const others =
    beside && navItems(dm, { pathname: beside.pathname, view: beside.searchParams.get('view') ?? undefined })
  return navItems(dm, { pathname, view }).map((item, index) => {
    // Matching by index works because both lists are built for the same role and so have the same
    // order.
    const isBeside = others?.[index]?.active ?? false
    return {
      ...item,
      active: item.active || isBeside,
      current: others && focused === 'secondary' ? isBeside : item.active,
      note: isBeside && !item.active ? 'open in right pane' : undefined,
    }
  })
}
