import { execFile as execFileBack } from 'node:child_process'
import { once } from 'node:events'
import { copyFile, mkdtemp, rm } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate, setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { sql } from 'kysely'
import pg from 'pg'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { createPostgres } from '../testing/create-postgres.ts'
import { assertUnicode, awaitDatabase, compareClocks, connectDatabase } from './connect.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

const execFile = promisify(execFileBack)

test('whoever reads and then writes isn’t refused because another process wrote meanwhile', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-turns-'))
  const file = join(folder, 'test.db')
  const { db } = await connectDatabase(`file:${file}`)
  await sql`create table counter (value integer)`.execute(db)
  await sql`insert into counter values (0)`.execute(db)
  const count = `const db = require('better-sqlite3')(process.argv[1])
    for (let times = 0; times < 200; times += 1) db.exec('update counter set value = value + 1')`
  const other = execFile(process.execPath, ['-e', count, file])
  for (let times = 0; times < 200; times += 1)
    await db.transaction().execute(async (transaction) => {
      const { rows } = await sql<{ value: number }>`select value from counter`.execute(transaction)
      await setImmediate()
      await sql`update counter set value = ${(rows[0]?.value ?? 0) + 1}`.execute(transaction)
    })
  await other
  expect((await sql`select value from counter`.execute(db)).rows).toEqual([{ value: 400 }])
  await db.destroy()
  await rm(folder, { recursive: true })
})

test('a copy of the file alone has all but the last minute', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-copy-'))
  const { db } = await connectDatabase(`file:${join(folder, 'test.db')}`)
  await sql`create table counter (value integer)`.execute(db)
  await sql`insert into counter values (7)`.execute(db)
  vi.advanceTimersByTime(60_000)
  await copyFile(join(folder, 'test.db'), join(folder, 'copy.db'))
  const copy = await connectDatabase(`file:${join(folder, 'copy.db')}`)
  expect((await sql`select value from counter`.execute(copy.db)).rows).toEqual([{ value: 7 }])
  await Promise.all([db.destroy(), copy.db.destroy()])
  await rm(folder, { recursive: true })
})

// Elsewhere nothing tells which files a process has open.
test.runIf(process.platform === 'linux')('what memory has no room for lies beside the data', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-large-'))
  // SQLite looks for its folder once in a process. This one has opened others before.
  const env = { ...process.env, SQLITE_TMPDIR: undefined }
  const script = `
    const { connectDatabase } = await import(process.argv[1])
    const { sql } = await import('kysely')
    const { db } = await connectDatabase(process.argv[2])
    await sql\`create temp table large as select randomblob(30000000) as "bytes"\`.execute(db)
    console.log(process.getBuiltinModule('node:child_process').execSync('ls -l /proc/' + process.pid + '/fd').toString())
    await db.destroy()`
  const asked = ['-e', script, new URL('connect.ts', import.meta.url).href, `file:${join(folder, 'test.db')}`]
  const { stdout } = await execFile(process.execPath, asked, { cwd: import.meta.dirname, env })
  expect(stdout).toMatch(new RegExp(`${folder}/\\S+ \\(deleted\\)`))
  await rm(folder, { recursive: true })
})

test('the server goes on while another process writes for long', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-turns-'))
  const [one, other] = [
    await connectDatabase(`file:${join(folder, 'test.db')}`),
    await connectDatabase(`file:${join(folder, 'test.db')}`),
  ]
  await sql`create table counter (value integer)`.execute(one.db)
  const done = vi.fn()
  const waiting = await one.db.transaction().execute(async () => {
    const write = sql`insert into counter values (1)`.execute(other.db).then(done)
    await pause(100)
    expect(done).not.toHaveBeenCalled()
    return { write }
  })
  await waiting.write
  expect(done).toHaveBeenCalledOnce()
  await Promise.all([one.db.destroy(), other.db.destroy()])
  await rm(folder, { recursive: true })
})

test('whoever always has something to write lets other processes write, too', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-turns-'))
  const [busy, other] = [
    await connectDatabase(`file:${join(folder, 'test.db')}`),
    await connectDatabase(`file:${join(folder, 'test.db')}`),
  ]
  await sql`create table counter (value integer)`.execute(busy.db)
  let isOver = false
  const write = async () => {
    while (!isOver)
      await busy.db.transaction().execute(async (transaction) => {
        await sql`update counter set value = value + 1`.execute(transaction)
        await setImmediate()
      })
  }
  const writing = Promise.all([write(), write(), write()])
  for (let times = 0; times < 3; times += 1) await sql`insert into counter values (0)`.execute(other.db)
  isOver = true
  await writing
  await Promise.all([busy.db.destroy(), other.db.destroy()])
  await rm(folder, { recursive: true })
})

