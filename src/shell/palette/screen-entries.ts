import { featureIds } from '../features/offered-features.ts'
import { homePath } from '../links/app-paths.ts'
import { featureTitle } from '../links/feature-registry.ts'
import { isOpenTo } from '../links/is-open-to.ts'
import type { PaletteEntry } from './palette-entry.ts'

type Screen = [label: string, href: string, keywords: string]

const shared: Screen[] = [
  ['Market', '/market', 'shops trade buy sell'],
  ['Library', '/library', 'records catalog references'],
  ['Maps', '/maps', 'map places'],
]

const dmScreens: Screen[] = [
  ['Desk', homePath, 'home campaign control dashboard'],
  ['Encounters', '/encounters', 'combat initiative tracker fight'],
  ['Party', '/party', 'characters inventory funds purses'],
  ...shared,
]

const playerScreens: Screen[] = [
  ['Home', homePath, 'character'],
  ['Character sheet', '/?view=sheet', 'sheet hp stats'],
  ['Party & inventory', '/party', 'inventory funds coins items'],
  ['Campaign', '/share', 'room chat rolls alerts'],
  ...shared,
]

function furtherScreens(dm: boolean): Screen[] {
  return [
    ['Multiplayer', '/share?tab=room', 'room invite join link online'],
    ['Messages', '/share?chat=1', 'chat'],
    ['Catalog', `/catalog?pane=${dm ? 'goods' : 'open5e'}`, 'items services'],
    ['Settings', '/settings', 'options preferences theme'],
    ['Help', '/help', 'guide manual how'],
    ['My account', '/account', 'sign in profile'],
  ]
}

function featureScreens(dm: boolean): Screen[] {
  return featureIds
    .map((id): Screen => [featureTitle(id, dm), `/features/${id}`, id === 'properties' ? 'house ship voyage' : id])
    .filter(([, href]) => isOpenTo(href, dm))
}

export function screenEntries(dm: boolean): PaletteEntry[] {
  return [...(dm ? dmScreens : playerScreens), ...featureScreens(dm), ...furtherScreens(dm)].map(
    ([label, href, keywords]) => ({ id: `screen:${href}`, group: 'Screens', label, hint: 'Screen', href, keywords }),
  )
}
