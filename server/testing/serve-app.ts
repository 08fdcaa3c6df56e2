import { serve } from '@hono/node-server'
import { startApp } from '../app.ts'
import { limitConnections } from '../limit-connections.ts'
import { readSettings } from '../settings.ts'

/** A server of its own process, without pages: a test can kill it. It says at which port it listens. */
const settings = readSettings(process.env)
const { app } = await startApp(settings, undefined, { hasWorkers: true })
const server = serve({ fetch: app.fetch, port: 0, hostname: settings.host }, ({ port }) => console.log(port))
limitConnections(server, settings.trustedProxies)
