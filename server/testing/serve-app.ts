import { beginFirstWorkers } from '../workers/first-workers.ts'

/** A server of its own process, without pages: a test can kill it. It says at which port it listens. */
beginFirstWorkers()
const { createAdaptorServer } = await import('@hono/node-server')
const { startApp } = await import('../app.ts')
const { listen } = await import('../limit-connections.ts')
const { readSettings } = await import('../settings.ts')
const settings = readSettings(process.env)
const { app } = await startApp(settings, undefined, { hasWorkers: true })
const server = createAdaptorServer({ fetch: app.fetch, hostname: settings.host })
listen(server, { ...settings, port: 0 }, ({ port }) => console.log(port))
