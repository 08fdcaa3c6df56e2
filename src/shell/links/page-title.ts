/*
 * Names a screen by its address: a known feature's title comes first, then the page's title for
 * the DM or for players, and a path without a page is called Home.
 */
import { type Page, pageAt } from '#contract/pages.ts'
import { readAppUrl } from './app-paths.ts'
import { featureTitle, isFeatureId } from './feature-registry.ts'

/**
 * A Map has no entry for a view such as "constructor", where a plain object would hand out an
 * inherited function as the title.
 */
const homeTitles = new Map([
  ['overview', 'Campaign overview'],
  ['sheet', 'Character'],
])

/** What a screen is called, for the DM or for a player. */
export function pageTitle(href: string, dm: boolean): string {
  const { pathname, searchParams } = readAppUrl(href)
  const [, top, id] = pathname.split('/')
  if (top === 'features' && isFeatureId(id)) return featureTitle(id, dm)
  const page: Page | undefined = pageAt(pathname)
  if (!page) return 'Home'
  if (dm) return page.title
  return (pathname === '/' && homeTitles.get(searchParams.get('view') ?? '')) || (page.playerTitle ?? page.title)
}
