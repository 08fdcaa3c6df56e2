/*
 * Runs the monitor directly on a database of its own for each test, without the server around it.
 * Most tests hold the time in a variable that the monitor reads through a function, so days pass
 * as fast as the loops call work(). Results are then read from the tables, the reports or the
 * snapshot. A test must advance the time itself and call work() or snapshot() afterwards, or
 * nothing new is noticed.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Hono } from 'hono'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { redactMonitorText } from '#contract/redact-monitor-text.ts'
import { connectDatabase, type Database } from '../database/connect.ts'
import { migrateDatabase } from '../database/migrate.ts'
import { createPostgres } from '../testing/create-postgres.ts'
import { testDatabases } from '../testing/test-server.ts'
import { Monitor } from './monitor.ts'
import { recordEntry, registerLog } from './logs.ts'
import { readReports, refreshReport } from './reports.ts'
import { readMonitorSettings, saveMonitorSettings } from './settings.ts'

const minute = 60_000
const halfHour = 30 * minute
const owner = { name: 'Olga', email: 'olga@example.org' }

/**
 * Gives a test its own folder and database: a new Postgres database, or a file within the folder.
 * The open function makes a further connection to the same database, for a test that needs a
 * second party.
 */
async function openWorld(kind: string) {
  const folder = await mkdtemp(join(tmpdir(), 'coinreckoner-'))
  // The check of the website files needs this file; the test of failures leaves it out on purpose.
  await writeFile(join(folder, 'favicon.svg'), '<svg/>')
  const own = kind === 'postgres' ? await createPostgres(process.env.TEST_DATABASE_URL ?? '') : undefined
  const open = () => connectDatabase(own?.url ?? `file:${join(folder, 'database')}`)
  const database = await open()
  await migrateDatabase(database.db)
  // The connection closes before the database is dropped and the folder removed, as both could
  // still be in use.
  onTestFinished(async () => {
    await database.db.destroy()
    await own?.drop()
    await rm(folder, { recursive: true })
  })
  return { database, folder, open }
}

