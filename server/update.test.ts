/*
 * Checks how the server treats a database from another moment: kept by an earlier version, put
 * back from an older copy, left by an update that broke off, or already updated by a later
 * version. The tests share `folder` and `file`, which are made anew before each of them, and reach
 * that one database through a server, Kysely or plain SQLite. Except where a killed process is
 * imitated, whoever has the file open closes it before it is copied or opened by another.
 */
import { copyFileSync, existsSync } from 'node:fs'
import { copyFile, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { Kysely, SqliteDialect } from 'kysely'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { money } from '#model/testing/campaign.ts'
import { connectDatabase } from './database/connect.ts'
import { migrateDatabase } from './database/migrate.ts'
import type { Schema } from './database/schema.ts'
import seats from './testing/earlier-evening/seats.json' with { type: 'json' }
import { readWhole, send } from './testing/play.ts'
import { startTestServer } from './testing/test-server.ts'

/**
 * What the server kept in December 2026, and what the devices of that table still hold: after one archived session, Ana
 * greeted the others again, and Ben paid a toll. A turn of hers was passed over before she had said something.
 */
const earlier = join(import.meta.dirname, 'testing/earlier-evening')

let folder = ''
let file = ''
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'coinreckoner-update-'))
  file = join(folder, 'coinreckoner.db')
  onTestFinished(() => rm(folder, { recursive: true }))
})

/**
 * Has to come before anything else opens `file`: the dump is run against a database that doesn't
 * exist yet.
 */
async function copyEarlierData(): Promise<void> {
  await copyFile(join(earlier, 'secret'), join(folder, 'secret'))
  const sqlite = new Sqlite(file)
  sqlite.exec(await readFile(join(earlier, 'data.sql'), 'utf8'))
  sqlite.close()
}

test('a table plays on with what an earlier version kept', async () => {
  await copyEarlierData()
  const { dora, ana, ben } = seats
  // This `DATA_DIR` replaces the folder that the test server makes for itself, and closing the
  // server removes just its own. So the data is still there for the second start.
  const start = () => startTestServer('sqlite', { DATA_DIR: folder })
  const greeting = { id: 'unsent', kind: 'message', to: 'party', purseId: 'ana', text: 'Wait for me!' }
  const lantern = { kind: 'buy', stockId: 'lantern', purseId: 'ben', quantity: 1 }

  const server = await start()
  const body = { email: 'ana@example.org', password: 'correct horse battery' }
  const { token } = await server.ask('auth/sign-in/email', { body })
  const unsent = () => server.ask('recovery-records', { token, body: { code: ana.code } })
  expect((await unsent()).answer.records).toMatchObject([{ commands: [greeting] }])
  await send(server, ana, [greeting])
  // The greeting was sent with the id of the unsent one. Once it has arrived, nothing is left to
  // recover, and the same question is refused.
  expect((await unsent()).status).toBe(400)
  await send(server, ben, [lantern])
  expect(money(await readWhole(server, ben), 'ben')).toBe(9450)
  await server.call('closeCloudRoom', { ...dora, keepOnline: true })
  await server.close()

  const again = await start()
  await again.call('setCloudRoomMode', { ...dora, live: true })
  // Bought again after the restart: 9450 - 500 = 8950. Had the first purchase been lost, 9450
  // would be left, and had it been repeated, 8450.
  await send(again, ben, [lantern])
  const table = await readWhole(again, dora)
  expect(money(table, 'ben')).toBe(8950)
  // A report keeps its table as JSON text. The first is the session archived in the earlier data;
  // the second was closed above and joins a note from that data with the greeting sent here.
  const evenings = table.journal.reports?.map(({ snapshot }) => JSON.parse(snapshot) as CampaignTable)
  expect(evenings?.map(({ notes }) => notes.map(({ text }) => text))).toEqual([
    ['Here we are.'],
    ['Back again.', 'Wait for me!'],
  ])
  await again.close()
})

