/*
 * Drives a test server through the work of the staff: who may act on whom, what a ban closes, how
 * reports are decided, what visitors read and how campaigns are totalled. The suite runs once for
 * each entry of `testDatabases`. One setup signs up the four roles and a victim, whom the tests
 * share, so what one test does to them is still there for the next. The database is written
 * directly only to give an account a role, a state or a name. Where time matters, the clock of
 * this process is moved, and the server under test follows it.
 */
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { keyedHash } from '../keyed-hash.ts'
import { startRooms } from '../rooms/room-service.ts'
import { host, join, read, send, signUp } from '../testing/play.ts'
import { runTestServer } from '../testing/run-test-server.ts'
import { testDatabases } from '../testing/test-server.ts'
import { readAnalytics, roomCounter } from './count-rooms.ts'

const day = 86_400_000
const password = 'correct horse battery'

/**
 * What a test needs to act as an account. The token is the session from the sign-up, so it stops
 * working once a ban ends that session.
 */
interface Person {
  id: string
  email: string
  token: string
}

describe.each(testDatabases)('the staff on %s', (database) => {
  const running = runTestServer(database)
  // Empty until `beforeAll` fills it. The default viewer in `list` is looked up at the call, not
  // here, so it may name the owner already.
  const people = {} as Record<AccountRole, Person>
  let victim: Person

  // Signs up like a visitor, asks the server for the new id and address, then writes the role
  // straight into the table: the staff action refuses to make an owner. The token from before the
  // change goes on working with the new role.
  const person = async (role: AccountRole, name: string = role): Promise<Person> => {
    const { server, db } = running
    const token = await signUp(server, name)
    const { id, email } = (await server.ask('library', { token })).answer.user
    await db.updateTable('user').set({ role }).where('id', '=', id).execute()
    return { id, email, token }
  }
  // Asserts nothing itself, so that a test can look at a refusal as well as at a session.
  const signIn = async ({ email }: Person, guess = password) => {
    const { token, answer } = await running.server.ask('auth/sign-in/email', { body: { email, password: guess } })
    return { token, ...(answer as { error?: string; accountId?: string }) }
  }
  const revisionOf = async ({ id }: Person) =>
    (await running.db.selectFrom('user').select('revision').where('id', '=', id).executeTakeFirstOrThrow()).revision
  // Reads the member's revision just before acting, so the request is up to date unless `fields`
  // brings another one. `fields` is spread last and wins over each default: `{ until: null }`
  // turns the seven days into a ban without an end.
  const act = async (actor: Person, member: Person, action: string, fields: object = {}) => {
    const body = { id: member.id, revision: await revisionOf(member), action, reason: 'Because.', role: 'member' }
    return running.server.ask('staff/action', {
      token: actor.token,
      body: { ...body, until: Date.now() + 7 * day, ...fields },
    })
  }
  // Asks as the owner, whoever is meant. The newest line comes first.
  const historyOf = async ({ id }: Person) =>
    (await running.server.ask('staff/member', { token: people.owner.token, body: { id } })).answer.history ?? []
  const list = async (query: string, { token } = people.owner) =>
    (await running.server.ask(`staff/members?${query}`, { token })).answer

  // The victim is an account apart from the four, because the test of rights rewrites its role
  // again and again while the actors must keep theirs.
  beforeAll(async () => {
    for (const role of ['owner', 'admin', 'moderator', 'member'] as const) people[role] = await person(role)
    victim = await person('member', 'Vic')
  })

  test('every role may do exactly what is its own to every role, each time with a line in the history', async () => {
    // Each name stands for one request. The three bans differ only in their end, since the length
    // decides who may impose them.
    const actions: Record<string, [string, object]> = {
      warn: ['warn', {}],
      clear: ['clear-profile', {}],
      'ban 30': ['ban', { until: Date.now() + 30 * day }],
      'ban 90': ['ban', { until: Date.now() + 90 * day }],
      'ban ever': ['ban', { until: null }],
      revoke: ['revoke', {}],
      restore: ['restore', {}],
      sessions: ['sessions', {}],
      role: ['role', { role: 'moderator' }],
    }
    const byModerators = ['warn', 'clear', 'ban 30']
    const byAdmins = [...byModerators, 'ban 90', 'ban ever', 'revoke', 'restore', 'sessions']
    const byOwner = [...byAdmins, 'role']
    // First the actor, then the role of the target. A missing entry means no rights at all: nobody
    // may act on an owner, not even the owner.
    const mayDo: Record<AccountRole, Partial<Record<AccountRole, string[]>>> = {
      owner: { admin: byOwner, moderator: byOwner, member: byOwner },
      admin: { member: byAdmins },
      moderator: { member: byModerators },
      member: {},
    }
    // Four actors, five targets and nine actions make 180 requests.
    for (const [actor, allowed] of Object.entries(mayDo) as [AccountRole, Partial<Record<AccountRole, string[]>>][])
      for (const role of ['owner', 'admin', 'moderator', 'member', 'self'] as const) {
        // For `self` the actor is the target and keeps the role; otherwise the victim is given the
        // role in question.
        const target = role === 'self' ? people[actor] : victim
        const passed: string[] = []
        const before = (await historyOf(target)).length
        for (const [name, [action, fields]] of Object.entries(actions)) {
          // Undoes the action before. Without this, a victim banned for good by one request would
          // meet the next one as a banned account, and the result would depend on the order of the
          // list.
          const fresh = { status: 'active', banUntil: null, ...(role !== 'self' && { role }) } as const
          await running.db.updateTable('user').set(fresh).where('id', '=', target.id).execute()
          const { status } = await act(people[actor], target, action, fields)
          // A 400 or 409 would mean that the request itself was wrong, and mustn't pass for a
          // missing right.
          expect([200, 403]).toContain(status)
          if (status === 200) passed.push(name)
        }
        const rights = role === 'self' ? [] : (allowed[role] ?? [])
        // Actor and role stand on both sides only so that a failure tells which pair it was.
        expect([actor, role, passed.toSorted()]).toEqual([actor, role, rights.toSorted()])
        const history = await historyOf(target)
        // Each allowed action adds one line and a refused one adds none: an admin leaves 8 lines
        // on a member, a moderator 3.
        expect(history.length - before).toBe(rights.length)
        // The history gives the actor's name, which equals the role here because `person` names an
        // account after its role by default.
        if (rights.length > 0) expect(history[0]).toMatchObject({ reason: 'Because.', actor })
      }
  })

  test('whoever is no member of the staff reads nothing here, and only the owner what is the owner’s', async () => {
    const { server } = running
    const ask = async (path: 'staff/members' | 'owner' | 'owner/analytics' | 'staff/community-reports') => {
      // From no session up to the owner; the lists of statuses below are in this order. No session
      // gives 401, a role that is too low 403.
      const askers = [undefined, people.member.token, people.moderator.token, people.admin.token, people.owner.token]
      return Promise.all(askers.map(async (token) => (await server.ask(path, { token })).status))
    }
    expect(await ask('staff/members')).toEqual([401, 403, 200, 200, 200])
    expect(await ask('staff/community-reports')).toEqual([401, 403, 200, 200, 200])
    expect(await ask('owner')).toEqual([401, 403, 403, 403, 200])
    expect(await ask('owner/analytics')).toEqual([401, 403, 403, 403, 200])
  })

  test('a ban ends sessions and closes seats until it is over, and says so only after the right password', async () => {
    const { server } = running
    const restricted = 'This campaign seat belongs to a restricted account.'
    const bea = await person('member', 'Bea')
    // Two purses make two seats at one table: Bea takes hers with her account, the other goes to a
    // guest who must not feel her ban.
    const dm = await host(server, campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })] }))
    const seat = await join(server, dm, 'ana', {}, bea.token)
    const guest = await join(server, dm, 'ben')
    expect(await act(people.moderator, bea, 'ban', { until: Date.now() + day })).toMatchObject({ status: 200 })

    // The token from her sign-up is dead at once, not only at the next sign-in.
    expect(await server.ask('library', { token: bea.token })).toMatchObject({ status: 401 })
    await expect(read(server, seat)).rejects.toThrow(restricted)
    await expect(send(server, seat, [])).rejects.toThrow(restricted)
    await read(server, guest)
    // A wrong password gets the usual answer, so a stranger doesn't learn that the account is
    // banned.
    expect((await signIn(bea, 'wrong')).error).toBe('The email address or the password is wrong.')
    expect((await signIn(bea)).error).toMatch(/^Account suspended until \d+ \w+ \d{4}, \d\d:\d\d UTC\.$/)
    expect(await list('q=bea&status=banned&offset=0')).toMatchObject({ total: 1, members: [{ status: 'banned' }] })

    // One minute past the end of the ban. From here on the clock stands still at that moment,
    // until `mockRestore`.
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + day + 60_000)
    const { token } = await signIn(bea)
    expect(await server.ask('library', { token })).toMatchObject({ status: 200 })
    await read(server, seat)
    // Nobody lifted the ban. The list works out the status from the end of the ban and the present
    // time, and leaves out an end that has passed.
    expect(await list('q=bea&status=active&offset=0')).toMatchObject({
      members: [{ status: 'active', ban_until: null }],
    })
    later.mockRestore()

    await act(people.admin, bea, 'ban', { until: null })
    // Only whoever knows the password hears whose campaigns the device may hand out.
    expect((await signIn(bea, 'wrong')).accountId).toBeUndefined()
    expect(await signIn(bea)).toMatchObject({ error: 'This account is permanently banned.', accountId: bea.id })
    await act(people.admin, bea, 'revoke')
    expect((await signIn(bea)).error).toBe('Account access was revoked.')
    // A short ban would let in whom somebody else has shut out for good.
    expect(await act(people.moderator, bea, 'ban', { until: Date.now() + day })).toMatchObject({ status: 403 })
    // Restoring opens the sign-in and also the seat that she took before the ban, without joining
    // again.
    await act(people.admin, bea, 'restore')
    expect((await signIn(bea)).token).not.toBe('')
    await read(server, seat)
  })

  test('a warning reaches its member, and a cleared profile is empty on every device', async () => {
    const { server } = running
    const { id, token, ...rest } = await person('member', 'Wim')
    const wim = { id, token, ...rest }
    const profile = { name: 'Wim', introduction: 'Rude words', portrait: '', contact_email: 'wim@example.org' }
    // The revision is the one the sender last saw; the save at the end uses this to play a device
    // that is behind.
    const save = (revision: number) =>
      server.ask('profile', {
        token,
        body: { ...profile, share_contact: false, email_opt_in: false, revision },
      })
    await save(0)
    const detail = async (viewer: Person) =>
      (await server.ask('staff/member', { token: viewer.token, body: { id } })).answer.profile
    // The member doesn't share the address, yet an admin reads it. A moderator gets an empty text
    // in its place.
    expect((await detail(people.admin)).contact_email).toBe('wim@example.org')
    expect((await detail(people.moderator)).contact_email).toBe('')

    // Absent, not zero, as long as there is nothing to tell the member.
    const noticeAt = async () => (await server.ask('activity', { token })).answer.noticeAt
    expect(await noticeAt()).toBeUndefined()
    await act(people.moderator, wim, 'warn', { reason: 'Mind your words.' })
    expect(await noticeAt()).toBeGreaterThan(0)
    // The answer goes back whole with three fields replaced, so that the rest of the form is as
    // the server gave it.
    const { answer: shown } = await server.ask('community', { token })
    await server.ask('community', {
      token,
      body: { ...shown, lfg_note: 'Insults', games: ['Insults'], discord: 'wim' },
    })
    await act(people.moderator, wim, 'clear-profile')
    // Clearing reaches the community profile too, not just the picture and introduction.
    expect((await server.ask('community', { token })).answer).toMatchObject({ lfg_note: '', games: [], discord: '' })
    const { notices, profile: left } = (await server.ask('library', { token })).answer
    const cleared = 'The picture and the texts of your profile were cleared.'
    // Newest first. For the clearing, `act` sent the reason “Because.”, but the member reads this
    // fixed sentence instead.
    expect(notices.map(({ reason }) => reason)).toEqual([cleared, 'Mind your words.'])
    expect(left).toMatchObject({ name: 'Wim', introduction: '', contact_email: '' })
    // A device that still shows the old profile can't write the cleared words back: the clearing
    // made its revision stale.
    expect(await save(1)).toMatchObject({ status: 409 })
  })

  test('a reported profile is hidden and shown again with a reason, by somebody else than its member', async () => {
    const { server } = running
    const [mod, rude] = [await person('moderator', 'Mo'), await person('member', 'Rudy')]
    // Both profiles become public and are reported once each, first the moderator's and then
    // Rudy's.
    for (const { token, handle } of [
      { ...mod, handle: 'Momo' },
      { ...rude, handle: 'Rudy' },
    ]) {
      const { answer } = await server.ask('community', { token })
      await server.ask('community', { token, body: { ...answer, handle, visibility: 'public' } })
      const body = { handle, reason: 'Insults people' }
      await server.ask('community-report', { token: people.member.token, body })
    }
    const decide = (handle: string, action: string, reason = 'Seen.') =>
      server.ask('staff/community-action', { token: mod.token, body: { handle, action, reason } })
    // Cuts each report down to its handle and whether the profile is hidden. It asks as an admin
    // unless told otherwise.
    const reports = async ({ token } = people.admin) => {
      const { answer } = await server.ask('staff/community-reports', { token })
      return answer.reports.map(({ handle, community_hidden }) => [handle, community_hidden])
    }
    const visible = async () => (await server.ask('community/profile/rudy')).status
    const hears = async ({ token }: { token: string }) =>
      'reportedAt' in (await server.ask('activity', { token })).answer
    const { answer: own } = await server.ask('community', { token: people.owner.token })
    const boss = { ...own, handle: 'Boss', visibility: 'public' as const }
    await server.ask('community', { token: people.owner.token, body: boss })
    // A moderator has no right over the owner's community profile either.
    expect((await decide('Boss', 'hide')).status).toBe(403)
    expect(await reports()).toEqual([
      ['Rudy', false],
      ['Momo', false],
    ])
    // Mo isn't shown the report about herself, whereas the admin above sees both.
    expect(await reports(mod)).toEqual([['Rudy', false]])
    expect([await hears(mod), await hears(people.member)]).toEqual([true, false])
    // Opening one's own record gives a moderator no history, so nobody on that level learns there
    // what was noted about them.
    const { answer: self } = await server.ask('staff/member', { token: mod.token, body: { id: mod.id } })
    expect([self.profile.introduction, self.history]).toEqual(['', undefined])
    // Another report of the same member takes the place of the first, here and in the list of what is hidden.
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 1000)
    // Stamped one second ahead, so that it is newer than the `read_until` of the dismissal that
    // follows.
    await server.ask('community-report', {
      token: people.member.token,
      body: { handle: 'Rudy', reason: 'Does it again' },
    })
    later.mockRestore()
    // What came since the list was read isn’t dismissed with it.
    const stale = { handle: 'Rudy', action: 'dismiss', reason: '', read_until: Date.now() }
    await server.ask('staff/community-action', { token: mod.token, body: stale })
    // Still one entry for Rudy after two reports, and still open after the dismissal.
    expect(await reports(mod)).toEqual([['Rudy', false]])
    // Hiding needs a reason, and blanks don't count as one.
    expect((await decide('Rudy', 'hide', ' ')).status).toBe(400)
    // Mo can't settle the report about herself.
    expect((await decide('Momo', 'dismiss')).status).toBe(400)
    expect(await visible()).toBe(200)

    // The second click counts for nothing.
    for (let clicks = 0; clicks < 2; clicks += 1) expect((await decide('rudy', 'hide')).status).toBe(200)
    // Hidden from visitors, but still listed for the staff and marked as such, so that somebody
    // can show it again.
    expect([await visible(), await reports()]).toEqual([
      404,
      [
        ['Rudy', true],
        ['Momo', false],
      ],
    ])
    // A hidden profile stays in the list but no longer calls for attention.
    expect(await hears(mod)).toBe(false)
    const { notices } = (await server.ask('library', { token: rude.token })).answer
    // One notice for two clicks.
    expect(notices.map(({ reason }) => reason)).toEqual([expect.stringMatching(/^Your community profile was hidden/)])
    await decide('Rudy', 'show')
    // Showing it again settles the matter: the profile is public and its entry is gone.
    expect([await visible(), await reports()]).toEqual([200, [['Momo', false]]])
    // Two lines for three requests, as the repeated click left none.
    expect((await historyOf(rude)).map(({ action }) => action)).toEqual([
      'Community profile shown again',
      'Community profile hidden',
    ])
    // Without a handle there is nothing to decide about, until there is one again.
    const rename = async (handle: string, visibility: 'off' | 'public') => {
      // Takes the current answer as a base, so that only the handle and the visibility change.
      const { answer } = await server.ask('community', { token: rude.token })
      await server.ask('community', { token: rude.token, body: { ...answer, handle, visibility } })
    }
    await decide('Rudy', 'hide')
    await rename('', 'off')
    expect(await reports()).toEqual([['Momo', false]])
    await rename('Rudy', 'public')
    // Giving up the handle and taking it again doesn't get a member out of hiding: the mark stayed
    // with the account.
    expect((await reports())[0]).toEqual(['Rudy', true])
    await decide('Rudy', 'show')
    // Nobody finds a member whose access is restricted.
    await act(people.admin, rude, 'revoke')
    // The profile was shown again just before, so this 404 comes from the revoked access alone.
    expect(await visible()).toBe(404)
  })

  test('an action that rests on something wrong changes nothing', async () => {
    // The victim has been acted on since signing up, so revision 0 is long past.
    const stale = await act(people.owner, victim, 'warn', { revision: 0 })
    expect(stale).toMatchObject({ status: 409, answer: { error: expect.stringContaining('member changed') } })
    const before = await revisionOf(victim)
    // Five days is refused although 1, 30 and 90 days pass elsewhere in these tests. The third end
    // lies 22 hours ahead, which is too far off a full day to count as one. A reason of blanks is
    // as good as none.
    for (const [action, fields] of [
      ['ban', { until: Date.now() + 5 * day }],
      ['ban', { until: Date.now() - day }],
      ['ban', { until: Date.now() + day - 2 * 3_600_000 }],
      ['role', { role: 'owner' }],
      ['role', { role: 'queen' }],
      ['promote', {}],
      ['warn', { reason: '  ' }],
    ] as const)
      expect(await act(people.owner, victim, action, fields)).toMatchObject({ status: 400 })
    // An end in the past gets a sentence about the clock, since the end comes from the sender's
    // device and its clock may be wrong.
    const wrongClock = await act(people.owner, victim, 'ban', { until: Date.now() - day })
    expect(wrongClock.answer).toMatchObject({ error: expect.stringMatching(/clock.*UTC/) })

    // Eleven minutes on, the owner's session is too old for changing roles, though the same
    // request passed in the test of rights. The sentence must tell how to go on.
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 11 * 60_000)
    const late = await act(people.owner, victim, 'role')
    later.mockRestore()
    expect(late.answer).toMatchObject({ error: expect.stringMatching(/sign out and sign in again.*staff roles/i) })
    // Checked after all refusals together: not one of them raised the revision.
    expect(await revisionOf(victim)).toBe(before)
  })

  test('members are found by any part of their name, and by their address only for those who may read it', async () => {
    const odd = await person('member')
    // A name with both wildcards of SQL's LIKE and a capital letter outside ASCII.
    await running.db.updateTable('user').set({ name: 'Élodie 100%_' }).where('id', '=', odd.id).execute()
    const found = async (text: string, viewer = people.owner) => {
      const { members } = await list(`q=${encodeURIComponent(text)}&status=all&offset=0`, viewer)
      return members.map(({ id }) => id)
    }
    // Taken as wildcards, `%` and `_` would find everybody; they must find only the name that
    // contains them. `ÉLODIE` checks that case is ignored beyond ASCII, too.
    for (const text of ['%', '_', 'ÉLODIE', '0%_']) expect(await found(text)).toEqual([odd.id])
    expect(await found(people.admin.email)).toEqual([people.admin.id])
    // An empty result, not a member with the address left out: a match alone would confirm whose
    // address it is.
    expect(await found(people.admin.email, people.moderator)).toEqual([])
    // Searches the whole answer as text, so that an address in an unexpected field is noticed as
    // well.
    expect(JSON.stringify(await list('q=&status=all&offset=0', people.moderator))).not.toContain('example.org')

    const { total, members } = await list('q=&status=all&offset=0')
    // An offset of 2 must skip exactly the first two: with 12 members, 10 remain and begin with
    // the third. This needs the same order in both requests.
    const rest = (await list('q=&status=all&offset=2')).members
    expect([members.length, rest.length]).toEqual([total, total - 2])
    expect(rest[0]).toEqual(members[2])
    expect(await running.server.ask('staff/members?status=queen', { token: people.owner.token })).toMatchObject({
      status: 400,
    })
  })

  test('visitors read what the owner published, and follow only a safe donation link', async () => {
    const { server } = running
    const { token } = people.owner
    // The blanks around title and message are there to be trimmed; the line break inside the
    // message must survive.
    const announce = (fields: object) =>
      server.ask('owner/announcement', {
        token,
        body: { title: ' News ', message: 'A\nB ', published: true, ...fields },
      })
    const shown = async () => (await server.ask('site-announcement')).answer.announcement
    // The same text sent twice with the same revision counts once, as when an answer got lost:
    // both times the revision is 1. Different text with that old revision is a conflict, as the
    // 409 below shows.
    for (let tries = 0; tries < 2; tries += 1)
      expect(await announce({ revision: 0 })).toMatchObject({ answer: { revision: 1 } })
    expect(await shown()).toEqual({ title: 'News', message: 'A\nB' })
    expect(await announce({ revision: 0, title: 'Old' })).toMatchObject({ status: 409 })
    expect(await announce({ revision: 1, message: ' ' })).toMatchObject({ status: 400 })
    // An empty message is fine as long as it isn't published; visitors then get null.
    await announce({ revision: 1, message: '', published: false })
    expect(await shown()).toBeNull()

    // Donations count their own revisions: they begin at 0 although the announcement has moved on.
    const donate = (donationUrl: string, revision = 0) =>
      server.ask('owner/donations', { token, body: { donationUrl, revision } })
    // In turn: no encryption, a script, no host, a name before the real host, and no URL at all.
    for (const wrong of ['http://a.example', 'javascript:alert(1)', 'https://', 'https://shop@evil.example', 'give'])
      expect(await donate(wrong)).toMatchObject({ status: 400 })
    expect(await donate(' https://give.example/us ')).toMatchObject({ answer: { revision: 1 } })
    expect((await server.ask('site-donations')).answer).toEqual({ donationUrl: 'https://give.example/us' })
    // An empty link closes the donations and is a change like any other, so the revision rises.
    expect(await donate('', 1)).toMatchObject({ answer: { donationUrl: '', revision: 2 } })
  })

  test('the totals have every line of every campaign once, also after its session has ended', async () => {
    const { server, db } = running
    // A line in Ana's purse that has no transaction type unless `fields` gives one.
    const line = (id: string, copper: number, fields: Partial<LedgerLine> = {}): LedgerLine => {
      return { id, purseId: 'ana', shopId: null, summary: id, copper, at: 1, ...fields }
    }
    const table = campaign({
      purses: [purse(), purse({ id: 'fund', kind: 'party' }), purse({ id: 'npc', control: 'npc' })],
      holdings: [holding({ quantity: 3 })],
      ledger: [
        line('bread', -300, { transactionType: 'purchase' }),
        line('undone', -5000, { transactionType: 'purchase' }),
        line('void', 5000, { transactionType: 'void', reversalOf: 'undone' }),
        line('toll', -20, { transactionType: 'payment' }),
        line('horn', 70, { transactionType: 'sale' }),
        line('gift', -1000, { transactionType: 'transfer' }),
        line('found', 9, { transactionType: 'adjustment' }),
        line('old', -4),
      ],
    })
    const dm = await host(server, table)
    // A room service of its own on the same database, so that its reads can be watched apart from
    // the server's.
    const service = startRooms(db, keyedHash('x'.repeat(64)))
    const reads = vi.spyOn(service.rooms, 'read')
    // Starts a fresh counter, steps it until nothing is left to count, and returns what was stored
    // for this campaign.
    const count = async () => {
      const step = roomCounter(service)
      while (await step()) continue
      const { totals } = await db
        .selectFrom('roomTotals')
        .select('totals')
        .where('code', '=', dm.code)
        .executeTakeFirstOrThrow()
      return JSON.parse(totals) as object
    }
    // “undone” and its “void” drop out as a pair. Spent is 300 for bread and 20 for the toll; the
    // gift of 1000 only moved. Of the six lines left, five have a type and “old” is the
    // unclassified one.
    const money = {
      spentCopper: 320,
      purchaseCopper: 300,
      paymentCopper: 20,
      salesCopper: 70,
      purchaseCount: 1,
      transactionCount: 5,
      unclassifiedCount: 1,
    }
    const assets = { playerCharacters: 1, npcCharacters: 1, partyFunds: 1, inventoryQuantity: 3 }
    expect(await count()).toMatchObject({ ...money, ...assets, inventoryValueCopper: 300, completedSessions: 0 })
    // The session begins and ends without new money, so the sums must stay as they were: the lines
    // may neither vanish with the session nor count twice.
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }])
    const after = { ...money, ...assets, sessions: 1, completedSessions: 1 }
    // The second count finds nothing changed. With the one before the session that makes three
    // counts, but only two reads of this campaign.
    expect([await count(), await count()]).toMatchObject([after, after])
    // What didn't change isn't read again.
    expect(reads.mock.calls.filter(([code]) => code === dm.code)).toHaveLength(2)

    const { answer } = await server.ask('owner/analytics', { token: people.owner.token })
    expect(Object.values(answer.metrics)).toHaveLength(19)
    // Visitors get a single one of the 19 figures, and it must equal the owner's.
    expect((await server.ask('site-analytics')).answer.metrics).toEqual({ spentCopper: answer.metrics['spentCopper'] })
  })

  test('a new campaign counts at the next round, and the totals tell when all were counted', async () => {
    const { server, db } = running
    const begun = Date.now()
    // Registered before the clock is first moved, so that a failing test doesn't leave a false
    // time to the others.
    onTestFinished(() => void vi.useRealTimers())
    // Counts from `begun`, not from the last call: `pass(5)` is minute 5, not minute 6. No fake
    // timers are installed, so only the date moves and waiting works as usual.
    const pass = (minutes: number) => vi.setSystemTime(begun + minutes * 60_000)
    // One counter for all three rounds, unlike in the test before: when it last counted everything
    // is part of what is tested.
    const step = roomCounter(startRooms(db, keyedHash('x'.repeat(64))))
    const round = async () => {
      while (await step()) continue
      const { asOf, sharedCampaigns } = await readAnalytics(db)
      return { sharedCampaigns, minutes: Math.round((asOf - begun) / 60_000) }
    }
    pass(1)
    const { sharedCampaigns: before } = await round()
    await host(server, campaign())
    pass(5)
    // The new campaign is in the sum at minute 5, but `asOf` still says minute 1, when all were
    // last counted. By minute 40 a full round is due, and both agree.
    expect(await round()).toEqual({ sharedCampaigns: before + 1, minutes: 1 })
    pass(40)
    expect(await round()).toEqual({ sharedCampaigns: before + 1, minutes: 40 })
  })
})
