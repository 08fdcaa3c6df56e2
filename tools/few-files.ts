import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

interface Moment {
  name: string
  /** The modules that load then; what they import comes with them. Each pattern has to find some. */
  begins: readonly RegExp[]
  /** Hardly anybody comes later without it: who else needs it makes no difference then. */
  stays?: true
  /** Its pages differ so much that what only they need remains in files of their own. */
  apart?: true
}

const modules = (...paths: string[]) => paths.map((path) => new RegExp(`/src/${path}`))
/** What routes load when they are opened. */
const routes = (...names: string[]) => names.map((name) => new RegExp(`/src/app/routes/${name}\\b.*\\?tsr-split`))

const moments: readonly Moment[] = [
  { name: 'opening', begins: modules('app/main.tsx'), stays: true },
  // Before the application, whose file starts it: the display must not.
  { name: 'display', begins: modules('app/start-display.tsx') },
  { name: 'application', begins: modules('app/start-app.tsx'), stays: true },
  { name: 'website', begins: modules('site/'), apart: true },
  { name: 'community', begins: modules('community/'), apart: true },
  {
    name: 'campaign',
    begins: [...modules('app/campaign-providers.tsx', 'desk/home-page.tsx'), ...routes('index')],
    stays: true,
  },
  {
    name: 'dialogs',
    begins: modules('ui/(controls|dialogs|menus|money)/', 'shell/drafts/', 'shell/panes/split-layout-controls.tsx'),
    stays: true,
  },
  { name: 'engine', begins: modules('ledger/engine-parts.ts') },
  {
    name: 'later',
    begins: modules(
      'app/review-cards.ts',
      'desk/dm/',
      'desk/overview/',
      'desk/music/music-controller.tsx',
      'encounters/journal/play-sessions.tsx',
      'ledger/ledger-actions.ts',
      'storage/ops/device-encounters.ts',
      'ui/icons/reference/icon-reference.ts',
    ),
  },
  { name: 'party', begins: routes('party', 'characters', 'share', 'encounters', 'maps'), apart: true },
  { name: 'market', begins: routes('market', 'shop', 'catalog'), apart: true },
  {
    name: 'books',
    begins: routes('books', 'book', 'read', 'library', 'favorites', 'features', 'settings'),
    apart: true,
  },
]

/**
 * Left alone, the bundler makes a file for each set of the 300 dynamic imports that need the same modules: the Desk came
 * in 330 files, most below 1 kB. Here only the moments above count, and modules that the same ones need share a file.
 *
 * Two files never need each other: what a module imports is needed by at least the same moments. Whatever loads at
 * another moment than it says here costs a few more files, and works all the same.
 */
export function fewFiles(): Plugin {
  const files = new Map<string, string>()
  return {
    name: 'few-files',
    apply: 'build',
    config: () => ({
      build: {
        rolldownOptions: {
          preserveEntrySignatures: 'allow-extension',
          output: {
            codeSplitting: {
              groups: [
                { name: (id) => files.get(id) ?? null, debugName: 'moments', includeDependenciesRecursively: false },
              ],
            },
          },
        },
      },
    }),
    transform: {
      filter: { code: /from ['"]lucide-react['"]|processJSONSchema = / },
      handler: (code) => ({ code: leanValidator(importIconsAlone(code)), map: null }),
    },
    buildEnd(fault) {
      if (fault) return
      const ids = [...this.getModuleIds()]
      // Journeys build single modules, too.
      const isWhole = ids.some((id) => id.includes('/src/app/'))
      const loaded = moments.map((moment) => {
        const found = new Set<string>()
        for (const begin of moment.begins) {
          const begun = ids.filter((id) => begin.test(id))
          // A file that moved would quietly load in dozens of pieces again.
          if (isWhole && begun.length === 0) this.error(`tools/few-files.ts: ${begin} finds no module any more.`)
          for (const id of begun) found.add(id)
        }
        for (const id of found) for (const needed of this.getModuleInfo(id)?.importedIds ?? []) found.add(needed)
        return { ...moment, found }
      })
      // What other pages share with a campaign is little, and would be in ten files of its own.
      const foundBy = Object.fromEntries(loaded.map(({ name, found }) => [name, found]))
      for (const [pages, home] of [
        ['website', 'application'],
        ['community', 'campaign'],
      ] as const)
        for (const id of foundBy[pages] ?? []) if (foundBy.campaign?.has(id)) foundBy[home]?.add(id)
      // What only the display shares with a campaign is 1 kB: a file of its own costs every campaign half as much again.
      for (const id of foundBy.display ?? []) if (foundBy.campaign?.has(id)) foundBy.community?.add(id)
      for (const id of ids) {
        const needed = loaded.filter(({ found }) => found.has(id))
        const last = needed.findIndex(({ stays }) => stays)
        const counted = last < 0 ? needed : needed.slice(0, last + 1)
        if (counted.some(({ apart }) => !apart)) files.set(id, counted.map(({ name }) => name).join('-'))
      }
    },
  }
}

const iconList = readFileSync(
  new URL('../node_modules/lucide-react/dist/esm/lucide-react.mjs', import.meta.url),
  'utf8',
)
const iconFiles = new Map(
  Array.from(iconList.matchAll(/export \{ (.*) \} from '\.\/icons\/(.*)\.mjs'/g), ([, names = '', file = '']) =>
    names.split(', ').map((name) => [name.replace('default as ', ''), file] as const),
  ).flat(),
)

/** Through the list of all icons, whoever shows one would seem to need every other. */
function importIconsAlone(code: string): string {
  return code.replace(/import \{([^}]*)\} from ['"]lucide-react['"]/g, (_, names: string) =>
    Array.from(
      names.matchAll(/(\w+)(?: as (\w+))?/g),
      ([, name = '', local = name]) => `import ${local} from 'lucide-react/icons/${iconFiles.get(name)}'`,
    ).join(';'),
  )
}

/**
 * What the validator can do besides would come with every campaign: describe schemas, compile them, speak English
 * (`model/base/schema.ts` does without), and what it calls deprecated, which lint refuses.
 */
function leanValidator(code: string): string {
  return code
    .replace(
      /inst\._zod\.processJSONSchema = .*(?=;$)|create(?:Standard|To)JSONSchemaMethod\(this, .*?\)|core\.config\(en\(\)\)/gm,
      'undefined',
    )
    .replace('core.$ZodObjectJIT.init', 'core.$ZodObject.init')
    .replace(/email\(params\) \{\s+return this\.[^]*?duration\(params\) \{[^}]*\},/, '')
}
