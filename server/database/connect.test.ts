import pg from 'pg'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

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

  test('an idle one is replaced', async () => {
    const closed = await close("state = 'idle'")
    await expect.poll(() => log.mock.calls.length).toBe(closed)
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
})
