import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { textFiles } from './text-files.ts'

const project = join(import.meta.dirname, '..')

interface PackageFile {
  name: string
  version: string
  license?: string
  dependencies?: Record<string, string>
}

const readPackage = (folder: string) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as PackageFile

/** Where a package finds another one: beside it, or further up. */
function folderOf(name: string, from: string): string | undefined {
  for (let folder = from; folder.startsWith(project); folder = dirname(folder)) {
    const candidate = join(folder, 'node_modules', name)
    if (globSync(join(candidate, 'package.json')).length > 0) return candidate
  }
  return undefined
}

/** The folders of everything that the application or its server runs, and of what that needs in turn. */
function shippedPackages(from = project, found = new Set<string>()): ReadonlySet<string> {
  for (const name of Object.keys(readPackage(from).dependencies ?? {})) {
    const folder = folderOf(name, from)
    if (!folder || found.has(folder)) continue
    found.add(folder)
    shippedPackages(folder, found)
  }
  return found
}

/** Their licenses ask that their text goes wherever the work goes. Packages with the same text share it. */
export function licenseFiles(): ReadonlyMap<string, string> {
  const packages = new Map<string, string[]>()
  for (const folder of [...shippedPackages()].toSorted()) {
    const { name, version, license = 'see its text' } = readPackage(folder)
    const files = globSync('{,codec/,wasm/}{LICEN[CS]E,licen[cs]e}*', { cwd: folder }).toSorted()
    const text = files.map((file) => readFileSync(join(folder, file), 'utf8').trim()).join('\n\n')
    packages.set(text, [...(packages.get(text) ?? []), `${name} ${version} (${license})`])
  }
  const parts = [...packages].map(([text, names]) => [...names, '', text].join('\n').trim())
  return new Map([['libraries.txt', `${parts.join(`\n\n${'-'.repeat(80)}\n\n`)}\n`]])
}

export const licenses = () => textFiles('licenses/', licenseFiles)
