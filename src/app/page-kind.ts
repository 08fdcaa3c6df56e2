import { isPublicPage, pageHeadAt, withoutLastSlash } from '#contract/page-heads.ts'

/**
 * What stands between an address and its screen: nothing for the website and for addresses without a page, the gates for
 * all that shows a campaign. The player display is a window of its own that another one drives.
 */
type PageKind = 'public' | 'not-found' | 'account' | 'player-display' | 'campaign'

export function pageKindAt(path: string): PageKind {
  if (isPublicPage(path)) return 'public'
  if (!pageHeadAt(path)) return 'not-found'
  const exact = withoutLastSlash(path)
  if (exact === '/account') return 'account'
  return exact === '/player-display' ? 'player-display' : 'campaign'
}

/** Pages of the website, and pages that aren't there, show to everybody. */
export function isOpenToAll(kind: PageKind): boolean {
  return kind === 'public' || kind === 'not-found'
}
