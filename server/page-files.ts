import { isPublicPage, withoutLastSlash } from '#contract/pages.ts'

interface BuiltFile {
  file: string
  imports?: string[]
  css?: string[]
}

/**
 * Names the files of a page of the website, for its head. The browser asks for all of them at once then; otherwise each
 * would wait for the one that needs it, and a first visitor on a slow connection for them all.
 */
export function readPageFiles(manifest: string): (path: string) => string {
  const built = JSON.parse(manifest) as Record<string, BuiltFile>
  const collect = (name: string, found: Set<BuiltFile>) => {
    const entry = built[name]
    // The shell has the first script already.
    if (!entry || name === 'index.html' || found.has(entry)) return
    found.add(entry)
    for (const needed of entry.imports ?? []) collect(needed, found)
  }
  return (path) => {
    if (!isPublicPage(path)) return ''
    const route = `src/app/routes${withoutLastSlash(path)}`
    const found = new Set<BuiltFile>()
    for (const name of [
      'src/app/start-app.tsx',
      ...['', '.index'].map((end) => `${route}${end}.tsx?tsr-split=component`),
    ])
      collect(name, found)
    const files = [...found]
    const styles = new Set(files.flatMap(({ css = [] }) => css))
    return [
      ...Array.from(styles, (file) => `<link rel="stylesheet" crossorigin href="/${file}">`),
      ...files.map(({ file }) => `<link rel="modulepreload" crossorigin href="/${file}">`),
    ].join('')
  }
}
