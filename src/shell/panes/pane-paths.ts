import { homePath, readAppUrl, safeReturnPath, screenAt } from '../links/app-paths.ts'
import { isOpenTo } from '../links/is-open-to.ts'

const keyless = ['as', 'token', 'invite', 'callbackURL', 'redirect']
const invitations = ['join', 'invitation', 'character', 'session']

/** Whether a screen can stand beside another one. Accounts and the website need the window to themselves. */
export function isPanePath(pathname: string): boolean {
  return screenAt(pathname)?.kind === 'campaign'
}

/**
 * A path for the second pane; null when it can't be shown there. It comes out of an address that anybody may have
 * written, and into addresses that are copied, so it carries no secrets.
 */
export function normalizeBesideHref(href: unknown, dm: boolean): string | null {
  const path = safeReturnPath(href)
  // What isn't a screen reads as home.
  if (typeof href !== 'string' || (path === homePath && !/^\/(?:[?#]|$)/.test(href))) return null
  const url = readAppUrl(path)
  const { pathname, searchParams } = url
  if (!isPanePath(pathname) || !isOpenTo(pathname, dm)) return null
  for (const name of pathname === '/share' ? [...keyless, ...invitations] : keyless) searchParams.delete(name)
  return pathname + url.search + url.hash
}

/** Which screen a path shows, whatever is chosen on it. */
export function paneKey(href: string): string {
  const { pathname } = readAppUrl(href)
  if (pathname === '/') return 'home'
  return pathname === '/share' ? 'chat' : pathname
}
