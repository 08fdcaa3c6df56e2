import { closeSync, openSync } from 'node:fs'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import Sqlite from 'better-sqlite3'
import {
  CompiledQuery,
  type DatabaseConnection,
  type Driver,
  Kysely,
  SelectQueryNode,
  SqliteAdapter,
  SqliteDialect,
  SqliteDriver,
  type TransactionSettings,
} from 'kysely'
import { plainText } from '#model/base/search.ts'
import { makeFolder } from '../make-folder.ts'
import { reportFault } from '../report-fault.ts'
import { counted } from '../thread-time.ts'
import { betweenTries } from './let-others-write.ts'
import type { Schema } from './schema.ts'

/*
 * The embedded database. One process at a time writes to the file, and may take long for a large campaign; everybody can
 * read meanwhile. So what writes takes turns on a connection of its own, and whoever only reads waits for nobody.
 */

/**
 * SQLite writes into a log beside the file, and would leave a small campaign there for as long as the server runs. Whoever
 * copies the file alone must not find it empty.
 */
const betweenCheckpoints = 60_000

/** How long a statement waits while another process writes. */
const longestWait = 5000

/**
 * A process with one write after the other leaves no moment between them in which another one would find the file free. So
 * it makes a pause after so many milliseconds.
 */
const longestStretch = 200

/** So many may look at a single state for a while. */
const mostReaders = 10

export function openEmbedded(file: string): Kysely<Schema> {
  createForOwner(file)
  // What is too much to sort or take back in memory lies in a file for a while. The server may write nowhere else.
  process.env.SQLITE_TMPDIR ??= dirname(file)
  return new Kysely({ dialect: new EmbeddedDialect(file) })
}

/** Whoever else has an account on this machine must not read it; the files that SQLite puts beside it follow its rights. */
function createForOwner(file: string): void {
  makeFolder(dirname(file))
  closeSync(openSync(file, 'a', 0o600))
}

class EmbeddedDialect extends SqliteDialect {
  readonly #file: string

  constructor(file: string) {
    super({ database: async () => new Sqlite(file) })
    this.#file = file
  }

  override createDriver() {
    return new EmbeddedDriver(this.#file)
  }

  override createAdapter() {
    return new EmbeddedAdapter()
  }
}

class EmbeddedAdapter extends SqliteAdapter {
  override get supportsMultipleConnections() {
    return true
  }

  /** What breaks off an update, such as a full disk, leaves nothing of it. */
  override get supportsTransactionalDdl() {
    return true
  }
}

/** A connection to the file. */
interface Line extends DatabaseConnection {
  sqlite: Sqlite.Database
}

async function openLine(file: string): Promise<Line> {
  const sqlite = new Sqlite(file)
  sqlite.pragma('journal_mode = WAL')
  sqlite.pragma('synchronous = FULL')
  sqlite.pragma('foreign_keys = ON')
  // What `contains` asks for: it has neither, and its `lower` leaves every letter beyond A to Z as it is.
  const options = { deterministic: true, varargs: true }
  sqlite.function('normalize', options, (text) => (typeof text === 'string' ? plainText(text) : text))
  sqlite.function('translate', options, (text) => text)
  // It would wait for others who write by stopping this whole process.
  sqlite.pragma('busy_timeout = 0')
  const driver = new SqliteDriver({ database: sqlite })
  await driver.init()
  const connection = await driver.acquireConnection()
  const executeQuery: Line['executeQuery'] = (...query) => whenFree(() => connection.executeQuery(...query))
  return { sqlite, executeQuery, streamQuery: connection.streamQuery.bind(connection) }
}

/** A statement that found the file locked has done nothing yet: it is tried again, and the server goes on meanwhile. */
async function whenFree<T>(execute: () => Promise<T>): Promise<T> {
  const until = performance.now() + longestWait
  for (;;) {
    try {
      return await counted(async () => execute())
    } catch (error) {
      const isLocked = error instanceof Error && 'code' in error && error.code === 'SQLITE_BUSY'
      if (!isLocked || performance.now() > until) throw error
      await pause(betweenTries)
    }
  }
}

/** Lines for one purpose: whoever finds none waits until another one is given back. */
class Lines {
  readonly #open: () => Promise<Line>
  readonly #most: number
  readonly #longestStretch: number
  readonly #all = new Set<Line>()
  readonly #idle: Line[] = []
  readonly #waiting: ((line: Line) => void)[] = []
  #count = 0
  /** Since when there was always somebody who waited. */
  #busySince = 0

  constructor(most: number, open: () => Promise<Line>, stretch = Infinity) {
    this.#most = most
    this.#open = open
    this.#longestStretch = stretch
  }

