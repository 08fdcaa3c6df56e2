import { readAppUrl } from '#shell/links/app-paths.ts'

/** The features that have a screen by now. */
const builtFeatures = [
  'bank',
  'downtime',
  'economy',
  'factions',
  'finances',
  'financial',
  'journal',
  'music',
  'npcs',
  'properties',
  'quests',
  'reports',
  'review',
  'shops',
  'time',
  'trading',
  'visibility',
] as const

export type BuiltFeature = (typeof builtFeatures)[number]

/** The places that have a screen by now. */
const built = new Set([
  '/',
  '/party',
  '/market',
  '/maps',
  '/encounters',
  '/characters',
  '/share',
  '/settings',
  '/account',
  '/welcome',
  '/library',
  '/catalog',
  '/books',
  '/favorites',
  '/help',
  '/community',
  '/resources',
  '/privacy',
  '/donate',
  '/updates',
  '/downloads',
  '/features',
  ...builtFeatures.map((id) => `/features/${id}`),
])

/** Links and menus offer only what is there. */
export function hasScreen(href: string): boolean {
  const { pathname } = readAppUrl(href)
  return built.has(pathname) || /^\/(?:shop|book|read)\//.test(pathname)
}
