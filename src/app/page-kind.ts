import { type Page, pagePathAt, pages } from '#contract/pages.ts'
import type { FileRoutesByTo } from './route-tree.gen.ts'

type PageKind = Page['kind'] | 'not-found'

/** Typed so that the type check names a route without its page, and a page without its route. */
const pagesOfRoutes: Readonly<Record<keyof FileRoutesByTo, Page>> = pages

export function pageKindAt(address: string): PageKind {
  const path = pagePathAt(address)
  return path === undefined ? 'not-found' : pagesOfRoutes[path].kind
}

/** Pages of the website, and pages that aren't there, show to everybody. */
export function isOpenToAll(kind: PageKind): boolean {
  return kind === 'public' || kind === 'not-found'
}