test('whoever reads doesn’t wait for those who want to write, nor sees half of what they write', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-turns-'))
  const { db } = await connectDatabase(`file:${join(folder, 'test.db')}`)
  const other = await connectDatabase(`file:${join(folder, 'test.db')}`)
  await sql`create table "room" ("revision" integer)`.execute(db)
  await sql`insert into "room" values (0)`.execute(db)
  const revisions = async () => (await db.selectFrom('room').select('revision').execute()).map((row) => row.revision)
  const { writing } = await other.db.transaction().execute(async () => {
    const writing = db.transaction().execute(async (transaction) => {
      await transaction.updateTable('room').set({ revision: 1 }).execute()
      expect(await revisions()).toEqual([0])
    })
    expect(await revisions()).toEqual([0])
    return { writing }
  })
  await Promise.all([writing, sql`update "room" set "revision" = "revision" + 1`.execute(db)])
  expect(await revisions()).toEqual([2])
  await Promise.all([db.destroy(), other.db.destroy()])
  await rm(folder, { recursive: true })
})

test('a change for which there is no room is gone, and the next one works', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-turns-'))
  const { db } = await connectDatabase(`file:${join(folder, 'test.db')}`)
  await sql`create table note (text text)`.execute(db)
  const notes = async () =>
    (await sql<{ text: string }>`select text from note`.execute(db)).rows.map(({ text }) => text)
  await sql`pragma max_page_count = 10`.execute(db)
  const change = db.transaction().execute(async (transaction) => {
    await sql`insert into note values ('small')`.execute(transaction)
    await sql`insert into note values (${'x'.repeat(200_000)})`.execute(transaction)
  })
  await expect(change).rejects.toThrow('full')
  await sql`insert into note values ('next')`.execute(db)
  expect(await notes()).toEqual(['next'])
  await db.destroy()
  await rm(folder, { recursive: true })
})

test('a server that starts before its PostgreSQL waits for it, and says so once', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  onTestFinished(() => log.mockRestore())
  const closing = createServer((socket) => socket.destroy()).listen(0, '127.0.0.1')
  await once(closing, 'listening')
  const { port } = closing.address() as AddressInfo
  await once(closing.close(), 'close')
  const { db } = await connectDatabase(`postgres://ann@127.0.0.1:${port}/club`)
  const waiting = awaitDatabase(db)
  await expect.poll(() => log.mock.calls.length).toBe(1)
  expect(log.mock.calls.join()).toMatch(/ECONNREFUSED.*See that the database runs.*this server waits/)
  // What then answers there is no database: that is no reason to wait.
  closing.listen(port, '127.0.0.1')
  await expect(waiting).rejects.toThrow('Connection terminated')
  expect(log).toHaveBeenCalledOnce()
  closing.close()
  await db.destroy()
})

describe.runIf(testDatabases.includes('postgres'))('when PostgreSQL closes connections', () => {
  let server: TestServer
  let other: pg.Client
  let token = ''
  const log = vi.fn<(line: string) => void>()
  const close = async (which: string) => {
    await other.query('select pg_stat_clear_snapshot()')
    const closed = await other.query(
      `select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and ${which}`,
    )
    return closed.rowCount
  }

  beforeAll(async () => {
    vi.spyOn(console, 'error').mockImplementation(log)
    server = await startTestServer('postgres')
    other = new pg.Client(server.settings.DATABASE_URL)
    await other.connect()
    const body = { email: 'ann@example.org', password: 'correct horse battery', name: 'Ann' }
    token = (await server.ask('auth/sign-up/email', { body })).token
  })
  afterAll(async () => {
    await other.end()
    await server.close()
    vi.restoreAllMocks()
  })

  test('idle ones are replaced, and told of once', async () => {
    expect(await close("state = 'idle'")).toBeGreaterThan(0)
    await expect.poll(() => log.mock.calls.length).toBe(1)
    // The driver's error holds the connection with its password.
    expect(log.mock.calls.join('\n')).toMatch(/^The database closed a connection\. error: terminating connection/)
    expect(await server.ask('activity', { token })).toMatchObject({ status: 200 })
  })

  test('a request that was using one fails alone', async () => {
    await other.query('begin; lock table "savedCharacter"')
    const body = { name: 'Mira', description: '', portrait: '' }
    const saving = server.ask('character', { token, body })
    await expect.poll(() => close("wait_event_type = 'Lock'")).toBe(1)
    expect(await saving).toMatchObject({ status: 500 })
    await other.query('rollback')
    expect(await server.ask('character', { token, body })).toMatchObject({ status: 200 })
  })
  test.each([
    [0, undefined],
    [120_000, /120 seconds ahead of the database/],
    [-120_000, /120 seconds behind the database/],
  ])('a server whose clock is wrong by %i ms says so when it starts', async (wrong, told) => {
    log.mockClear()
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + wrong })
    onTestFinished(() => void vi.useRealTimers())
    const database = await connectDatabase(server.settings.DATABASE_URL ?? '')
    await compareClocks(database)
    expect(log.mock.lastCall?.[0]).toEqual(told && expect.stringMatching(told))
    await database.db.destroy()
  })

  test('a new database that can’t keep every name is refused', async () => {
    const own = await createPostgres(process.env.TEST_DATABASE_URL ?? '', "encoding 'LATIN1' locale 'C'")
    const database = await connectDatabase(own.url)
    await expect(assertUnicode(database)).rejects.toThrow(/made for LATIN1.* createdb -E UTF8/)
    await database.db.destroy()
    await own.drop()
  })
})
