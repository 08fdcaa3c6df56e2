import { createServer, type Plugin } from 'vite'
import type { landingMarkup } from '#app/landing-markup.tsx'

/**
 * Draws the website's first page while building, for the server to write into it: whoever visits for the first time reads
 * before any script is there.
 */
export function landingPage(): Plugin {
  let configFile: string | undefined
  return {
    name: 'landing-page',
    apply: 'build',
    configResolved(config) {
      configFile = config.configFile
    },
    async generateBundle() {
      const server = await createServer({
        configFile,
        logLevel: 'warn',
        appType: 'custom',
        server: { middlewareMode: true, hmr: false, ws: false, watch: null },
        optimizeDeps: { noDiscovery: true },
      })
      try {
        const drawing = (await server.ssrLoadModule('/src/app/landing-markup.tsx')) as {
          landingMarkup: typeof landingMarkup
        }
        const source = await drawing.landingMarkup()
        if (source.includes('"/src/'))
          throw new Error('The first page shows a file that has another name once it is built.')
        this.emitFile({ type: 'asset', fileName: '.vite/landing.html', source })
      } finally {
        await server.close()
      }
    },
  }
}
