import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

export interface NavItem {
  href: string
  label: string
  /** What follows in the label where there is room for more than a word. */
  rest?: string
  icon: NavigationIcon
  active: boolean
}

interface Place {
  pathname: string
  view?: string | undefined
}

const libraryPaths = new Set(['/library', '/catalog', '/books', '/favorites'])
const isLibrary = ({ pathname }: Place) => libraryPaths.has(pathname) || /^\/(?:book|read)\//.test(pathname)
const isMarket = ({ pathname }: Place) => pathname === '/market' || pathname.startsWith('/shop/')
const isAt =
  (...paths: string[]) =>
  (place: Place) =>
    paths.includes(place.pathname)

const shared = [
  { href: '/market', label: 'Market', icon: 'Market', covers: isMarket },
  { href: '/library', label: 'Library', icon: 'Library', covers: isLibrary },
  { href: '/maps', label: 'Maps', icon: 'Maps', covers: isAt('/maps') },
] as const

const dmPlaces = [
  { href: '/?view=home', label: 'Desk', icon: 'Desk', covers: isAt('/') },
  { href: '/encounters', label: 'Encounters', icon: 'Encounters', covers: isAt('/encounters') },
  { href: '/party', label: 'Party', icon: 'Party', covers: isAt('/party', '/characters') },
  ...shared,
] as const

const isOverview = ({ pathname, view }: Place) => pathname === '/' && view === 'overview'

const playerPlaces = [
  {
    href: '/?view=home',
    label: 'Home',
    icon: 'Desk',
    covers: (place: Place) => isAt('/', '/characters')(place) && !isOverview(place),
  },
  { href: '/party', label: 'Party & inventory', rest: ' & inventory', icon: 'Inventory', covers: isAt('/party') },
  {
    href: '/share',
    label: 'Campaign',
    icon: 'Campaign',
    covers: (place: Place) => place.pathname === '/share' || isOverview(place),
  },
  ...shared,
] as const

/** The places of the application, as the DM or a player has them, with the one that is open marked. */
export function navItems(dm: boolean, place: Place): NavItem[] {
  return (dm ? dmPlaces : playerPlaces).map(({ covers, ...item }) => ({ ...item, active: covers(place) }))
}
