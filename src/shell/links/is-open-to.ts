import { pageAt } from '#contract/pages.ts'
import { readAppUrl } from './app-paths.ts'
import { type FeatureEntry, featureRegistry, isFeatureId } from './feature-registry.ts'

/** Whether somebody finds a screen at a path. Players would only read that it is the DM's: they get no link to it. */
export function isOpenTo(href: string, dm: boolean): boolean {
  if (dm) return true
  const { pathname } = readAppUrl(href)
  const id = /^\/features\/([^/]+)/.exec(pathname)?.[1]
  const feature: FeatureEntry | undefined = isFeatureId(id) ? featureRegistry[id] : undefined
  const page = pageAt(pathname)
  return !feature?.dm && !(page?.kind === 'campaign' && page.dm)
}
