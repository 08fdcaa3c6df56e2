import { readAppUrl } from '#shell/links/app-paths.ts'
import { featureContents } from './feature-contents.ts'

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
  ...Object.keys(featureContents).map((id) => `/features/${id}`),
])

/** Links and menus offer only what is there. */
export function hasScreen(href: string): boolean {
  const { pathname } = readAppUrl(href)
  return built.has(pathname) || pathname.startsWith('/shop/')
}
