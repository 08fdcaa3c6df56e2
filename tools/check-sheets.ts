import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/**
 * The first house rule for style sheets: a layout changes where so many letters fit. Browsers let people choose how large
 * text is, and only `rem` grows with it.
 */
const inPixels = /@(?:media|container)\b[^{}]*\dpx\b[^{}]*/g

/**
 * The second one: a sheet stays when its screen is left, so each of its selectors names something (a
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

/**
 * The third one: where a gradient repeats itself, Firefox draws mixed colours as bands many times as wide, and WebKit every
 * line the wider the longer the gradient is. A plain gradient or a picture that has a size repeats as well.
 */
const repeatingGradient = /repeating-[\w-]+(?=\()/g

interface Module {
  /** What is there as soon as the module is. */
  with: string[]
  /** What it may load later. */
  later: string[]
  /** The classes and `data-` attributes in its markup, apart from those that end in a value: `badge--${tone}`. */
  names: string[]
}

function readModule(file: string): Module {
  const text = readFileSync(file, 'utf8')
  const paths = (pattern: RegExp) =>
    [...text.matchAll(pattern)].flatMap(([, path = '']) => {
      if (path.startsWith('#')) return join('src', path.slice(1))
      return path.startsWith('.') ? join(dirname(file), path) : []
    })
  const imports = paths(/^(?:import|export)\s(?!type\b)(?:[^'"]*?\sfrom\s)?'([^']+)'/gm)
  const later = paths(/\bimport\('([^']+)'\)/g)
  // `className="card"`, `className={clsx('card', isOpen && 'is-open')}`, `className: 'card'`, `classList.add('card')`
  const classes = [...text.matchAll(/class\w*(?:=("[^"]*"|\{(?:[^{}]|\{[^{}]*\})*\})|(?:: |\.\w+\()(.*))/gi)]
    .map(([, value, line]) => value ?? line ?? '')
    .flatMap((value) => [...value.matchAll(/(['"`])([^]*?)\1/g)].flatMap(([, , names = '']) => names.split(/\s+/)))
  const names = [...classes, ...[...text.matchAll(/\b(data-[\w-]+)=/g)].map(([, name = '']) => name)]
  // The router loads a page when it is opened.
  return file.startsWith('src/app/routes/')
    ? { with: [], later: [...imports, ...later], names }
    : { with: imports, later, names }
}

/** The modules that may be on the screen without this sheet: those that can be reached past all that bring it. */
function modulesWithout(sheet: string, modules: Map<string, Module>): string[] {
  const bringing = new Set([sheet])
  for (const one of bringing) for (const [file, module] of modules) if (module.with.includes(one)) bringing.add(file)
  const reached = new Set(['src/app/main.tsx', ...globSync('src/app/routes/*')])
  for (const file of reached) {
    const { with: imports = [], later = [] } = modules.get(file) ?? {}
    if (!bringing.has(file)) for (const next of [...imports, ...later]) reached.add(next)
  }
  return [...reached].filter((file) => modules.has(file) && !bringing.has(file))
}

if (import.meta.main) {
  for (const sheet of globSync('src/**/*.css')) {
    const styles = readFileSync(sheet, 'utf8')
    for (const [condition] of styles.matchAll(inPixels)) {
      console.log(`${sheet}: ask for this size in rem:\n  ${condition}`)
      process.exitCode = 1
    }
    for (const [gradient] of styles.matchAll(repeatingGradient)) {
      console.log(`${sheet}: browsers differ in this; repeat a plain gradient by its size:\n  ${gradient}`)
      process.exitCode = 1
    }
  }
  const files = globSync('src/**/*.{ts,tsx}', { exclude: ['src/model/**', '**/*.test.*'] })
  const modules = new Map(files.map((file) => [file, readModule(file)]))
  // What every screen has speaks of every screen.
  for (const sheet of globSync('src/**/*.css', { exclude: ['src/ui/**', 'src/shell/frame/frame.css'] })) {
    const others = new Map<string, string>()
    for (const file of modulesWithout(sheet, modules))
      for (const name of modules.get(file)?.names ?? []) others.set(name, file)
    const styles = readFileSync(sheet, 'utf8').replaceAll(/\/\*[^]*?\*\//g, '')
    for (const [, head = ''] of styles.matchAll(/([^{};]+)\{/g)) {
      const selector = head.trim()
      const met: string[] = []
      const isOwn = (name: string) => {
        const file = others.get(name)
        if (file) met.push(`  .${name}: ${file}`)
        return !file
      }
      // Rules inside others, steps of an animation
      if (/^(@|&|>|from\b|to\b|\d)/.test(selector) || namesItsOwn(selector, isOwn)) continue
      console.log(`${sheet}: others have this, too, without the sheet:\n  ${selector}\n${met.join('\n')}`)
      process.exitCode = 1
    }
  }
}
