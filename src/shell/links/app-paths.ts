import { type Page, pageAt, withoutLastSlash } from '#contract/pages.ts'
import { parseUrl } from '#contract/parse-url.ts'
import { isFeatureId } from './feature-registry.ts'

/** Paths are read relative to an origin that nobody owns: what leaves it was no path of ours. */
const placeholder = 'https://coinreckoner.invalid'

export const homePath = '/?view=home'

export function readAppUrl(path: string, base = placeholder): URL {
  return new URL(path, base)
}

/** The screen at exactly this path. A feature is there only under its own name. */
export function screenAt(pathname: string): Page | undefined {
  const [, top, id] = pathname.split('/')
  if (pathname !== withoutLastSlash(pathname) || (top === 'features' && id !== undefined && !isFeatureId(id)))
    return undefined
  return pageAt(pathname)
}

/**
 * A path that an address carries, for going back to it. It may have been typed or sent by anybody: whatever isn't a
 * screen of this application becomes the home screen.
 */
export function safeReturnPath(value: unknown): string {
  if (typeof value !== 'string' || value.length > 600 || !/^\/(?!\/)/.test(value) || value.includes('\\'))
    return homePath
  const url = parseUrl(value, placeholder)
  const page = url?.origin === placeholder ? screenAt(url.pathname) : undefined
  if (!url || !page || page.noWayBack) return homePath
  // Return paths never nest, and never carry the split view's other pane.
  url.searchParams.delete('from')
  url.searchParams.delete('beside')
  return url.pathname + url.search + url.hash
}

/** Where a link leads from the current screen; another feature screen also learns where to return to. */
export function withReturnParam(href: string, currentHref: string, addReturn = true): URL {
  const current = readAppUrl(currentHref)
  const target = readAppUrl(href, current.href)
  const [, top, feature] = target.pathname.split('/')
  if (!addReturn || top !== 'features' || !isFeatureId(feature) || target.searchParams.has('from')) return target
  // A link within a screen is no way back from it.
  const back = target.pathname === current.pathname ? current.searchParams.get('from') : safeReturnPath(currentHref)
  if (back !== null) target.searchParams.set('from', back)
  return target
}

/** Whether both are the same address, whatever the order of what it says. */
export function isSameAddress(a: URL, b: URL): boolean {
  const [first, second] = [a, b].map(({ pathname, searchParams, hash }) =>
    JSON.stringify([pathname, hash, Array.from(searchParams, String).toSorted()]),
  )
  return first === second
}
