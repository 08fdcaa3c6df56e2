import { closeSync, mkdirSync, openSync } from 'node:fs'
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
import { reportFault } from '../report-fault.ts'
import { counted } from '../thread-time.ts'
import { betweenTries } from './connect.ts'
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

/** A connection takes some memory, and is opened in no time. */
const mostIdle = 4

export function openEmbedded(file: string): Kysely<Schema> {
  createForOwner(file)
  return new Kysely({ dialect: new EmbeddedDialect(file) })
}

/** Whoever else has an account on this machine must not read it; the files that SQLite puts beside it follow its rights. */
function createForOwner(file: string): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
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
  // Its own one leaves every letter beyond A to Z as it is.
  sqlite.function('lower', { deterministic: true }, (text) => (typeof text === 'string' ? text.toLowerCase() : text))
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

/** What Kysely takes for a connection: in a transaction it has a line of its own, and otherwise any that is right. */
class Session implements DatabaseConnection {
  line: Line | undefined
  readonly #lines: Lines

  constructor(lines: Lines) {
    this.#lines = lines
  }

  async executeQuery<Row>(query: CompiledQuery) {
    if (this.line) return this.line.executeQuery<Row>(query)
    if (SelectQueryNode.is(query.query)) return this.#lines.reader.executeQuery<Row>(query)
    const writer = await this.#lines.takeWriter()
    try {
      return await writer.executeQuery<Row>(query)
    } finally {
      this.#lines.giveBack(writer)
    }
  }

  streamQuery<Row>(query: CompiledQuery, chunkSize: number) {
    return (this.line ?? this.#lines.reader).streamQuery<Row>(query, chunkSize)
  }
}

class Lines {
  /** Each statement on it sees the newest state. */
  readonly reader: Line
  readonly #writer: Line
  readonly #open: () => Promise<Line>
  readonly #idle: Line[] = []
  readonly #waiting: (() => void)[] = []
  #isWriting = false

  private constructor(reader: Line, writer: Line, open: () => Promise<Line>) {
    this.reader = reader
    this.#writer = writer
    this.#open = open
  }

  static async open(file: string): Promise<Lines> {
    const open = () => openLine(file)
    return new Lines(await open(), await open(), open)
  }

  async takeWriter(): Promise<Line> {
    if (this.#isWriting) await new Promise<void>((begin) => this.#waiting.push(begin))
    this.#isWriting = true
    return this.#writer
  }

  /** For somebody who wants to see a single state for a while. */
  async takeReader(): Promise<Line> {
    return this.#idle.pop() ?? this.#open()
  }

  giveBack(line: Line): void {
    if (line === this.#writer) {
      const next = this.#waiting.shift()
      if (next) next()
      else this.#isWriting = false
    } else if (this.#idle.length < mostIdle) this.#idle.push(line)
    else line.sqlite.close()
  }

  takeInLog(): void {
    const { sqlite } = this.#writer
    try {
      if (!sqlite.inTransaction) sqlite.pragma('wal_checkpoint')
    } catch (error) {
      // A full disk, for one: the log still has everything.
      reportFault('The database could not take in its log', error)
    }
  }

  close(): void {
    for (const { sqlite } of [...this.#idle, this.reader, this.#writer]) sqlite.close()
  }
}

class EmbeddedDriver implements Driver {
  readonly #file: string
  #lines!: Lines
  #checkpoints: NodeJS.Timeout | undefined

  constructor(file: string) {
    this.#file = file
  }

  async init() {
    this.#lines = await Lines.open(this.#file)
    this.#checkpoints = setInterval(() => this.#lines.takeInLog(), betweenCheckpoints).unref()
  }

  async acquireConnection() {
    return new Session(this.#lines)
  }

  /**
   * The work on whole campaigns has connections of its own to the same file. A transaction that reads first and writes
   * later would fail at once when one of them wrote in between: so each takes its turn to write as it begins. Only one
   * that wants to see a single state doesn't.
   */
  async beginTransaction(session: Session, { isolationLevel }: TransactionSettings) {
    const onlyReads = isolationLevel === 'repeatable read'
    const line = await (onlyReads ? this.#lines.takeReader() : this.#lines.takeWriter())
    try {
      await line.executeQuery(CompiledQuery.raw(onlyReads ? 'begin' : 'begin immediate'))
      session.line = line
    } catch (error) {
      this.#lines.giveBack(line)
      throw error
    }
  }

  async commitTransaction(session: Session) {
    await session.executeQuery(CompiledQuery.raw('commit'))
    this.#end(session)
  }

  async rollbackTransaction(session: Session) {
    try {
      // A full disk, for one, has ended it already.
      if (session.line?.sqlite.inTransaction) await session.executeQuery(CompiledQuery.raw('rollback'))
    } finally {
      this.#end(session)
    }
  }

  #end(session: Session): void {
    if (session.line) this.#lines.giveBack(session.line)
    session.line = undefined
  }

  async releaseConnection() {}

  async destroy() {
    clearInterval(this.#checkpoints)
    this.#lines.takeInLog()
    this.#lines.close()
  }
}
