/*
 * Puts the server application behind Vite's development server as a middleware. A request to
 * `/api/` or `/_serverFn/` asks for the current application, which starts with the first such
 * request and is then shared; other requests go on to Vite.
 */
import { getRequestListener } from '@hono/node-server'
import type { Plugin, ViteDevServer } from 'vite'
import type * as ServerApp from '../server/app.ts'
import type * as ServerSettings from '../server/settings.ts'

/**
 * In development, the server's own application answers inside Vite: pages and API share one address. It starts again
 * whenever one of its files changes.
 */
export function apiInDev(): Plugin {
  let module: typeof ServerApp | undefined
  let running: Promise<ServerApp.RunningApp> | undefined

  async function currentApp(vite: ViteDevServer) {
    const latest = (await vite.ssrLoadModule('/server/app.ts')) as typeof ServerApp
    // Vite hands back the same module object until something it loaded has changed, so another
    // object means a restart.
    if (latest !== module || !running) {
      const previous = running
      module = latest
      // Set before anything is awaited: requests that come together share one start. The previous
      // application closes first.
      running = (async () => {
        await (await previous)?.close()
        const { readSettings } = (await vite.ssrLoadModule('/server/settings.ts')) as typeof ServerSettings
        return latest.startApp(readSettings(process.env))
      })()
    }
    return running
  }

  return {
    name: 'api-in-dev',
    apply: 'serve',
    configureServer(vite) {
      vite.middlewares.use((request, response, next) => {
        if (!/^\/(?:api|_serverFn)\//.test(request.url ?? '')) return next()
        currentApp(vite)
          .then(({ app }) => getRequestListener(app.fetch)(request, response))
          .catch(next)
      })
    },
  }
}
