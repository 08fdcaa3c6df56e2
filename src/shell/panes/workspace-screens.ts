/*
 * Lists the screens that menus offer for a pane and finds the titles by which panes are named. The
 * list depends on whether the user is the DM, in its titles as well as its entries, and joins
 * fixed main screens with the features on offer. Screens are matched by their pane key.
 */
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { offeredFeatures } from '../features/offered-features.ts'
import { homePath } from '../links/app-paths.ts'
import { featureRegistry } from '../links/feature-registry.ts'
import { pageTitle } from '../links/page-title.ts'
import { paneKey } from './pane-paths.ts'
import type { PaneSide } from './pane-side.ts'

/** A screen that menus offer for a pane. */
export interface WorkspaceScreen {
  href: string
  title: string
  key: string
  group: 'main' | 'tools'
}

/** The emblems of the main screens, by their key. */
export const paneIcons: Readonly<Record<string, NavigationIcon>> = {
  home: 'Desk',
  '/characters': 'Party',
  '/party': 'Inventory',
  '/market': 'Market',
  '/library': 'Library',
  '/maps': 'Maps',
  '/encounters': 'Encounters',
  chat: 'Messages',
}

export function workspaceScreens(dm: boolean): WorkspaceScreen[] {
  // Menus show this order. Each href must come through normalizeBesideHref unchanged, or the pane
  // would refuse or alter what was picked.
  const main: [href: string, title: string][] = [
    [homePath, dm ? 'DM Desk' : 'Home'],
    ['/characters', 'Character sheet'],
    ['/party', dm ? 'Party' : 'Party & inventory'],
    ['/market', 'Market'],
    ['/library', 'Library'],
    ['/maps', 'Maps'],
    ...(dm ? [['/encounters', 'Encounters'] as [string, string]] : []),
    ['/share?tab=chat', 'Campaign chat'],
  ]
  const tools = offeredFeatures(dm).map((id): [string, string] => [`/features/${id}`, featureRegistry[id].title])
  const screens = (group: WorkspaceScreen['group'], entries: readonly [string, string][]) =>
    entries.map(([href, title]) => ({ href, title, key: paneKey(href), group }))
  return [...screens('main', main), ...screens('tools', tools)]
}

export function paneScreenTitle(href: string, dm: boolean): string {
  const key = paneKey(href)
  // '/party?section=funds' has the key of '/party' and so gets its title; a screen that isn't in
  // the list is named by pageTitle.
  return workspaceScreens(dm).find((screen) => screen.key === key)?.title ?? pageTitle(href, dm)
}

export function paneLabel(side: PaneSide, href: string, dm: boolean): string {
  return `${side === 'primary' ? 'Left' : 'Right'} pane: ${paneScreenTitle(href, dm)}`
}
