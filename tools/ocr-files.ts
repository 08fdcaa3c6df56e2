import { createReadStream, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Plugin } from 'vite'

/** Browsers keep these files for good: another version of the engine needs another folder. */
const folder = 'ocr/v7/'

const { resolve } = createRequire(import.meta.url)

/** What recognises text in pictures. The engine looks for its files by these names, and takes the core that a device can run. */
const files = new Map([
  ['LICENSE.txt', resolve('tesseract.js-core/LICENSE')],
  ['worker.min.js', resolve('tesseract.js/dist/worker.min.js')],
  ['eng.traineddata.gz', resolve('@tesseract.js-data/eng/4.0.0_best_int/eng.traineddata.gz')],
  ...['', '-simd', '-relaxedsimd'].map((kind): [string, string] => {
    const name = `tesseract-core${kind}-lstm.wasm.js`
    return [name, resolve(`tesseract.js-core/${name}`)]
  }),
])

/** Serves the engine in development, and puts it among the built files. */
export function ocrFiles(): Plugin {
  return {
    name: 'ocr-files',
    configureServer(server) {
      server.middlewares.use(`/${folder}`, (request, response, next) => {
        const name = request.url?.split('?')[0]?.replace(/^\//, '') ?? ''
        const path = files.get(name)
        if (!path) return next()
        response.setHeader('Content-Type', name.endsWith('.js') ? 'text/javascript' : 'application/octet-stream')
        createReadStream(path).pipe(response)
      })
    },
    generateBundle() {
      for (const [name, path] of files)
        this.emitFile({ type: 'asset', fileName: folder + name, source: readFileSync(path) })
    },
  }
}
