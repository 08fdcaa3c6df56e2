import { readAppUrl } from './app-paths.ts'
import { featureTitle, isFeatureId } from './feature-registry.ts'

const titles: Readonly<Record<string, string>> = {
  '/maps': 'Maps',
  '/player-display': 'Player display',
  '/market': 'Market',
  '/share': 'Campaign',
  '/settings': 'Settings',
  '/characters': 'Character',
  '/library': 'Library',
  '/encounters': 'Encounters',
  '/account': 'Account',
  '/books': 'Books',
  '/catalog': 'Catalog',
  '/favorites': 'Favorites',
  '/welcome': 'Website',
  '/features': 'Features',
  '/help': 'Help',
  '/resources': 'Resources',
  '/donate': 'Donate',
  '/privacy': 'Privacy',
  '/community': 'Community',
  '/downloads': 'Downloads',
  '/updates': 'Changelog',
}
const openedTitles = new Map([
  ['shop', 'Shop'],
  ['book', 'Book'],
  ['read', 'Reading'],
])
const homeTitles = new Map([
  ['overview', 'Campaign overview'],
  ['sheet', 'Character'],
])

/** What a screen is called, for the DM or for a player. */
export function pageTitle(href: string, dm: boolean): string {
  const { pathname, searchParams } = readAppUrl(href)
  const [, top = '', id] = pathname.split('/')
  if (top === 'features' && isFeatureId(id)) return featureTitle(id, dm)
  if (pathname === '/') return dm ? 'Desk' : (homeTitles.get(searchParams.get('view') ?? '') ?? 'Home')
  if (pathname === '/party') return dm ? 'Party' : 'Party & inventory'
  return titles[pathname] ?? (id === undefined ? undefined : openedTitles.get(top)) ?? 'Home'
}
