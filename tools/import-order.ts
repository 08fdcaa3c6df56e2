import { dirname, relative, resolve } from 'node:path'

/**
 * The house rule for imports: a folder uses only the folders above it in its list.
 * ARCHITECTURE.md says what each folder is for.
 */
const project = resolve(import.meta.dirname, '..')

const floors: Record<string, readonly string[]> = {
  src: [
    'model',
    'contract',
    'platform',
    'storage',
    'rooms',
    'ledger',
    'ui',
    'shell',
    'site',
    'party',
    'share',
    'treasure',
    'market',
    'maps',
    'tabletop',
    'encounters',
    'world',
    'trade',
    'estates',
    'desk',
    'library',
    'community',
    'monitor',
    'staff',
    'account',
    'app',
  ],
  'src/model': ['base', 'records', 'rules', 'checks', 'view', 'commands', 'engine', 'testing'],
}

/** Says what is wrong with an import between two project files (paths from the project's root), if anything is. */
export function importFault(from: string, to: string): string | undefined {
  // A test may bring together whatever it needs.
  if (/\.(test|journey)\.tsx?$/.test(from)) return undefined
  if (to.startsWith('server/') && from.startsWith('src/'))
    return 'The client reaches the server through src/contract/ only.'
  if (from.startsWith('server/') && to.startsWith('src/') && !/^src\/(model|contract)\//.test(to))
    return 'Of src/, the server imports only model/ and contract/.'
  for (const [parent, order] of Object.entries(floors)) {
    if (!from.startsWith(`${parent}/`) || !to.startsWith(`${parent}/`)) continue
    const [fromFolder = '', toFolder = ''] = [from, to].map((path) => path.slice(parent.length + 1).split('/')[0])
    if (fromFolder === toFolder) continue
    const [fromFloor, toFloor] = [order.indexOf(fromFolder), order.indexOf(toFolder)]
    // Files that stand beside the folders (an entry module) may use them all, and nothing may use those files.
    if (fromFloor < 0) continue
    if (toFloor < 0) return `${parent}/${toFolder} has no place in the order of folders (tools/import-order.ts).`
    if (toFloor > fromFloor) return `${parent}/${fromFolder} stands above ${parent}/${toFolder} and must not import it.`
  }
  return undefined
}

/** How a file has to name another one of `src/`: between top folders from the root, so that either may be moved. */
export function importSpecifier(from: string, to: string): string {
  const topFolder = (path: string) => path.split('/').slice(0, 2).join('/')
  if (topFolder(from) !== topFolder(to)) return to.replace(/^src\//, '#')
  const path = relative(dirname(from), to)
  return path.startsWith('.') ? path : `./${path}`
}

/** The project path an import names, or undefined for a package. */
function importTarget(fromFile: string, specifier: string): string | undefined {
  if (specifier.startsWith('#')) return `src/${specifier.slice(1)}`
  if (specifier.startsWith('.')) return relative(project, resolve(dirname(fromFile), specifier))
  return undefined
}

interface ImportNode {
  /** A dynamic import can name anything; only a text can be checked. */
  source: { value?: unknown } | null
}

interface Fixer {
  replaceText(node: unknown, text: string): unknown
}

interface RuleContext {
  filename: string
  report(fault: { node: unknown; message: string; fix?: (fixer: Fixer) => unknown }): void
}

export default {
  meta: { name: 'house' },
  rules: {
    'import-order': {
      meta: { fixable: 'code' },
      create(context: RuleContext) {
        const file = relative(project, context.filename)
        const check = ({ source }: ImportNode) => {
          const specifier = source?.value
          if (typeof specifier !== 'string') return
          const target = importTarget(context.filename, specifier)
          if (!target) return
          const fault = importFault(file, target)
          if (fault) context.report({ node: source, message: fault })
          const named = target.startsWith('src/') ? importSpecifier(file, target) : specifier
          if (named !== specifier)
            context.report({
              node: source,
              message: `Import it as ${named}.`,
              fix: (fixer) => fixer.replaceText(source, `'${named}'`),
            })
        }
        return {
          ImportDeclaration: check,
          ImportExpression: check,
          ExportNamedDeclaration: check,
          ExportAllDeclaration: check,
        }
      },
    },
  },
}
