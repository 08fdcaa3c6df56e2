import { createAdaptorServer } from '@hono/node-server'
import { startApp } from '../app.ts'
import { listen } from '../limit-connections.ts'
import { readSettings } from '../settings.ts'

/** A server of its own process, without pages: a test can kill it. It says at which port it listens. */
const settings = readSettings(process.env)
const { app } = await startApp(settings, undefined, { hasWorkers: true })
const server = createAdaptorServer({ fetch: app.fetch, hostname: settings.host })
listen(server, { ...settings, port: 0 }, ({ port }) => console.log(port))