  async take(): Promise<Line> {
    const idle = this.#idle.pop()
    if (idle) this.#busySince = performance.now()
    if (idle) return idle
    if (this.#count === this.#most) return new Promise((take) => this.#waiting.push(take))
    this.#count += 1
    try {
      const line = await this.#open()
      this.#all.add(line)
      return line
    } catch (error) {
      this.#count -= 1
      throw error
    }
  }

  giveBack(line: Line): void {
    const next = this.#waiting.shift()
    if (!next) this.#idle.push(line)
    else if (performance.now() < this.#busySince + this.#longestStretch) next(line)
    else
      setTimeout(() => {
        this.#busySince = performance.now()
        next(line)
      }, 2 * betweenTries)
  }

  close(): void {
    for (const { sqlite } of this.#all) sqlite.close()
  }
}

/** What Kysely takes for a connection: in a transaction it has a line of its own, and otherwise any that is right. */
class Session implements DatabaseConnection {
  /** Where its transaction goes on, and who gets the line back. */
  transaction: { line: Line; lines: Lines } | undefined
  readonly #reader: Line
  readonly #writers: Lines

  constructor(reader: Line, writers: Lines) {
    this.#reader = reader
    this.#writers = writers
  }

  async executeQuery<Row>(query: CompiledQuery) {
    if (this.transaction) return this.transaction.line.executeQuery<Row>(query)
    if (isReading(query)) return this.#reader.executeQuery<Row>(query)
    const writer = await this.#writers.take()
    try {
      return await writer.executeQuery<Row>(query)
    } finally {
      this.#writers.giveBack(writer)
    }
  }

  streamQuery<Row>(query: CompiledQuery, chunkSize: number) {
    return (this.transaction?.line ?? this.#reader).streamQuery<Row>(query, chunkSize)
  }

  end(): void {
    const { line, lines } = this.transaction ?? {}
    this.transaction = undefined
    if (line) lines?.giveBack(line)
  }
}

const isReading = ({ query, sql }: CompiledQuery) => SelectQueryNode.is(query) || /^\s*select\b/i.test(sql)

class EmbeddedDriver implements Driver {
  readonly #writers: Lines
  readonly #readers: Lines
  #writer!: Line
  /** Each statement on it sees the newest state. */
  #reader!: Line
  #checkpoints: NodeJS.Timeout | undefined

  constructor(file: string) {
    this.#writers = new Lines(1, () => openLine(file), longestStretch)
    this.#readers = new Lines(mostReaders + 1, async () => {
      const line = await openLine(file)
      // What is only tried out ends where it would write, and nobody waits for it.
      line.sqlite.pragma('query_only = ON')
      return line
    })
  }

  async init() {
    this.#writer = await this.#writers.take()
    this.#writers.giveBack(this.#writer)
    this.#reader = await this.#readers.take()
    this.#checkpoints = setInterval(() => this.#takeInLog(), betweenCheckpoints).unref()
  }

  async acquireConnection() {
    return new Session(this.#reader, this.#writers)
  }

  /**
   * The work on whole campaigns has connections of its own to the same file. A transaction that reads first and writes
   * later would fail at once when one of them wrote in between: so each takes its turn to write as it begins. Only one
   * that wants to see a single state doesn't.
   */
  async beginTransaction(session: Session, { isolationLevel }: TransactionSettings) {
    const onlyReads = isolationLevel === 'repeatable read'
    const lines = onlyReads ? this.#readers : this.#writers
    const line = await lines.take()
    try {
      await line.executeQuery(CompiledQuery.raw(onlyReads ? 'begin' : 'begin immediate'))
      session.transaction = { line, lines }
    } catch (error) {
      lines.giveBack(line)
      throw error
    }
  }

  async commitTransaction(session: Session) {
    await session.executeQuery(CompiledQuery.raw('commit'))
    session.end()
  }

  async rollbackTransaction(session: Session) {
    try {
      if (session.transaction?.line.sqlite.inTransaction) await session.executeQuery(CompiledQuery.raw('rollback'))
    } finally {
      session.end()
    }
  }

  /** SQLite itself ends a transaction for which the disk has no room, and nobody takes that back any more. */
  async releaseConnection(session: Session) {
    await this.rollbackTransaction(session)
  }

  #takeInLog(): void {
    try {
      if (!this.#writer.sqlite.inTransaction) this.#writer.sqlite.pragma('wal_checkpoint')
    } catch (error) {
      // A full disk, for one: the log still has everything.
      reportFault('The database could not take in its log', error)
    }
  }

  async destroy() {
    clearInterval(this.#checkpoints)
    this.#takeInLog()
    this.#readers.close()
    this.#writers.close()
  }
}
