/*
 * Sends requests to a running test server and checks who may use the monitor's operations and what
 * they keep. The suite runs once for each database in testDatabases. Each test signs up an owner,
 * whose token goes with the requests; the database handle serves for direct changes such as a role
 * or a status. Steps within a test build on one another, since revisions count up and newer tokens
 * replace older ones, so they can't be reordered.
 */
import { randomUUID } from 'node:crypto'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import type { SentPath } from '#contract/accounts/account-operations.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { nameOwner } from '../accounts/administration.ts'
import { host, signUp, signUpOwner } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { testDatabases } from '../testing/test-server.ts'

const minute = 60_000
const hour = 60 * minute

const task = {
  id: 'update-1',
  revision: 0,
  title: 'Faster maps',
  objective: 'Maps open at once.',
  phase: 'Planning',
  state: 'active' as const,
  progress: '',
  blocker: '',
  nextAction: '',
  expectedUntil: null,
}

describe.each(testDatabases)('the owner’s monitor on %s', (kind) => {
  const running = runTestServer(kind)
  // Moves add up, because Date.now() already returns the shifted time: 10 minutes and then an hour
  // end 70 minutes after the start. The real clock returns when the test finishes, even if it
  // fails, so later tests don't run in the future.
  const laterBy = (time: number) => {
    vi.setSystemTime(Date.now() + time)
    onTestFinished(() => void vi.useRealTimers())
  }

  test('only the owner reads and writes it', async () => {
    const { server, db } = running
    const owner = await signUpOwner(server)
    const member = await signUp(server)
    const read = ['owner/monitor?include=widget-data', 'owner/monitor/history', 'owner/monitor/registry'] as const
    for (const path of [...read, 'owner/monitor/reports', 'monitor'] as const) {
      // The path stands on both sides of the comparison so that a failure names the path that gave
      // the wrong status. Without a token the answer is 401, with a member's 403.
      expect([path, (await server.ask(path)).status]).toEqual([path, 401])
      expect([path, (await server.ask(path, { token: member })).status]).toEqual([path, 403])
      expect([path, (await server.ask(path, { token: owner })).status]).toEqual([path, 200])
    }
    const sent: [SentPath, object][] = [
      ['owner/monitor/task', { ...task, eventId: randomUUID() }],
      ['owner/monitor/report', {}],
      ['owner/monitor/widget-session', { action: 'create' }],
    ]
    for (const [path, body] of sent)
      expect(await server.ask(path, { token: member, body })).toMatchObject({ status: 403 })

    const { answer } = await server.ask('library', { token: member })
    // The same token gains rights at once, since the role is changed in the database and not by
    // signing in again. An admin gets the plain health but still not the owner's snapshot.
    await db.updateTable('user').set({ role: 'admin' }).where('id', '=', answer.user.id).execute()
    expect(await server.ask('monitor', { token: member })).toMatchObject({ status: 200, answer: { status: 'healthy' } })
    expect(await server.ask('owner/monitor', { token: member })).toMatchObject({ status: 403 })
  })

  test('the snapshot counts people and their campaigns, and says what nobody measures', async () => {
    const { server } = running
    const token = await signUpOwner(server)
    // Totals are compared with those from before, so accounts and campaigns that are already in
    // the database don't matter.
    const totals = async () => (await server.ask('owner/monitor', { token })).answer.health.stats
    const before = await totals()
    await host(server, randomCampaign())
    // A rehearsal must not count as a shared campaign: after one hosted campaign and this one, the
    // total is higher by 1, not by 2.
    const rehearsal = await server.ask('owner/test-mode', {
      token,
      body: { action: 'create', characters: 2, gold: 10, hp: 10 },
    })
    expect(rehearsal.status).toBe(200)
    expect(await totals()).toMatchObject({
      accounts: (before?.accounts ?? 0) + 1,
      sharedCampaigns: (before?.sharedCampaigns ?? 0) + 1,
    })
    const { answer } = await server.ask('owner/monitor', { token })
    expect(answer).toMatchObject({
      schemaVersion: 2,
      overall: { reason: 'Every required component passed its latest check.' },
      traffic: { state: 'not-connected' },
    })
    expect(answer.diagnostics?.filter(({ coverageLimit }) => coverageLimit)).toHaveLength(3)
  })

  test('a widget’s session opens the snapshot alone, and ends with the owner’s role or a restriction', async () => {
    const { server, db } = running
    const owner = await signUpOwner(server)
    const change = (body: object) => server.ask('owner/monitor/widget-session', { token: owner, body })
    const opens = async (token: string | undefined) => (await server.ask('owner/monitor', { token })).status
    // The empty default merely satisfies the type; the next check fails unless a token that opens
    // the snapshot came back.
    const { token: first = '' } = (await change({ action: 'create' })).answer
    // A widget's token is no sign-in: it opens the snapshot, while the library and even the
    // monitor's history answer 401.
    expect([await opens(first), (await server.ask('library', { token: first })).status]).toEqual([200, 401])
    expect((await server.ask('owner/monitor/history', { token: first })).status).toBe(401)
    // The table may hold no readable token, so the whole of it is searched for the one just given
    // out.
    expect(JSON.stringify(await db.selectFrom('widgetSession').selectAll().execute())).not.toContain(first)

    // Naming the previous token replaces it: the first stops working as the second starts.
    const { token: second } = (await change({ action: 'create', previousToken: first })).answer
    expect([await opens(first), await opens(second)]).toEqual([401, 200])
    // The widget's session doesn't hang on the sign-in that created it, so signing out leaves it
    // open.
    await server.ask('auth/sign-out', { token: owner, body: {} })
    expect(await opens(second)).toBe(200)

    // A new owner takes over here, which ends the session of the former one.
    const next = await signUpOwner(server)
    expect(await opens(second)).toBe(401)
    const { answer } = await server.ask('owner/monitor', { token: next })
    const third = (await server.ask('owner/monitor/widget-session', { token: next, body: { action: 'create' } })).answer
    // The address is that of the present owner, taken from the snapshot. Naming the same account
    // again ends its widget session too, although its own sign-in goes on working and creates the
    // fourth one below.
    await nameOwner(db, answer.account.email)
    expect(await opens(third.token)).toBe(401)

    const fourth = (await server.ask('owner/monitor/widget-session', { token: next, body: { action: 'create' } }))
      .answer
    const restrict = (status: 'revoked' | 'active') =>
      db.updateTable('user').set({ status }).where('email', '=', answer.account.email).execute()
    expect(await opens(fourth.token)).toBe(200)
    await restrict('revoked')
    expect(await opens(fourth.token)).toBe(401)
    // Lifting the restriction doesn't revive the session: it has ended for good and the widget
    // needs a new one.
    await restrict('active')
    expect(await opens(fourth.token)).toBe(401)
  })

  test('a task’s time belongs to the state that began it, as far as somebody told of it', async () => {
    const { server } = running
    const token = await signUpOwner(server)
    // Each call gets a fresh event ID unless the fields bring one, since they are spread last. The
    // same goes for the revision, which is 0 by default.
    const send = (fields: object) =>
      server.ask('owner/monitor/task', { token, body: { ...task, eventId: randomUUID(), ...fields } })
    const current = async () => (await server.ask('owner/monitor', { token })).answer.developmentStatus
    const eventId = randomUUID()
    // The first event raises the task from revision 0 to 1. Sent again unchanged it is accepted
    // without effect, with another title under the same ID it is refused as 400, and a new event
    // that still names revision 0 is stale and gets 409.
    expect((await send({ eventId })).status).toBe(200)
    expect((await send({ eventId })).status).toBe(200)
    expect((await send({ eventId, title: 'Other' })).status).toBe(400)
    expect((await send({ title: 'Stale' })).status).toBe(409)
    laterBy(10 * minute)
    await send({ revision: 1, state: 'testing', progress: 'Built' })
    laterBy(hour)
    expect(await current()).toMatchObject({ warning: { message: expect.stringContaining('Nothing was heard') } })
    await send({ revision: 2, state: 'completed', progress: 'Built' })
    const { task: done, warning } = (await current()) ?? {}
    expect([warning, done?.revision, done?.active]).toEqual([undefined, 3, false])
    // Active lasted the 10 minutes before testing was reported. Of the 60 minutes of testing, 15
    // are credited to it and the other 45 count as unobserved, because nothing was heard
    // meanwhile. Rounding absorbs the time that the requests themselves take.
    expect(Math.round((done?.timings.active ?? 0) / minute)).toBe(10)
    expect(Math.round((done?.timings.testing ?? 0) / minute)).toBe(15)
    expect(Math.round((done?.unobservedMs ?? 0) / minute)).toBe(45)
  })

  test('a log is registered, kept, retired and reinstated', async () => {
    const { server } = running
    const token = await signUpOwner(server)
    const send = async (path: SentPath, body: object) => (await server.ask(path, { token, body })).answer
    const log = { id: 'backups', name: 'Backups', description: 'The nightly copy.', mode: 'external', expectedMs: hour }
    expect(await send('owner/monitor/registry', log)).toEqual({})
    // The first ID was registered just above. The second was not, but belongs to a log that the
    // server brings along, so it is taken as well.
    for (const id of ['backups', 'monitoring'])
      expect(await send('owner/monitor/registry', { ...log, id })).toEqual({
        error: `There is already a log with the ID "${id}". Choose another one.`,
      })

    // The text serves two checks: the percent sign must be searchable as a plain character, and
    // the mail address must not come back.
    const summary = '100% done, see mail@example.org'
    const entry = {
      id: randomUUID(),
      source: 'backups',
      summary,
      observedAt: Date.now(),
      coverage: true,
      outcome: 'observed',
    }
    expect(await send('owner/monitor/entry', entry)).toEqual({})
    // Sending the same entry twice is harmless, but its ID can't be used for another text. An
    // entry for an unknown log is refused.
    expect(await send('owner/monitor/entry', entry)).toEqual({})
    expect(await send('owner/monitor/entry', { ...entry, summary: 'Else' })).toHaveProperty('error')
    expect(await send('owner/monitor/entry', { ...entry, id: 'x', source: 'nowhere' })).toHaveProperty('error')
    const find = async (q: string) =>
      (await server.ask(`owner/monitor/history?q=${encodeURIComponent(q)}&source=`, { token })).answer.entries
    expect(await find('100% DONE')).toMatchObject([{ id: entry.id, summary: '100% done, see [email removed]' }])
    // As a wildcard, the percent sign would let this match "100% done". Nothing is found because
    // it is compared literally.
    expect(await find('1%d')).toEqual([])

    const retire = { id: 'backups', revision: 0, eventId: randomUUID(), reason: 'Moved' }
    // A log that the server brings along can't be retired.
    expect(await send('owner/monitor/registry/retire', { ...retire, id: 'monitoring' })).toHaveProperty('error')
    expect(await send('owner/monitor/registry/retire', retire)).toEqual({})
    // The repeated event ID makes this a resend, so the revision goes from 0 to 1 once and not to
    // 2.
    expect(await send('owner/monitor/registry/retire', retire)).toEqual({})
    const known = async () => (await server.ask('owner/monitor/registry', { token })).answer.logs.at(-1)
    expect(await known()).toMatchObject({ revision: 1, retired: { retiredBy: { name: 'Olga' }, reason: 'Moved' } })
    // Still names revision 0, while retiring made it 1, and is therefore refused. The refused
    // event doesn't use up its ID: the next call sends the same one with the right revision.
    const back = { ...retire, eventId: randomUUID(), reason: '' }
    expect(await send('owner/monitor/registry/reinstate', back)).toHaveProperty('error')
    expect(await send('owner/monitor/registry/reinstate', { ...back, revision: 1 })).toEqual({})
    expect(await known()).toMatchObject({ revision: 2, retirements: [{ reinstatedBy: { name: 'Olga' } }] })
    expect(await known()).not.toHaveProperty('retired')
  })

  test('pages of the history follow one another without a gap', async () => {
    const { server } = running
    const token = await signUpOwner(server)
    const write = (index: number) => {
      // Times lie one millisecond apart, and the entries are sent at once, so they may be stored
      // in another order than that of their times.
      const entry = { source: 'reports', summary: `Page test ${index}`, observedAt: Date.now() - index }
      const body = { ...entry, id: randomUUID(), coverage: false, outcome: 'observed' }
      return server.ask('owner/monitor/entry', { token, body })
    }
    await Promise.all(Array.from({ length: 60 }, (_, index) => write(index)))
    const first = (await server.ask('owner/monitor/history?q=page+test&source=', { token })).answer
    const path = `owner/monitor/history?q=page+test&source=&before=${first.next}` as const
    const second = (await server.ask(path, { token })).answer
    // Of 60 entries the first page holds 50 and the second the other 10, without a further page.
    // Sixty different summaries then prove that none is missing or shown twice.
    expect([first.entries.length, second.entries.length, second.next]).toEqual([50, 10, undefined])
    const summaries = [...first.entries, ...second.entries].map(({ summary }) => summary)
    expect(new Set(summaries).size).toBe(60)
  })

  test.each([
    { timezone: 'Europe/Atlantis', error: 'This time zone is unknown. Use a name such as Europe/Berlin.' },
    { timezone: '+02:00', error: 'This time zone is unknown. Use a name such as Europe/Berlin.' },
    { reportTime: '24:00', error: 'Enter the report time as hours and minutes.' },
    { heartbeatMs: 0, error: 'A threshold is at least one minute.' },
  ])('refuses settings: $error', async ({ error, ...fields }) => {
    const { server } = running
    const token = await signUpOwner(server)
    const { answer } = await server.ask('owner/monitor/registry', { token })
    // Starts from the settings in force and changes one field, so the error can come from that
    // field alone.
    const body = { ...answer.settings, ...fields }
    expect(await server.ask('owner/monitor/settings', { token, body })).toMatchObject({
      status: 400,
      answer: { error },
    })
  })
})