describe.each(testDatabases)('the monitor on %s', (kind) => {
  beforeEach(() => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    // Vitest runs the returned function after each test.
    return () => vi.restoreAllMocks()
  })

  test('collects each half hour once through days of 24 and 23 hours, and reports each day once', async () => {
    const { database, folder } = await openWorld(kind)
    const { db } = database
    // This is midnight in Berlin, where the 28th begins at UTC+1.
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
    // This is 08:00 in Berlin, by then at UTC+2, an hour after the report on the 30th is due.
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
    // From the first midnight to the end are 79 hours, hence 158 half hours. Each is worked on in
    // three minutes by up to two servers, so up to six calls must leave one entry.
    const expected = Array.from({ length: 158 }, (_, index) => Date.parse('2026-03-27T23:00:00Z') + index * halfHour)
    // Without servers from 10:10 to 13:20 UTC, the six half hours from 10:30 to 13:00 are lost.
    // They aren't made up for later.
    const silent = (time: number) => time > Date.parse('2026-03-29T10:00Z') && time < Date.parse('2026-03-29T13:30Z')
    expect(times).toEqual(expected.filter((time) => !silent(time)))

    const reports = await readReports(db)
    // The 29th has 23 hours and so 46 half hours, of which six were lost: 40 remain. The gap is
    // told in Berlin's time, from the last entry at 10:00 UTC to the next at 13:30 UTC.
    expect(reports.map(({ day, trends, gaps }) => [day, trends?.length, gaps])).toEqual([
      ['2026-03-30', 48, []],
      ['2026-03-29', 40, ['Monitoring: Nothing was recorded from 12:00 to 15:30.']],
      ['2026-03-28', 48, []],
    ])
    const made = await db.selectFrom('monitorEntry').select('outcome').where('source', '=', 'reports').execute()
    // One entry for each of the three days shows that two servers didn't both make the same
    // report.
    expect(made).toEqual(Array.from({ length: 3 }, () => ({ outcome: 'made' })))
  })

  test('names what fails within twelve seconds, and recovers by itself', async () => {
    const { database, folder, open } = await openWorld(kind)
    const website = join(folder, 'website')
    // Servers with a common database and secret have no data folder.
    const monitor = new Monitor(database, { dataFolder: join(folder, 'data'), website })
    const other = await open()
    const release = Promise.withResolvers<void>()
    const locked = Promise.withResolvers<void>()
    // The embedded database is locked as a whole, whatever is written.
    const locking = other.db.transaction().execute(async (change) => {
      // Renaming a table locks it in Postgres until the transaction ends, so whoever reads it has
      // to wait. The name is restored before the commit, and nobody else sees the change.
      if (kind === 'postgres') await change.schema.alterTable('savedCharacter').renameTo('hidden').execute()
      locked.resolve()
      await release.promise
      if (kind === 'postgres') await change.schema.alterTable('hidden').renameTo('savedCharacter').execute()
    })
    // Measuring begins once the lock is held; otherwise the snapshot could slip in before it.
    await locked.promise
    const began = performance.now()
    const failing = await monitor.snapshot(owner)
    expect(performance.now() - began).toBeLessThan(12_000)
    expect(failing).toMatchObject({
      overall: { status: 'failure', color: 'red', label: expect.stringMatching(/^Failing: Database, Website files/) },
      health: { status: 'attention', stats: null },
    })
    release.resolve()
    // The transaction has to end before its connection is closed and before the next snapshot
    // expects a working database.
    await locking
    await other.db.destroy()

    await mkdir(website)
    await writeFile(join(website, 'favicon.svg'), '<svg/>')
    const well = await monitor.snapshot(owner)
    expect(well.health).toMatchObject({ status: 'healthy', stats: { accounts: 0, sharedCampaigns: 0 } })
    expect(well.diagnostics?.slice(0, 2).map(({ color }) => color)).toEqual(['green', 'green'])
    // The missing data folder must not be reported as an unreadable disk.
    const unread = vi.mocked(console.error).mock.calls.filter(([text]) => String(text).includes('Disk'))
    expect(unread).toEqual([])
    // IDs must go on growing from a snapshot made during the fault to one made after it.
    expect(well.snapshotId).toBeGreaterThan(failing.snapshotId)
  })

  test('a report names what is missing, and follows what is recorded later', async () => {
    const { database, folder } = await openWorld(kind)
    const { db } = database
    let now = Date.parse('2026-05-04T00:01:00Z')
    const monitor = new Monitor(database, { dataFolder: folder, website: folder }, () => now)
    const log = { id: 'backups', name: 'Backups', description: 'The nightly copy.', mode: 'external' as const }
    await registerLog(db, { ...log, expectedMs: 6 * 60 * minute }, now)
    const record = (time: string, source = 'backups') => {
      const entry = { id: time, source, summary: 'A copy was made.', coverage: true, outcome: 'observed' }
      return recordEntry(db, { ...entry, observedAt: Date.parse(time) }, now)
    }
    const end = Date.parse('2026-05-05T07:00:00Z')
    // The steps fall one minute after each half hour, so the server's own log stays complete and
    // the gaps below concern the backups alone.
    for (; now < end; now += halfHour) {
      await monitor.cleaned()
      await monitor.work()
    }
    now = end
    await record('2026-05-04T05:00:00Z')
    // What the owner writes into the server’s own log is no collection: no reports are due since then.
    await record('2026-04-20T05:00:00Z', 'monitoring')
    const latest = async () => (await readReports(db))[0]
    await monitor.work()
    // The log expects an entry every 6 hours. From midnight to 05:00 is within that, but the 19
    // hours from then to the end of the day are not.
    expect(await latest()).toMatchObject({
      day: '2026-05-04',
      gaps: ['Backups: Nothing was recorded from 05:00 to 24:00.'],
      recommendations: [expect.stringMatching(/^Backups: /)],
    })

    // Entries now lie exactly 6 hours apart, which is still in time, and the last is an hour
    // before midnight. The late entries make the report outdated, so the next work() renews it.
    for (const time of ['11:00', '17:00', '23:00']) await record(`2026-05-04T${time}:00Z`)
    now += minute
    await monitor.work()
    expect(await latest()).toMatchObject({ gaps: [], generatedAt: now })
    now += minute
    await monitor.work()
    // Nothing was recorded since, so the report keeps the time of the minute before.
    expect(await latest()).toMatchObject({ generatedAt: now - minute })

    // Something unreadable keeps the report from being made anew.
    const broken = {
      sequence: 0,
      taskId: 'x',
      revision: 1,
      eventId: 'x',
      sent: '',
      at: 0,
      expectedUntil: null,
      task: '',
    }
    await db.insertInto('monitorTaskEvent').values(broken).execute()
    // A further entry makes the report outdated again; without it, nobody would try to renew it.
    await record('2026-05-04T23:30:00Z')
    // Seven tries are more than the five after which the monitor gives up.
    for (let tries = 0; tries < 7; tries += 1, now += halfHour) await monitor.work()
    expect(await latest()).toMatchObject({ refreshStopped: { attempts: 5 } })
    await db.deleteFrom('monitorTaskEvent').execute()
    const { timezone } = await readMonitorSettings(db)
    // Asking for the report by hand works although the automatic tries have stopped. It lifts the
    // stop and replaces the old report instead of adding a second one.
    const anew = await refreshReport(db, { day: '2026-05-04', timezone }, now)
    expect(anew).not.toHaveProperty('refreshStopped')
    expect(await readReports(db)).toEqual([anew])
    // The time is now 10:32 UTC on the 5th, seven half hours after 07:02.
    await expect(refreshReport(db, { day: '2026-05-05', timezone }, now)).rejects.toThrow('This day isn’t over yet.')
  })

  test('sums up what all servers answered, and tells of the first fault', async () => {
    const { database, folder } = await openWorld(kind)
    let now = Date.parse('2026-05-04T10:00:00Z')
    const servers = [1, 2].map(() => new Monitor(database, { dataFolder: folder, website: folder }, () => now))
    // Both servers answer the given number of requests, so the totals are twice that. The minute
    // passes before work() saves them, and the apps can be new each time because the counts stay
    // with the monitors.
    const answer = async (status: 200 | 500 | 503, times: number) => {
      for (const server of servers) {
        const app = new Hono()
        app.use(server.count)
        app.get('/', (context) => context.text('', status))
        for (let time = 0; time < times; time += 1) await app.request('/')
      }
      now += minute
      for (const server of servers) await server.work()
    }
    const [server] = servers as [Monitor]
    const requests = async () => {
      const { diagnostics = [], series, recentlyResolved } = await server.snapshot(owner)
      const diagnostic = diagnostics.find(({ component }) => component === 'Requests')
      return { color: diagnostic?.color, series: series?.halfHour, resolved: recentlyResolved?.items }
    }
    await answer(200, 150)
    await answer(503, 1)
    // The two answers with 503 leave the colour green. One of the day's 48 half hours has been
    // measured.
    expect(await requests()).toMatchObject({ color: 'green', series: { measured: 1, expected: 48 } })
    await answer(500, 1)
    const { color, series } = await requests()
    // Requests add up to 300 + 2 + 2 = 304. Just the two with 500 are errors, not those with 503.
    // A half hour in which no server ran is null and not 0.
    expect([color, series?.requests.at(-1), series?.errors.at(-1), series?.requests[0]]).toEqual([
      'yellow',
      304,
      2,
      null,
    ])
    // Four more make 6 errors in 308 requests, enough to go from yellow to red.
    await answer(500, 2)
    expect(await requests()).toMatchObject({ color: 'red' })
    // Half an hour without errors ends the problem, which then appears among the resolved ones
    // with its severity.
    now += halfHour
    await server.cleaned()
    expect(await requests()).toMatchObject({
      color: 'green',
      resolved: [{ component: 'Requests', severity: 'critical' }],
    })

    // What the server itself writes loses nothing to the redaction.
    const entries = await database.db.selectFrom('monitorEntry').select(['source', 'summary']).execute()
    expect(new Set(entries.map(({ source }) => source))).toEqual(
      new Set(['monitoring', 'performance', 'recovery', 'multiplayer', 'campaign-limit']),
    )
    for (const { summary } of entries) expect(redactMonitorText(summary)).toBe(summary)
    expect(entries.map(({ summary }) => summary).join('\n')).not.toContain('removed')
  })
})
