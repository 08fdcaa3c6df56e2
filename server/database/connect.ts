import { Kysely, PostgresDialect } from 'kysely'
import { reportFault } from '../report-fault.ts'
import { SettingFault } from '../settings.ts'
import type { Schema } from './schema.ts'

export interface Database {
  db: Kysely<Schema>
  type: 'sqlite' | 'postgres'
}

/** Opens the database that the address names: `file:` is embedded, `postgres:` any server that speaks its protocol. */
export async function connectDatabase(url: string): Promise<Database> {
  if (/^postgres(?:ql)?:/.test(url)) {
    const { default: pg } = await import('pg')
    // Whole numbers of eight bytes arrive as text by default; our counters and times stay exact in a number.
    pg.types.setTypeParser(20, Number)
    assertReadable(url, (connectionString) => new pg.Client({ connectionString }))
    // Whoever waits for an answer from a machine that lost its power would wait for ever.
    const pool = new pg.Pool({ connectionString: url, keepAlive: true, keepAliveInitialDelayMillis: 10_000 })
    // A database that restarts closes its connections. The pool opens others by itself, but an error that nobody listens
    // to would end the server: the pool's for an idle connection, its own for one in use, whose query fails as well.
    pool.on('error', (error) => reportFault('The database closed a connection', error))
    pool.on('connect', (client) => client.on('error', () => {}))
    return { db: new Kysely({ dialect: new PostgresDialect({ pool }) }), type: 'postgres' }
  }
  const { openEmbedded } = await import('./embedded.ts')
  return { db: openEmbedded(url.replace(/^file:/, '')), type: 'sqlite' }
}

/** What follows a # would be left out in silence, and the driver's own error has the password in it. */
function assertReadable(url: string, read: (url: string) => unknown): void {
  try {
    if (!url.includes('#')) return void read(url)
  } catch {}
  throw new SettingFault(
    'The setting DATABASE_URL must be an address such as postgres://user:password@host/database. In a password, write # as %23, / as %2F, ? as %3F, @ as %40 and % as %25.',
  )
}
