import { randomUUID } from 'node:crypto'
import type { Kysely } from 'kysely'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { connectDatabase } from '../../database/connect.ts'
import type { Schema } from '../../database/schema.ts'
import { readSettings } from '../../settings.ts'
import { host, join, readWhole, send, signUp, signUpOwner } from '../../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../../testing/test-server.ts'
import { deleteAccount } from '../administration.ts'

const none = { code: '', id: '' }
const hiddenReport = { status: 400, answer: { error: 'This report is not in your list. Refresh the reports.' } }
const hiddenRecord = { status: 400, answer: { error: 'This session is not in your records. Refresh the list.' } }

describe.each(testDatabases)('reports on %s', (kind) => {
  let server: TestServer
  let db: Kysely<Schema>
  let owner = ''
  beforeAll(async () => {
    server = await startTestServer(kind)
    db = (await connectDatabase(readSettings(server.settings).databaseUrl)).db
    owner = await signUpOwner(server)
  })
  afterAll(async () => {
    await db.destroy()
    await server.close()
  })

  const userOf = async (token: string) => (await server.ask('library', { token })).answer.user

  async function signUpAs(role: 'admin' | 'moderator'): Promise<string> {
    const token = await signUp(server)
    await db
      .updateTable('user')
      .set({ role })
      .where('id', '=', (await userOf(token)).id)
      .execute()
    return token
  }

  const bug = (fields: Partial<SentTo<'reports'>> = {}): SentTo<'reports'> => ({
    title: 'Coins vanish',
    area: 'inventory',
    description: 'They were there.',
    steps: '',
    expected: '',
    diagnostics: {},
    requestKey: randomUUID(),
    ...fields,
  })

  /** Plays an evening with two players and ends it. */
  async function evening(tokens: { dm: string; ana: string; ben: string }) {
    const dm = await host(server, randomCampaign(), { token: tokens.dm })
    const ana = await join(server, dm, 'ana', {}, tokens.ana)
    const ben = await join(server, dm, 'ben', {}, tokens.ben)
    await send(server, ana, [{ kind: 'message', to: 'dm', purseId: 'ana', text: 'Between us' }])
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    const { sessionId = '' } = await server.call('setCloudRoomMode', { ...dm, live: true })
    return { dm: { ...dm, sessionId }, ana, ben }
  }

  const recordsOf = async (token: string) => (await server.ask('records', { token })).answer.reports
  const readRecord = (token: string, { code, id }: { code: string; id: string }) =>
    server.ask(`records?code=${code}&id=${id}`, { token })

  test('ended sessions stay with those who were there, each as their seat read them', async () => {
    const tokens = { dm: await signUp(server), ana: await signUp(server), ben: await signUp(server) }
    const { dm, ana } = await evening(tokens)
    const [record = none] = await recordsOf(tokens.dm)
    expect(record).toEqual({
      id: expect.any(String),
      name: expect.any(String),
      at: expect.any(Number),
      code: dm.code,
      campaign: expect.stringMatching(/./),
      deferred: true,
    })
    const late = await signUp(server)
    await server.call('actOnCloudSeat', { ...dm, action: 'release', seatId: ana.seatId } as never)
    await join(server, dm, 'ana', {}, late)
    expect(await recordsOf(late)).toEqual([])

    const texts = async (token: string) => {
      const [found] = (await readRecord(token, record)).answer.reports
      return found?.snapshot?.notes.map(({ text }) => text)
    }
    const everywhere = async () => [await texts(tokens.dm), await texts(tokens.ana), await texts(tokens.ben)]
    expect(await everywhere()).toEqual([['Between us'], ['Between us'], []])
    await server.call('closeCloudRoom', dm)
    expect(await everywhere()).toEqual([['Between us'], ['Between us'], []])
    expect(await recordsOf(tokens.ana)).toEqual([record])
  })

  test('the DM reads what ended on a device before there was a room, too, and nobody else does', async () => {
    const tokens = [await signUp(server), await signUp(server)] as const
    const before = randomCampaign()
    const report = { id: 'old', name: 'Before', at: 1, snapshot: JSON.stringify(before) }
    const table = { ...before, journal: { ...before.journal, reports: [report] } }
    const dm = await host(server, table, { token: tokens[0] })
    await join(server, dm, 'ana', {}, tokens[1])
    const [forDm, forPlayer] = await Promise.all(tokens.map((token) => readRecord(token, { code: dm.code, id: 'old' })))
    expect(forDm?.answer.reports[0]?.snapshot?.purses).toHaveLength(before.purses.length)
    expect(forPlayer).toMatchObject(hiddenRecord)
  })

  test('a session that came along to the next room is told once, by the room in which it was played', async () => {
    const tokens = { dm: await signUp(server), ana: await signUp(server), ben: await signUp(server) }
    const { dm } = await evening(tokens)
    const next = await host(server, await readWhole(server, dm), { token: tokens.dm })
    await join(server, next, 'ana', {}, tokens.ana)
    for (const token of [tokens.dm, tokens.ana])
      expect((await recordsOf(token)).map(({ code }) => code)).toEqual([dm.code])
  })

  test('a dismissed player keeps ended sessions, a banned one loses them', async () => {
    const tokens = { dm: await signUp(server), ana: await signUp(server), ben: await signUp(server) }
    const { dm, ana, ben } = await evening(tokens)
    const [record = none] = await recordsOf(tokens.dm)
    await server.call('actOnCloudSeat', { ...dm, action: 'kick', seatId: ana.seatId } as never)
    await server.call('actOnCloudSeat', { ...dm, action: 'ban', seatId: ben.seatId } as never)
    expect([await recordsOf(tokens.ana), await recordsOf(tokens.ben)]).toEqual([[record], []])
    expect(await readRecord(tokens.ana, record)).toMatchObject({ status: 200 })
    expect(await readRecord(tokens.ben, record)).toMatchObject(hiddenRecord)
  })

  test('a report is received once for each key, and five in a day', async () => {
    const token = await signUp(server)
    const first = bug({ diagnostics: { platform: 'browser', secret: 'x' } as object })
    const { answer } = await server.ask('reports', { token, body: first })
    for (let more = 0; more < 4; more += 1)
      expect(await server.ask('reports', { token, body: bug() })).toMatchObject({ status: 200 })
    expect(await server.ask('reports', { token, body: bug() })).toMatchObject({ status: 429 })
    expect(await server.ask('reports', { token, body: first })).toMatchObject({ status: 200, answer })
    // Another account may well come to the same key.
    const other = await server.ask('reports', { token: await signUp(server), body: first })
    expect(other.answer.id).not.toBe(answer.id)
    const { answer: detail } = await server.ask('reports/detail', { token, body: answer })
    expect(detail).toMatchObject({ status: 'new', priority: 'normal', diagnostics: { platform: 'browser' } })
    expect(detail.diagnostics).not.toHaveProperty('secret')
    expect(detail).not.toHaveProperty('userId')
  })

  test('administrators answer, each update is told, and a stale one changes nothing', async () => {
    const [token, admin] = [await signUp(server), await signUpAs('admin')]
    const { id } = (await server.ask('reports', { token, body: bug() })).answer
    const update = { id, status: 'planned', priority: 'high', response: 'Next week.', revision: 0 }
    expect(await server.ask('reports/update', { token: admin, body: update })).toMatchObject({ status: 200 })
    const stale = { ...update, response: 'Never.' }
    expect(await server.ask('reports/update', { token: owner, body: stale })).toMatchObject({ status: 409 })
    const again = { ...update, status: 'fixed', response: 'Done.', revision: 1 }
    expect(await server.ask('reports/update', { token: owner, body: again })).toMatchObject({ status: 200 })
    const { answer } = await server.ask('reports/detail', { token, body: { id } })
    expect(answer).toMatchObject({ status: 'fixed', response: 'Done.', revision: 2 })
    expect(answer.history.map(({ response }) => response)).toEqual(['Done.', 'Next week.'])
  })

  test('the inbox comes in pages of twenty that neither repeat nor miss a report', async () => {
    const tokens = await Promise.all(Array.from({ length: 5 }, () => signUp(server)))
    for (const token of tokens)
      for (let one = 0; one < 5; one += 1) await server.ask('reports', { token, body: bug({ area: 'shops' }) })
    await db.updateTable('bugReport').set({ createdAt: 1 }).execute()
    const ids: string[] = []
    for (let hasMore = true; hasMore;) {
      const page = (await server.ask(`reports?scope=all&status=new&offset=${ids.length}`, { token: owner })).answer
      expect(page.reports.length).toBe(page.hasMore ? 20 : page.reports.length)
      ids.push(...page.reports.map(({ id }) => id))
      hasMore = page.hasMore
    }
    const stored = await db.selectFrom('bugReport').select('id').where('status', '=', 'new').execute()
    expect(ids.toSorted()).toEqual(stored.map(({ id }) => id).toSorted())
  })

  describe('nobody reaches what is another’s', () => {
    let record = none
    let id = ''
    const callers: Record<string, string> = {}
    beforeAll(async () => {
      const tokens = { dm: await signUp(server), ana: await signUp(server), ben: await signUp(server) }
      await evening(tokens)
      ;[record = none] = await recordsOf(tokens.dm)
      id = (await server.ask('reports', { token: tokens.dm, body: bug() })).answer.id
      callers.guest = ''
      callers.member = await signUp(server)
      callers.moderator = await signUpAs('moderator')
      callers.admin = await signUpAs('admin')
    })

    const update = { status: 'closed', priority: 'low', response: 'Mine now', revision: 0 }
    const operations = {
      records: (token: string) => readRecord(token, record),
      'records of a room alone': (token: string) => server.ask(`records?code=${record.code}`, { token }),
      'reports of all': (token: string) => server.ask('reports?scope=all', { token }),
      'reports/detail': (token: string) => server.ask('reports/detail', { token, body: { id } }),
      'reports/update': (token: string) => server.ask('reports/update', { token, body: { id, ...update } }),
    }
    test.each([
      ['guest', 'records', 401],
      ['guest', 'reports of all', 401],
      ['guest', 'reports/detail', 401],
      ['guest', 'reports/update', 401],
      ['member', 'records', hiddenRecord],
      ['member', 'records of a room alone', hiddenRecord],
      ['member', 'reports of all', 403],
      ['member', 'reports/detail', hiddenReport],
      ['member', 'reports/update', 403],
      ['moderator', 'records', hiddenRecord],
      ['moderator', 'reports of all', 403],
      ['moderator', 'reports/detail', hiddenReport],
      ['moderator', 'reports/update', 403],
      ['admin', 'records', hiddenRecord],
      ['admin', 'reports of all', 200],
      ['admin', 'reports/detail', 200],
    ] as const)('%s: %s', async (who, operation, expected) => {
      const heard = await operations[operation](callers[who] ?? '')
      expect(heard).toMatchObject(typeof expected === 'number' ? { status: expected } : expected)
      const { status, response } = await db
        .selectFrom('bugReport')
        .select(['status', 'response'])
        .where('id', '=', id)
        .executeTakeFirstOrThrow()
      expect([status, response]).toEqual(['new', ''])
    })
  })

  test('a report outlives its account, without a name', async () => {
    const token = await signUp(server)
    const { id } = (await server.ask('reports', { token, body: bug() })).answer
    await deleteAccount(db, (await userOf(token)).email)
    expect(await server.ask('reports/detail', { token: owner, body: { id } })).toMatchObject({ status: 200 })
    const { userId } = await db.selectFrom('bugReport').select('userId').where('id', '=', id).executeTakeFirstOrThrow()
    expect(userId).toBeNull()
  })
})