test('a device that slept through the return to an older copy hears of the evening that counts', async () => {
  const start = () => startTestServer('sqlite', { DATA_DIR: folder })
  const play = async (text: string) => {
    // The faked clock stands still otherwise, so the three evenings lie a minute apart: Before at
    // 1, Lost at 2, Instead at 3. Timers stay real, as the server needs them.
    vi.setSystemTime(Date.now() + 60_000)
    const server = await start()
    const { revision } = await send(server, seats.ben, [{ kind: 'message', to: 'party', purseId: 'ben', text }])
    return { server, known: { ...seats.ben, knownRevision: revision, knownSeatId: seats.ben.seatId } }
  }
  await copyEarlierData()
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'] })
  await (await play('Before')).server.close()
  // Copies a single file, which is complete because the server has closed it: changes still
  // waiting in a `-wal` file would be missing.
  await copyFile(file, `${file}.copy`)
  const lost = await play('Lost')
  await lost.server.close()
  await copyFile(`${file}.copy`, file)
  const { server, known } = await play('Instead')
  expect(await server.call('pollCloudRoom', known)).toHaveProperty('unchanged')
  // This device knows a revision that the restored database never had, so it must get the whole
  // table and not hear that nothing changed.
  expect(await server.call('pollCloudRoom', lost.known)).toHaveProperty('seats')
  await server.close()
})

/** What stands in a database once it is up to date. */
async function updated(name: string) {
  const { db } = await connectDatabase(`file:${name}`)
  await migrateDatabase(db)
  await db.destroy()
  const sqlite = new Sqlite(name)
  // Sorted, so that tables and indexes made in another order after an interruption still compare
  // as equal.
  const made = sqlite.prepare('select "name", "sql" from "sqlite_master" order by "type", "name"').all()
  const rooms = sqlite.prepare('select * from "room"').all()
  sqlite.close()
  return { made, rooms }
}

/** Updates weren't always in a transaction. */
const connectAsEarlier = async () => ({
  db: new Kysely<Schema>({ dialect: new SqliteDialect({ database: new Sqlite(file) }) }),
})

// The number says at which statements a copy is made: at each one for the earlier data, at every
// seventh for a first start. Each copy is later updated to its end, which takes time.
test.each([
  ['an update', copyEarlierData, 1, connectDatabase],
  ['an update of an earlier version', copyEarlierData, 1, connectAsEarlier],
  ['a first start of an earlier version', () => {}, 7, connectAsEarlier],
] as const)('%s is done again, wherever it was broken off', async (_, prepare, every, connect) => {
  await prepare()
  const { db } = await connect(`file:${file}`)
  const copies: string[] = []
  let statements = 0
  const copying = db.withPlugin({
    transformQuery({ node }) {
      statements += 1
      if (statements % every > 0) return node
      // A process that is killed here leaves these files.
      const copy = join(folder, `${statements}.db`)
      // Runs before the statement does, so `1.db` is the database before the first one. Copying
      // synchronously keeps the thread, so nothing is written between the two files. The `-wal`
      // file needn't exist.
      for (const part of ['', '-wal']) if (existsSync(file + part)) copyFileSync(file + part, copy + part)
      copies.push(copy)
      return node
    },
    transformResult: async ({ result }) => result,
  })
  await migrateDatabase(copying)
  await db.destroy()
  // The uninterrupted update is the measure: each copy is updated from where it stopped and must
  // end with the same tables and the same rooms.
  const whole = await updated(file)
  for (const copy of copies) expect(await updated(copy)).toEqual(whole)
})

test('an earlier version says that it is one', async () => {
  const { db } = await connectDatabase(`file:${file}`)
  const later = { up: () => Promise.resolve() }
  // The steps do nothing, as only their names matter: the database remembers `002-second`, which
  // the next call doesn't know.
  await migrateDatabase(db, { '001-first': later, '002-second': later })
  await expect(migrateDatabase(db, { '001-first': later })).rejects.toThrow('A later version of Coinreckoner')
  await db.destroy()
})
