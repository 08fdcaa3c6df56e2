import { closeSync, mkdirSync, openSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import {
  CompiledQuery,
  type DatabaseConnection,
  Kysely,
  PostgresDialect,
  SqliteDialect,
  type SqliteDialectConfig,
} from 'kysely'
import { reportFault } from '../report-fault.ts'
import { counted } from '../thread-time.ts'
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
    const pool = new pg.Pool({ connectionString: url })
    // A database that restarts closes its connections. The pool opens others by itself, but an error that nobody listens
    // to would end the server: the pool's for an idle connection, its own for one in use, whose query fails as well.
    pool.on('error', (error) => reportFault('The database closed a connection', error))
    pool.on('connect', (client) => client.on('error', () => {}))
    return { db: new Kysely({ dialect: new PostgresDialect({ pool }) }), type: 'postgres' }
  }
  const { default: Sqlite } = await import('better-sqlite3')
  const file = url.replace(/^file:/, '')
  if (file !== ':memory:') createForOwner(file)
  const sqlite = new Sqlite(file)
  sqlite.pragma('journal_mode = WAL')
  sqlite.pragma('synchronous = FULL')
  sqlite.pragma('foreign_keys = ON')
  // Its own one leaves every letter beyond A to Z as it is.
  sqlite.function('lower', { deterministic: true }, (text) => (typeof text === 'string' ? text.toLowerCase() : text))
  // It would wait for others who write by stopping this whole process.
  sqlite.pragma('busy_timeout = 0')
  const takeInLog = () => {
    try {
      if (!sqlite.inTransaction) sqlite.pragma('wal_checkpoint')
    } catch (error) {
      // A full disk, for one: the log still has everything.
      reportFault('The database could not take in its log', error)
    }
  }
  const checkpoints = setInterval(takeInLog, betweenCheckpoints)
  checkpoints.unref()
  const close = () => {
    clearInterval(checkpoints)
    takeInLog()
  }
  const dialect = new EmbeddedDialect({ database: sqlite, onCreateConnection: waitForOthers }, close)
  return { db: new Kysely({ dialect }), type: 'sqlite' }
}

/**
 * SQLite writes into a log beside the file, and would leave a small campaign there for as long as the server runs. Whoever
 * copies the file alone must not find it empty.
 */
const betweenCheckpoints = 60_000

/** How long a statement waits while another process writes, and how often it looks. */
const longestWait = 5000
const betweenTries = 5

/**
 * Ends a turn of somebody who writes much, piece by piece: without a pause, nobody who waits would find the file free. In
 * a transaction it stays locked, whatever we do.
 */
export async function letOthersWrite(db: Kysely<Schema>): Promise<void> {
  if (!db.isTransaction) await pause(2 * betweenTries)
}

/** A statement that found the file locked has done nothing yet: it is tried again, and the server goes on meanwhile. */
async function waitForOthers(connection: DatabaseConnection): Promise<void> {
  const execute = connection.executeQuery.bind(connection)
  connection.executeQuery = async (...query) => {
    const until = performance.now() + longestWait
    for (;;) {
      try {
        return await counted(async () => execute(...query))
      } catch (error) {
        const isLocked = error instanceof Error && 'code' in error && error.code === 'SQLITE_BUSY'
        if (!isLocked || performance.now() > until) throw error
        await pause(betweenTries)
      }
    }
  }
}

/**
 * The work on whole campaigns has connections of its own to the same file. A transaction that reads first and writes later
 * would fail at once when one of them wrote in between: so each takes its turn to write as it begins.
 */
class EmbeddedDialect extends SqliteDialect {
  readonly #beforeClosing: () => void

  constructor(config: SqliteDialectConfig, beforeClosing: () => void) {
    super(config)
    this.#beforeClosing = beforeClosing
  }

  override createDriver() {
    const driver = super.createDriver()
    const destroy = driver.destroy.bind(driver)
    driver.destroy = () => {
      this.#beforeClosing()
      return destroy()
    }
    driver.beginTransaction = async (connection, { isolationLevel }) => {
      // One that wants to see a single state only reads, and nobody waits for it.
      const begin = isolationLevel === 'repeatable read' ? 'begin' : 'begin immediate'
      await connection.executeQuery(CompiledQuery.raw(begin))
    }
    return driver
  }
}

/** Whoever else has an account on this machine must not read it; the files that SQLite puts beside it follow its rights. */
function createForOwner(file: string): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  closeSync(openSync(file, 'a', 0o600))
}
