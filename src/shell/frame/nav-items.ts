import { type MenuPlace, pageAt } from '#contract/pages.ts'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

export interface NavItem {
  href: string
  label: string
  /** What follows in the label where there is room for more than a word. */
  rest?: string
  icon: NavigationIcon
  active: boolean
}

interface Shown {
  pathname: string
  view?: string | undefined
}

const shared = [
  { href: '/market', label: 'Market', icon: 'Market', place: 'market' },
  { href: '/library', label: 'Library', icon: 'Library', place: 'library' },
  { href: '/maps', label: 'Maps', icon: 'Maps', place: 'maps' },
] as const

const dmPlaces = [
  { href: '/?view=home', label: 'Desk', icon: 'Desk', place: 'home' },
  { href: '/encounters', label: 'Encounters', icon: 'Encounters', place: 'encounters' },
  { href: '/party', label: 'Party', icon: 'Party', place: 'party' },
  ...shared,
] as const

const playerPlaces = [
  { href: '/?view=home', label: 'Home', icon: 'Desk', place: 'home' },
  { href: '/party', label: 'Party & inventory', rest: ' & inventory', icon: 'Inventory', place: 'party' },
  { href: '/share', label: 'Campaign', icon: 'Campaign', place: 'campaign' },
  ...shared,
] as const

/** The places of the application, as the DM or a player has them, with the one that is open marked. */
export function navItems(dm: boolean, shown: Shown): NavItem[] {
  const open = placeOf(dm, shown)
  return (dm ? dmPlaces : playerPlaces).map(({ place, ...item }) => ({ ...item, active: place === open }))
}

function placeOf(dm: boolean, { pathname, view }: Shown): MenuPlace | null {
  const page = pageAt(pathname)
  if (page?.kind !== 'campaign') return null
  if (dm) return page.menu
  return pathname === '/' && view === 'overview' ? 'campaign' : (page.playerMenu ?? page.menu)
}
