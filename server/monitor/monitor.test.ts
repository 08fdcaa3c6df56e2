import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import { connectDatabase, type Database } from '../database/connect.ts'
import { migrateDatabase } from '../database/migrate.ts'
import { createPostgres } from '../testing/create-postgres.ts'
import { testDatabases } from '../testing/test-server.ts'
import { Monitor } from './monitor.ts'
import { readReports } from './reports.ts'
import { saveMonitorSettings } from './settings.ts'

const minute = 60_000
const halfHour = 30 * minute
const owner = { name: 'Olga', email: 'olga@example.org' }

async function openWorld(kind: string) {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-'))
  await writeFile(join(folder, 'favicon.svg'), '<svg/>')
  const own = kind === 'postgres' ? await createPostgres(process.env.TEST_DATABASE_URL ?? '') : undefined
  const open = () => connectDatabase(own?.url ?? `file:${join(folder, 'database')}`)
  const database = await open()
  await migrateDatabase(database.db)
  onTestFinished(async () => {
    await database.db.destroy()
    await own?.drop()
    await rm(folder, { recursive: true })
  })
  return { database, folder, open }
}

describe.each(testDatabases)('the monitor on %s', (kind) => {
  test('collects each half hour once through days of 24 and 23 hours, and reports each day once', async () => {
    const { database, folder } = await openWorld(kind)
    const { db } = database
    let now = Date.parse('2026-03-27T23:00:00Z')
    const start = (of: Database) => new Monitor(of, { dataFolder: folder, website: folder }, () => now)
    await saveMonitorSettings(db, {
      timezone: 'Europe/Berlin',
      reportTime: '07:00',
      heartbeatMs: halfHour,
      progressMs: halfHour,
      deviceFreshMs: halfHour,
    })
    // Clocks change in the night to the 29th. The second server is killed on the 28th; on the 29th, nothing runs for hours.
    let servers = [start(database), start(database)]
    const end = Date.parse('2026-03-31T06:00:00Z')
    for (; now < end; now += minute) {
      const hour = new Date(now).toISOString().slice(5, 16)
      if (hour === '03-28T12:10') servers = servers.slice(0, 1)
      if (hour === '03-29T10:10') servers = []
      if (hour === '03-29T13:20') servers = [start(database), start(database)]
      // What the monitor does in other minutes is the same.
      if (new Date(now).getMinutes() % 30 < 3) await Promise.all(servers.map((server) => server.work()))
    }
    const collected = await db.selectFrom('monitorEntry').selectAll().where('source', '=', 'monitoring').execute()
    const times = collected.map(({ observedAt }) => observedAt).toSorted()
    const expected = Array.from({ length: 158 }, (_, index) => Date.parse('2026-03-27T23:00:00Z') + index * halfHour)
    const silent = (time: number) => time > Date.parse('2026-03-29T10:00Z') && time < Date.parse('2026-03-29T13:30Z')
    expect(times).toEqual(expected.filter((time) => !silent(time)))

    const reports = await readReports(db, undefined)
    expect(reports.map(({ day, trends, gaps }) => [day, trends?.length, gaps])).toEqual([
      ['2026-03-30', 48, []],
      ['2026-03-29', 40, ['Monitoring: Nothing was recorded from 12:00 to 15:30.']],
      ['2026-03-28', 48, []],
    ])
    const made = await db.selectFrom('monitorEntry').select('outcome').where('source', '=', 'reports').execute()
    expect(made).toEqual(Array.from({ length: 3 }, () => ({ outcome: 'made' })))
  })

  test('names what fails within twelve seconds, and recovers by itself', async () => {
    const { database, folder, open } = await openWorld(kind)
    const website = join(folder, 'website')
    const monitor = new Monitor(database, { dataFolder: folder, website })
    const other = await open()
    const release = Promise.withResolvers<void>()
    const locked = Promise.withResolvers<void>()
    const { db } = kind === 'postgres' ? other : database
    const locking = db.transaction().execute(async (change) => {
      if (kind === 'postgres') await change.schema.alterTable('savedCharacter').renameTo('hidden').execute()
      locked.resolve()
      await release.promise
      if (kind === 'postgres') await change.schema.alterTable('hidden').renameTo('savedCharacter').execute()
    })
    await locked.promise
    const began = performance.now()
    const failing = await monitor.snapshot(owner)
    expect(performance.now() - began).toBeLessThan(12_000)
    expect(failing).toMatchObject({
      overall: { status: 'failure', color: 'red', label: expect.stringMatching(/^Failing: Database, Website files/) },
      health: { status: 'attention', stats: null },
    })
    release.resolve()
    await locking
    await other.db.destroy()

    await mkdir(website)
    await writeFile(join(website, 'favicon.svg'), '<svg/>')
    const well = await monitor.snapshot(owner)
    expect(well.health).toMatchObject({ status: 'healthy', stats: { accounts: 0, sharedCampaigns: 0 } })
    expect(well.diagnostics?.slice(0, 2).map(({ color }) => color)).toEqual(['green', 'green'])
    expect(well.snapshotId).toBeGreaterThan(failing.snapshotId)
  })
})
