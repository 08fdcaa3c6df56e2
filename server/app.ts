import { Hono } from 'hono'
import { secureHeaders } from 'hono/secure-headers'
import { connectDatabase } from './database/connect.ts'
import { migrateDatabase } from './database/migrate.ts'
import { readServerSecret } from './secret.ts'
import { serverFunctions } from './server-functions.ts'
import type { Settings } from './settings.ts'

export interface RunningApp {
  app: Hono
  close(): Promise<void>
}

/** Everything that the server answers but the pages themselves: the same application in development and production. */
export async function startApp(settings: Settings): Promise<RunningApp> {
  await readServerSecret(settings.dataFolder)
  const { db } = await connectDatabase(settings.databaseUrl)
  await migrateDatabase(db)

  const app = new Hono()
  app.use(secureHeaders({ xFrameOptions: false, strictTransportSecurity: false }))
  app.route('/', await serverFunctions({}))
  app.all('/api/*', (context) => context.json({ error: 'There is nothing at this address.' }, 404))
  app.onError((error, context) => {
    console.error('A request failed.', error)
    return context.json({ error: 'The server could not do this. Try again in a moment.' }, 500)
  })
  return { app, close: () => db.destroy() }
}
