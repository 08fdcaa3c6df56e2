/*
 * Gathers the emblems that the icon tables name, takes their drawings from the installed icon set
 * and makes an SVG text of each. `emblems` passes them on in two ways: through `textFiles` under
 * `icons/game-icons/`, and as one JSON asset when a bundle is generated. Both rest on
 * `emblemFiles`, so they hold the same names and contents.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Plugin } from 'vite'
import { categoryIcons } from '#ui/icons/category-icons.ts'
import { creatureIconRules } from '#ui/icons/creature-icon-rules.ts'
import { itemIconRules } from '#ui/icons/item-icon-rules.ts'
import { navigationIcons } from '#ui/icons/navigation-icons.ts'
import { personEmblems } from '#ui/icons/person-emblems.ts'
import { iconReference } from '#ui/icons/reference/icon-reference.ts'
import { allGoodsIcon, tradeCategoryIcons, tradeGoodRules } from '#ui/icons/trade-good-rules.ts'
import { anyWorkIcon, workRules } from '#ui/icons/work-rules.ts'
import { textFiles } from './text-files.ts'

const credits = `The emblems in this folder, and those drawn within pages, come from https://game-icons.net. Lorc, Delapouite and the
collection's other authors drew them, under the licence CC BY 3.0 (https://creativecommons.org/licenses/by/3.0/).
Only their colour is changed.
`

interface IconSet {
  icons: Record<string, { body: string } | undefined>
}

/** The files of all emblems that the application can choose, by name. An emblem that the set lacks stops the build. */
export function emblemFiles(): Map<string, string> {
  // Found the way Node finds packages from this module, so no fixed path into `node_modules` is
  // needed.
  const path = createRequire(import.meta.url).resolve('@iconify-json/game-icons/icons.json')
  const { icons } = JSON.parse(readFileSync(path, 'utf8')) as IconSet
  // A set, since several tables may choose the same emblem. Names that come without `.svg` get it
  // here; the rest are taken as their tables have them.
  const names = new Set([
    ...[...Object.values(navigationIcons), ...personEmblems].map((name) => `${name}.svg`),
    ...[...categoryIcons.values()].flatMap((group) => [...group.values()]),
    ...[itemIconRules, creatureIconRules, tradeGoodRules, workRules]
      .flatMap(({ phrases }) => [...phrases.values()])
      .map(({ icon }) => icon),
    ...[...iconReference.records.values()].map(({ icon }) => icon),
    allGoodsIcon,
    anyWorkIcon,
    ...Object.values(tradeCategoryIcons).map(([icon]) => icon),
    ...['magic-swirl', 'hydra', 'aura'].map((name) => `${name}.svg`),
  ])
  // The credits are an entry like the emblems, so they go along into the single JSON asset, too.
  const files = new Map([['ATTRIBUTION.txt', credits]])
  for (const name of names) {
    // The set's keys have no ending: `hydra.svg` is looked up as `hydra`.
    const icon = icons[name.replace('.svg', '')]
    if (!icon) throw new Error(`The icon set has no "${name}".`)
    // `body` is only the inside of a drawing. As a file of its own it needs the `svg` element
    // around it, with the namespace.
    files.set(name, `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">${icon.body}</svg>`)
  }
  return files
}

/** Each emblem is a file of its own; devices keep them all as one, in place of almost a thousand requests. */
export const emblems = (): Plugin[] => [
  textFiles('icons/game-icons/', emblemFiles),
  {
    name: 'emblems-to-keep',
    generateBundle() {
      // `JSON.stringify` would turn a map into `{}`, so it becomes an object first.
      const source = JSON.stringify(Object.fromEntries(emblemFiles()))
      // With `name` instead of `fileName`, the bundler settles the final file name by its pattern
      // for assets.
      this.emitFile({ type: 'asset', name: 'emblems.json', source })
    },
  },
]
