/*
 * Gives the texts of one function two ways out: the development server answers from a map made
 * once when it is set up, while a build calls the function anew and emits each entry as an asset.
 */
import type { Plugin } from 'vite'

const types: Partial<Record<string, string>> = {
  svg: 'image/svg+xml',
  json: 'application/json',
  csv: 'text/csv; charset=utf-8',
}

/** Serves files that are made out of code in development, and puts them among the built ones. */
export function textFiles(folder: string, make: () => ReadonlyMap<string, string>): Plugin {
  return {
    name: `text-files-${folder}`,
    configureServer(server) {
      const files = make()
      server.middlewares.use(`/${folder}`, (request, response, next) => {
        const name = request.url?.split('?')[0]?.replace(/^\//, '') ?? ''
        const file = files.get(name)
        if (file === undefined) return next()
        response.setHeader('Content-Type', types[name.split('.').at(-1) ?? ''] ?? 'text/plain')
        response.end(file)
      })
    },
    generateBundle() {
      // No slash is put between the two: "data/" and "a.csv" give "data/a.csv".
      for (const [name, source] of make()) this.emitFile({ type: 'asset', fileName: folder + name, source })
    },
  }
}
