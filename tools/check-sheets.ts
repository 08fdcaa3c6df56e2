import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * The house rule for style sheets: a sheet stays when its screen is left, so each of its selectors names something (a
 * class or a `data-` attribute) that only markup with this very sheet has. What it says then holds wherever it can apply,
 * whichever screens were open before.
 */
export function namesItsOwn(selector: string, isOwn: (name: string) => boolean): boolean {
  // An id is one element's own. § stands for a name of its own, from the innermost brackets outwards.
  let text = selector.replaceAll(/#[\w-]+|(?:\.|\[(?=data-))([\w-]+)/g, (_, name?: string) =>
    name === undefined || isOwn(name) ? '§' : '',
  )
  let before = ''
  while (text !== before) {
    before = text
    text = text.replaceAll(/:([\w-]+)\(([^()]*)\)/g, (_, kind: string, inner: string) =>
      kind !== 'not' && everyOneIsOwn(inner) ? '§' : '',
    )
  }
  return everyOneIsOwn(text)
}

const everyOneIsOwn = (selectors: string) => selectors.split(',').every((one) => one.includes('§'))

interface Module {
  /** What is there as soon as the module is. */
  with: string[]
  /** What it may load later. */
  later: string[]
  /** The classes and `data-` attributes in its markup; those that end in a dash go on with a value. */
  names: Set<string>
}

const texts = new RegExp(
  [
    /\b(data-[\w-]+)=/,
    /class\w*="([^"]*)"/,
    // With what stands in the braces of a template.
    /class\w*=\{((?:[^{}]|\{[^{}]*\})*)\}/,
    /class\w*: (.*)/,
    /classList\.\w+\((.*)\)/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gi',
)

function readModule(file: string): Module {
  const text = readFileSync(file, 'utf8')
  const paths = (pattern: RegExp) =>
    [...text.matchAll(pattern)].flatMap(([, path = '']) => {
      if (path.startsWith('#')) return join('src', path.slice(1))
      return path.startsWith('.') ? join(dirname(file), path) : []
    })
  const imports = paths(/^(?:import|export)\s(?!type\b)(?:[^'"]*?\sfrom\s)?'([^']+)'/gm)
  const later = paths(/\bimport\('([^']+)'\)/g)
  const names = new Set(
    [...text.matchAll(texts)].flatMap(
      (found) =>
        found
          .slice(1)
          .join(' ')
          .match(/[\w-]+/g) ?? [],
    ),
  )
  // The router loads a page when it is opened.
  return file.startsWith('src/app/routes/')
    ? { with: [], later: [...imports, ...later], names }
    : { with: imports, later, names }
}

/** The modules that may be on the screen without this sheet: those that can be reached past all that bring it. */
function modulesWithout(sheet: string, modules: Map<string, Module>): Module[] {
  const bringing = new Set([sheet])
  for (const one of bringing) for (const [file, module] of modules) if (module.with.includes(one)) bringing.add(file)
  const reached = new Set(['src/app/main.tsx'])
  const without: Module[] = []
  for (const file of reached) {
    const module = modules.get(file)
    if (!module || bringing.has(file)) continue
    without.push(module)
    for (const next of [...module.with, ...module.later]) reached.add(next)
  }
  return without
}

if (import.meta.main) {
  const files = globSync('src/**/*.{ts,tsx}', { exclude: ['src/model/**', '**/*.test.*'] })
  const modules = new Map(files.map((file) => [file, readModule(file)]))
  // What every screen has speaks of every screen.
  for (const sheet of globSync('src/**/*.css', { exclude: ['src/ui/**', 'src/shell/frame/frame.css'] })) {
    const foreign = new Set(modulesWithout(sheet, modules).flatMap(({ names }) => [...names]))
    const isOwn = (name: string) =>
      !foreign.has(name) &&
      !name.split('-').some((_, at, parts) => at > 0 && foreign.has(`${parts.slice(0, at).join('-')}-`))
    const styles = readFileSync(sheet, 'utf8').replaceAll(/\/\*[^]*?\*\//g, '')
    for (const [, head = ''] of styles.matchAll(/([^{};]+)\{/g)) {
      const selector = head.trim()
      // Rules inside others, steps of an animation
      if (/^(@|&|>|from\b|to\b|\d)/.test(selector) || namesItsOwn(selector, isOwn)) continue
      console.log(`${sheet}: others without this sheet wear all that this selector names:\n  ${selector}`)
      process.exitCode = 1
    }
  }
}
