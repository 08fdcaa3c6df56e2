import { setTimeout } from 'node:timers/promises'
import { Kysely, PostgresDialect, sql } from 'kysely'
import { faultSentence } from '../fault-sentence.ts'
import { reportFault } from '../report-fault.ts'
import { SettingFault } from '../settings.ts'
import { playingWorkers } from '../workers/first-workers.ts'
import type { Schema } from './schema.ts'

export interface Database {
  db: Kysely<Schema>
  type: 'sqlite' | 'postgres'
}

/**
 * PostgreSQL lets in a hundred, and refuses everybody else. So that three servers find room there, the processes of one share
 * thirty: those that play, the patient one and the server itself.
 */
const mostConnections = Math.ceil(30 / (playingWorkers + 2))

/** Opens the database that the address names: `file:` is embedded, `postgres:` any server that speaks its protocol. */
export async function connectDatabase(url: string): Promise<Database> {
  if (/^postgres(?:ql)?:/.test(url)) {
    const { default: pg } = await import('pg')
    // Whole numbers of eight bytes arrive as text by default; our counters and times stay exact in a number.
    pg.types.setTypeParser(20, Number)
    assertReadable(url, (connectionString) => new pg.Client({ connectionString }))
    // Whoever waits for an answer from a machine that lost its power would wait for ever.
    const patience = { keepAlive: true, keepAliveInitialDelayMillis: 10_000 }
    const pool = new pg.Pool({ connectionString: url, max: mostConnections, ...patience })
    // A database that restarts closes its connections. The pool opens others by itself, but an error that nobody listens
    // to would end the server: the pool's for an idle connection, its own for one in use, whose query fails as well.
    pool.on('error', (error) => reportFault('The database closed a connection', error))
    pool.on('connect', (client) => client.on('error', () => {}))
    return { db: new Kysely({ dialect: new PostgresDialect({ pool }) }), type: 'postgres' }
  }
  const { openEmbedded } = await import('./embedded.ts')
  return { db: openEmbedded(url.replace(/^file:/, '')), type: 'sqlite' }
}

/** Messages that stand in a wrong order by so much would be noticed. */
const mostApart = 5000

/**
 * Tells of a clock that goes wrong. What several servers write is put in order by their times: an answer would stand above its
 * question, and whoever has read the question would never hear of it.
 */
export async function compareClocks({ db, type }: Database): Promise<void> {
  if (type !== 'postgres') return
  const askedAt = Date.now()
  const { rows } = await sql<{ now: Date }>`select clock_timestamp() as "now"`.execute(db)
  const told = Number(rows[0]?.now)
  // However long the answer took, it was right in between.
  const ahead = Math.max(askedAt - told, 0) + Math.min(Date.now() - told, 0)
  if (Math.abs(ahead) < mostApart) return
  const apart = `${Math.round(Math.abs(ahead) / 1000)} seconds ${ahead > 0 ? 'ahead of' : 'behind'}`
  console.error(
    `The clock of this machine is ${apart} the database’s. Let a time server set both: people miss messages otherwise.`,
  )
}

/**
 * PostgreSQL makes databases for other texts on a machine without a language: people couldn't sign up with their names, or
 * nobody would find them. One that is in use already goes on.
 */
export async function assertUnicode({ db, type }: Database): Promise<void> {
  if (type !== 'postgres') return
  const { rows } = await sql<{ server_encoding: string }>`show server_encoding`.execute(db)
  const encoding = rows[0]?.server_encoding
  if (encoding === 'UTF8') return
  const sentence = `The database in DATABASE_URL is made for ${encoding}, and can't keep or find every name. Make another one with: createdb -E UTF8 --locale=C.UTF-8 -T template0 -O USER NAME`
  if ((await db.introspection.getTables()).length === 0) throw new SettingFault(sentence)
  console.error(`${sentence}, and restore a backup of this one there.`)
}

/** Nobody listens there yet, or who does is still starting. */
const isNotReady = (error: unknown) =>
  error instanceof Error && 'code' in error && ['ECONNREFUSED', '57P03'].includes(String(error.code))

/**
 * Waits for a database that isn't up yet: a machine starts all its servers at once, and nobody is there to start this one
 * again.
 */
export async function awaitDatabase<S>(db: Kysely<S>): Promise<void> {
  for (let isTold = false; ; isTold = true)
    try {
      await sql`select 1`.execute(db)
      return
    } catch (error) {
      if (!isNotReady(error)) throw error
      if (!isTold) console.error(`${faultSentence(error)} Until then, this server waits.`)
      await setTimeout(1000)
    }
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
