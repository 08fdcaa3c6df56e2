import { afterAll, beforeAll } from 'vitest'
import { connectDatabase, type Database } from '../database/connect.ts'
import { readSettings } from '../settings.ts'
import { startTestServer, type TestServer } from './test-server.ts'

interface Running {
  server: TestServer
  /** Its database, for what no page may ask. */
  db: Database['db']
}

/** A server for all tests of a file or a group; it is there when the first of them begins. */
export function runTestServer(database?: string): Readonly<Running> {
  const running = {} as Running
  beforeAll(async () => {
    running.server = await startTestServer(database)
    running.db = (await connectDatabase(readSettings(running.server.settings).databaseUrl)).db
  })
  afterAll(async () => {
    await running.db.destroy()
    await running.server.close()
  })
  return running
}
