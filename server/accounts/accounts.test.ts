/*
 * Tries the account service from outside, through a test server, once for each kind of database. A
 * second connection to the same database lets tests look at what is stored, set counts and roles,
 * and call functions directly with a time of their choice. Ann and Bob sign up once and are shared
 * by the tests, which therefore depend on their order in places: the last one changes the roles of
 * both. Tests that use up guesses or end sessions mostly sign up an address of their own.
 * Everything written to the console is collected and searched at the end for addresses and
 * secrets.
 */
import { getMigrations } from 'better-auth/db/migration'
import { sql } from 'kysely'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import { type Database, connectDatabase } from '../database/connect.ts'
import { readSettings } from '../settings.ts'
import { host, join, read, send } from '../testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'
import { deleteAccount, nameOwner, newRecoveryKey } from './administration.ts'
import { createAuth } from './auth.ts'
import { countGuess, countRequest, forgetOldCounts } from './limits.ts'
import { openSessionByPassword } from './open-session.ts'
import { replaceRecoveryKey } from './recovery.ts'

const password = 'correct horse battery'
/**
 * Has no id, so saving it creates a new character each time unless a test adds an id or a request
 * key.
 */
const character = { name: 'Mira', description: 'A bard.', portrait: '' }

describe.each(testDatabases)('accounts on %s', (kind) => {
  let server: TestServer
  let database: Database
  let ann = ''
  let bob = ''
  // Takes every line that the console would have shown, for the check after the last test.
  const written = vi.fn<(...line: unknown[]) => void>()

  // `more` is spread last and can add fields or replace the usual ones, as the role that Ann asks
  // for.
  const signUp = (email: string, more = {}) =>
    server.ask('auth/sign-up/email', { body: { email, password, name: 'Ann', ...more } })
  // The address goes along twice, once for the test server and once in the header that proxies
  // use.
  const signIn = (email: string, guess: string, from?: string) =>
    server.ask('auth/sign-in/email', {
      body: { email, password: guess },
      from,
      headers: { 'x-forwarded-for': from ?? '' },
    })

  beforeAll(async () => {
    // Before the server starts, so that what it writes while starting is collected, too.
    for (const method of ['log', 'info', 'warn', 'error', 'debug'] as const)
      vi.spyOn(console, method).mockImplementation(written)
    server = await startTestServer(kind)
    // Opened with the address from the server's own settings: both see the same tables.
    database = await connectDatabase(readSettings(server.settings).databaseUrl)
    ann = (await signUp('Ann@example.org', { role: 'owner' })).token
    bob = (await signUp('bob@example.org')).token
  })
  afterAll(async () => {
    await database.db.destroy()
    await server.close()
    vi.restoreAllMocks()
    // Whatever happened above, the log names nobody and opens nothing.
    expect(written.mock.calls.flat().join('\n')).not.toMatch(/example\.org|Bearer|[\w-]{32}/)
  })

  test('the tables are those that the sign-in library expects', async () => {
    // The library compares its options with the tables that exist and lists what is lacking; two
    // empty lists mean that nothing is. The secret only fills its place, as no session is made
    // with it.
    const { toBeCreated, toBeAdded } = await getMigrations(createAuth(database, 'x'.repeat(64)).options)
    expect([toBeCreated, toBeAdded]).toEqual([[], []])
  })

  test('a new account is signed in as a member, and its address is taken', async () => {
    const { answer } = await server.ask('library', { token: ann })
    expect(answer).toMatchObject({ user: { email: 'ann@example.org', role: 'member' }, hasRecoveryKey: false })
    expect(await signUp('ANN@example.org')).toMatchObject({
      status: 409,
      answer: { error: 'This email address already has an account. Sign in, or use your recovery key.' },
    })
  })

  test('of two who sign up with one address at once, the second hears that it is taken', async () => {
    // Either of the two may be first, so the statuses are sorted before they are compared.
    const both = await Promise.all([signUp('ivy@example.org'), signUp('ivy@example.org')])
    expect(both.map(({ status }) => status).toSorted()).toEqual([200, 409])
  })

  test('an address is the same, however a browser writes its domain', async () => {
    await signUp('mia@xn--mller-kva.de')
    // 'xn--mller-kva.de' is the ASCII form of 'müller.de'. The account was made with one and opens
    // with the other.
    expect(await signIn('Mia@Müller.de', password)).toMatchObject({ status: 200 })
    // What follows the domain is not quietly cut off: the address as a whole is refused.
    expect(await signIn('mia@müller.de/x', password)).toMatchObject({
      answer: { error: 'Enter a valid email address.' },
    })
  })

  test('only a whole, living token speaks for an account', async () => {
    // True for any living session, not just Ann's: get-session answers without a user, and without
    // an error, when it knows nobody by the token.
    const isAnn = async (token: string) => (await server.ask('auth/get-session', { token })).answer.user !== undefined
    // A token is two parts with a dot between them: what the session table holds, and a signature
    // over it.
    const [secretless = '', signature = ''] = ann.split('.')
    expect(await isAnn(ann)).toBe(true)
    // What stands in the database, with and without a signature of somebody else's.
    const stored = await database.db.selectFrom('session').select('token').execute()
    // Makes sure that the next checks mean something: the first part really is what stands in the
    // table.
    expect(stored.map(({ token }) => token)).toContain(secretless)
    expect(await isAnn(secretless)).toBe(false)
    // A signature fits only the part that it was made for, so the halves of two valid tokens make
    // no third, whichever way they are combined.
    expect(await isAnn(`${secretless}.${bob.split('.')[1]}`)).toBe(false)
    expect(await isAnn(`${bob.split('.')[0]}.${signature}`)).toBe(false)

    // A session of its own, because signing out ends it and later tests still need `ann`.
    const { token } = await signIn('ann@example.org', password)
    expect(await isAnn(token)).toBe(true)
    await server.ask('auth/sign-out', { token, body: {} })
    expect(await isAnn(token)).toBe(false)
    // Where an account is needed, an ended session is refused with 401 instead of getting an empty
    // answer.
    expect(await server.ask('activity', { token })).toMatchObject({ status: 401 })
    expect(await server.ask('auth/sign-out', { token, body: {} })).toMatchObject({ status: 200 })
  })

  test('a session ends after thirty days, however often it is used', async () => {
    const { token } = await signIn('ann@example.org', password)
    // Only the clock moves: 29.9 days of 86,400,000 milliseconds each, just short of the end.
    const at = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 29.9 * 86_400_000)
    expect(await server.ask('activity', { token })).toMatchObject({ status: 200 })
    // Here `Date.now()` already gives the moved time, so this makes 29.9 + 0.2 = 30.1 days. The
    // use just before has not put off the end.
    at.mockReturnValue(Date.now() + 0.2 * 86_400_000)
    expect(await server.ask('activity', { token })).toMatchObject({ status: 401 })
    at.mockRestore()
  })

  test('an unknown address and a wrong password answer alike and take alike', async () => {
    const ask = async (email: string) => {
      const start = performance.now()
      const { status, answer } = await signIn(email, 'wrong')
      return { status, answer, time: performance.now() - start }
    }
    type Tries = Awaited<ReturnType<typeof ask>>[]
    const known: Tries = []
    const unknown: Tries = []
    // By turns: a machine that is busy for a while is so for both.
    for (let turn = 0; turn < 3; turn += 1) {
      known.push(await ask('bob@example.org'))
      unknown.push(await ask('eve@example.org'))
    }
    expect(known[0]).toMatchObject({ status: 400, answer: { error: 'The email address or the password is wrong.' } })
    expect(unknown[0]).toMatchObject({ status: known[0]?.status, answer: known[0]?.answer })
    // The shortest of three tries is the one that other work on the machine disturbed least.
    const quickest = (tries: { time: number }[]) => Math.min(...tries.map(({ time }) => time))
    // If no hash were computed for an unknown address, its answer would come many times sooner and
    // tell that there is no account. A third leaves room for chance: with 90 ms for the known one,
    // the other must take more than 30.
    expect(quickest(unknown)).toBeGreaterThan(quickest(known) / 3)
  })

  test('ten wrong passwords are slowed down, from wherever they seem to come, and no right ones', async () => {
    await signUp('cat@example.org')
    // One more than the five tries that an address has in a minute: this passes only because a
    // right password clears the count.
    for (let time = 0; time < 6; time += 1)
      expect(await signIn('cat@example.org', password)).toMatchObject({ status: 200 })
    // All at once and from ten addresses, so neither the count of one network nor slow answers in
    // between can explain the result.
    const tries = await Promise.all(
      Array.from({ length: 10 }, (_, index) => signIn('cat@example.org', 'wrong', `198.51.100.${index}`)),
    )
    // Five are tried and found wrong, the other five are refused untried.
    expect(tries.filter(({ status }) => status === 429)).toHaveLength(5)
    // The right password waits as well, since this device sends no proof and shares the count of
    // the address.
    expect(await signIn('cat@example.org', password)).toMatchObject({
      status: 429,
      answer: { error: 'Too many wrong tries for this email address. Wait a minute and try again.' },
    })
  })

  test('the guesses of others hold up nobody on a device that has signed in before', async () => {
    const email = 'max@example.org'
    const from = '203.0.113.9'
    // Without further arguments the device sends no proofs and is treated as unknown.
    const ask = (guess: string, ...deviceProofs: string[]) =>
      server.ask('auth/sign-in/email', { from, body: { email, password: guess, deviceProofs } })
    const { token, answer } = await signUp(email)
    const proof = answer.deviceProof
    // A device that is already signed in gets the same proof as at sign-up, and so needn't sign in
    // again to have it.
    expect(await server.ask('activity', { token })).toMatchObject({ answer: { deviceProof: proof } })
    const { key } = (await server.ask('recovery-key', { token, body: {} })).answer
    // A genuine proof, but of another account: it must not make a device known to this one.
    const others = (await signUp('ned@example.org')).answer.deviceProof
    // Somebody in the same network guesses until it may ask nothing more.
    const attack = async () => {
      // Starts the requests afresh, so that the six guesses meet the limit on wrong tries and not
      // the one on the network.
      await database.db.deleteFrom('requestCount').execute()
      for (let time = 0; time < 6; time += 1) await ask('wrong', others, 'invented')
      // Puts every count that exists at 200, far above the 60 sign-ins of a network. The device's
      // own count was deleted above and isn't among them.
      await database.db.updateTable('requestCount').set({ requests: 200 }).execute()
      expect(await ask(password)).toMatchObject({ status: 429 })
    }
    await attack()
    // The fitting proof is found behind one that doesn't fit, and the device is counted by itself,
    // past both limits that were just used up.
    expect(await ask(password, others, proof)).toMatchObject({ status: 200, answer: { deviceProof: proof } })
    // That success cleared only what was counted under the proof: without it the same network
    // still waits.
    expect(await ask(password)).toMatchObject({ status: 429 })

    // The device itself guesses no faster, and what a password earned ends with it.
    const tries = await Promise.all(Array.from({ length: 7 }, () => ask('wrong', proof)))
    // Known devices have five wrong tries in a minute, too: of seven at once, five are tried and
    // two refused.
    expect(tries.map(({ status }) => status).toSorted()).toEqual([400, 400, 400, 400, 400, 429, 429])
    await database.db.deleteFrom('requestCount').execute()
    const changed = 'a whole new password'
    // Sends no proof, so it counts for the network; that is why the counts were deleted just
    // before.
    const recovered = await server.ask('recover', { from, body: { email, key, password: changed } })
    await attack()
    // The old proof went with the old password. The device is unknown again and waits with its
    // network, even with the right new password.
    expect(await ask(changed, proof)).toMatchObject({ status: 429 })
    expect(await ask(changed, recovered.answer.deviceProof)).toMatchObject({ status: 200 })
  })

  test('recovery keys are guessed no faster', async () => {
    const body = { email: 'cat@example.org', key: 'AAAA'.repeat(8), password }
    // Seven addresses, one account: five keys are tried and two refused. The wrong passwords that
    // an earlier test gave for the same account take nothing from these five.
    const tries = Array.from({ length: 7 }, (_, index) => server.ask('recover', { from: `198.51.100.${index}`, body }))
    expect((await Promise.all(tries)).filter(({ status }) => status === 429)).toHaveLength(2)
  })

  test('a network that asked too often waits, whatever it asks for', async () => {
    const { token } = await signUp('hal@example.org')
    // An address that no other test uses, so its counts begin at zero.
    const from = '203.0.113.7'
    const asked = async () => {
      const key = 'AAAA'.repeat(8)
      const answers = [
        await server.ask('auth/sign-up/email', {
          from,
          body: { email: 'ann@example.org', password, name: 'Ann' },
        }),
        await signIn('nobody@example.org', 'wrong', from),
        await server.ask('recover', { from, body: { email: 'nobody@example.org', key, password } }),
        await server.ask('recovery-key', { from, token, body: {} }),
      ]
      return answers.map(({ status }) => status)
    }
    // Nothing is held up yet: the address is taken, the password is wrong, the key doesn't fit,
    // and the signed-in account gets its new key.
    expect(await asked()).toEqual([409, 400, 400, 200])
    // 200 is the largest of the four limits, that of sign-up, so one number exhausts all of them.
    await database.db.updateTable('requestCount').set({ requests: 200 }).execute()
    expect(await asked()).toEqual([429, 429, 429, 429])
    // The update struck the networks of the other tests as well: without this, their next sign-up
    // would be refused.
    await database.db.deleteFrom('requestCount').execute()
  })

  test('what is counted ends in time', async () => {
    const { db } = database
    const minute = 60_000
    // The last two arguments are the limit, here a single request, and the time, so that no test
    // has to wait.
    await countRequest(db, 'network', 1, 0)
    await expect(countRequest(db, 'network', 1, 29 * minute)).rejects.toThrow('Too many tries from your network.')
    // Others wait for whoever writes: those who are refused don't.
    expect(await db.selectFrom('requestCount').select('requests').where('key', '=', 'network').execute()).toEqual([
      { requests: 1 },
    ])
    // The half hour is over exactly at its thirtieth minute, and a new count begins.
    await countRequest(db, 'network', 1, 30 * minute)
    // Five guesses at time 0 fill the minute: one at 59,999 milliseconds is refused, one at 60,000
    // begins a new count.
    for (let guess = 0; guess < 5; guess += 1) await countGuess(db, 'address', 0)
    await expect(countGuess(db, 'address', minute - 1)).rejects.toThrow('Wait a minute')
    await countGuess(db, 'address', minute)
    // The server's clock went ahead until now.
    await countRequest(db, 'network', 1, -minute)
    // Both counts now began in what seems the future. They must not block anybody until the clock
    // has caught up.
    await countGuess(db, 'address', -minute)
    // Twenty-five hours on, old counts are cleared away, so the tables don't grow with every
    // address ever tried.
    await forgetOldCounts(db, 25 * 60 * minute)
    const left = await db.selectFrom('wrongGuess').select('key').where('key', '=', 'address').execute()
    expect(left).toEqual([])
  })

  test('a recovery key sets a new password once and ends every session', async () => {
    const { token } = await signUp('dan@example.org')
    const lost = (await server.ask('recovery-key', { token, body: {} })).answer.key
    // Without that one, whoever runs the server helps out.
    const first = await newRecoveryKey(database.db, 'Dan@example.org')
    const recover = (key: string, email = 'dan@example.org') =>
      server.ask('recover', { body: { email, key, password: 'a whole new password' } })
    // One answer for a wrong address and for a wrong key, so it doesn't tell which of them was
    // right.
    const mismatch = { status: 400, answer: { error: 'This email address and recovery key don’t belong together.' } }
    expect(await recover(first, 'eve@example.org')).toMatchObject(mismatch)
    expect(await recover(lost)).toMatchObject(mismatch)

    // Typed from paper, also in a Japanese keyboard's wide letters, and sent twice at once.
    const wide = first.replaceAll(/[^-]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) + 0xfee0))
    // Both spellings stand for the same key, which works once: whichever comes second is refused
    // as if the key were wrong.
    const both = await Promise.all([recover(first.toLowerCase().replaceAll('-', ' ')), recover(wide)])
    expect(both.map(({ status }) => status).toSorted()).toEqual([200, 400])
    expect(await recover(first)).toMatchObject(mismatch)
    expect(await server.ask('activity', { token })).toMatchObject({ status: 401 })
    expect(await signIn('dan@example.org', password)).toMatchObject({ status: 400 })
    expect((await signIn('dan@example.org', 'a whole new password')).token).not.toBe('')
    // The next one is pasted with all of the file that keeps it.
    const recoveryKey = both.find(({ status }) => status === 200)?.answer.key
    // The key is found within the whole text of the file, braces, address and all.
    const recovered = await recover(JSON.stringify({ email: 'dan@example.org', recoveryKey }, undefined, 2))
    expect(recovered).toMatchObject({ status: 200 })

    const stored = JSON.stringify([
      await database.db.selectFrom('account').selectAll().execute(),
      await database.db.selectFrom('recoveryKey').selectAll().execute(),
    ])
    // Neither key may be readable in the tables, whether it was stored with its hyphens or
    // without.
    for (const secret of [first, recovered.answer.key])
      for (const form of [secret, secret.replaceAll('-', '')]) expect(stored).not.toContain(form)
    expect(stored).not.toContain(password)
  })

  test('what began before a recovery ends with it', async () => {
    const { db } = database
    const email = 'jon@example.org'
    const { token } = await signUp(email)
    const { id } = (await server.ask('library', { token })).answer.user
    const { key } = (await server.ask('recovery-key', { token, body: {} })).answer

    // Called directly, with a function in place of the password check, so that the recovery falls
    // exactly between the check and the opening of the session.
    const signingIn = openSessionByPassword(db, email, async () => {
      // The old password was found right. Its session is written only after the recovery has ended all others.
      await server.ask('recover', { body: { email, key, password: 'a whole new password' } })
      const late = await signIn(email, 'a whole new password')
      // This session was written after the recovery and is valid in itself; only the password that
      // changed meanwhile speaks against it.
      return { headers: new Headers({ 'set-auth-token': late.token }) }
    })
    await expect(signingIn).rejects.toThrow('The email address or the password is wrong.')
    // Refusing is not enough: the late session has to be gone from the table, or its token would
    // still work.
    expect(await db.selectFrom('session').select('token').where('userId', '=', id).execute()).toEqual([])

    const keyHash = () => db.selectFrom('recoveryKey').select('hash').where('userId', '=', id).execute()
    const next = await keyHash()
    const [session = ''] = token.split('.')
    // The account was read while its session lived, and the recovery has ended that session since.
    // If this passed, somebody who had the old password could replace the owner's new key.
    await expect(replaceRecoveryKey(db, { id, session })).rejects.toThrow('Sign in to your account first.')
    // The refusal came before anything was written: the key from the recovery still holds.
    expect(await keyHash()).toEqual(next)
  })

  test('whoever had the old password has no seat any more, and the account takes its own up again', async () => {
    const email = 'lea@example.org'
    const { token } = await signUp(email)
    // The table is opened with the token, which ties the game master's seat to the account; the
    // player's seat has none.
    const dm = await host(server, campaign(), { token })
    const player = await join(server, dm, 'ana')
    const setRole = (role: 'owner' | 'member') =>
      database.db.updateTable('user').set({ role }).where('email', '=', email).execute()
    // Set directly in the table, because the next request is for owners only.
    await setRole('owner')
    const widget = (await server.ask('owner/monitor/widget-session', { token, body: { action: 'create' } })).answer
    const { key } = (await server.ask('recovery-key', { token, body: {} })).answer
    const changed = 'a whole new password'
    await server.ask('recover', { body: { email, key, password: changed } })

    // The recovery takes the seat away from the old credentials, not only the session.
    await expect(read(server, dm)).rejects.toThrow('This browser is not seated at that table.')
    // The other player keeps the seat, and the table still has both.
    expect((await read(server, player)).seats).toHaveLength(2)
    // The widget's session was made from the owner's and ends with it.
    expect(await server.ask('owner/monitor?include=widget-data', { token: widget.token })).toMatchObject({
      status: 401,
    })
    const { token: next } = await signIn(email, changed)
    const { answer } = await server.ask('resume', { token: next, body: { code: dm.code } })
    // The answer holds new credentials for the same seat; they are spread last and replace the old
    // ones. Sending succeeds only if the seat is really held again.
    await send(server, { ...dm, ...answer }, [{ kind: 'message', to: 'party', purseId: 'ana', text: 'I am back.' }])
    await setRole('member')
  })

  test.runIf(kind === 'postgres')('a sign-in waits for a recovery that is being written', async () => {
    const { db } = database
    const email = 'kim@example.org'
    const { token } = await signUp(email)
    const { id } = (await server.ask('library', { token })).answer.user
    // Finds the connections to this database that are waiting for a lock at this moment.
    const waiting = sql`select 1 from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
    const signingIn = await db.transaction().execute(async (recovery) => {
      // The change stays uncommitted until this function returns, and its row stays locked that
      // long.
      await recovery.updateTable('account').set({ password: 'another' }).where('userId', '=', id).execute()
      const opening = async () => ({ headers: new Headers({ 'set-auth-token': token }) })
      // Goes through `db` and not `recovery`, so it runs on another connection and meets the lock.
      // The failure is turned into text at once, as nobody awaits it yet.
      const result = openSessionByPassword(db, email, opening).catch(String)
      // Goes on only when the sign-in is seen waiting; otherwise the recovery might end before the
      // two ever met.
      await expect.poll(async () => (await waiting.execute(db)).rows.length).toBe(1)
      // Wrapped in an object on purpose: a bare promise would be awaited before the transaction
      // ends, while the sign-in waits for that very end, and neither would go on.
      return { result }
    })
    // Once the lock is free, the sign-in sees the password that was just written and refuses.
    expect(await signingIn.result).toContain('The email address or the password is wrong.')
    expect(await server.ask('activity', { token })).toMatchObject({ status: 401 })
  })

  test('saved characters belong to their account', async () => {
    const characters = async (token: string) => (await server.ask('library', { token })).answer.characters
    await server.ask('character', { token: ann, body: { ...character, description: 'A \0bard.' } })
    const [saved] = await characters(ann)
    // The zero character in the description is dropped on saving: Postgres can't keep one in a
    // text.
    expect(saved).toMatchObject(character)
    const gone = { status: 400, answer: { error: 'This character is no longer in your library. Refresh the page.' } }
    const changed = { ...character, id: saved?.id, name: 'Mira the Bold' }
    // Bob gets the answer for a character that doesn't exist, so he doesn't learn that the id
    // belongs to somebody else.
    expect(await server.ask('character', { token: bob, body: changed })).toMatchObject(gone)
    const removed = { kind: 'character', id: saved?.id }
    expect(await server.ask('remove', { token: bob, body: removed })).toMatchObject(gone)
    await server.ask('character', { token: ann, body: changed })
    // Saving with an id replaces the character: there is still one, not two.
    expect(await characters(ann)).toEqual([changed])
    // Another device still shows the first name.
    const { id, ...before } = { ...changed, name: character.name }
    // `before` is what the device last saw, and the fields after it are what it wants now; a field
    // that is equal in both was not changed there.
    const edit = (fields: object) => server.ask('character', { token: ann, body: { id, before, ...before, ...fields } })
    await edit({ description: 'Sings.' })
    // The device sent the old name along but hadn't touched it, so the newer name stays and only
    // the description changes.
    expect(await characters(ann)).toEqual([{ ...changed, description: 'Sings.' }])
    // Here both devices changed the name, in different ways: neither may silently win.
    expect(await edit({ name: 'Mira the Shy' })).toMatchObject({ status: 400 })
    const oldPicture = { ...before, portrait: 'data:image/gif;base64,R0lG' }
    // The device knew an older picture and now sends none, which is what is stored already: both
    // want the same, so there is no conflict.
    expect(await edit({ before: oldPicture })).toMatchObject({ status: 200 })
    await server.ask('remove', { token: ann, body: removed })
    expect(await characters(ann)).toEqual([])
  })

  test('what is saved again because its answer was lost stands there once', async () => {
    const { token } = await signUp('lou@example.org')
    const requestKey = 'a-key-of-one-new-character'
    // The request key ties both saves to one character, though the second has another name.
    for (const name of ['Mira', 'Mira the Bold'])
      await server.ask('character', { token, body: { ...character, name, requestKey } })
    const { characters, profile } = (await server.ask('library', { token })).answer
    // The repeated save changes the character that the first one made instead of adding another.
    expect(characters.map(({ name }) => name)).toEqual(['Mira the Bold'])

    const body = { ...profile, introduction: 'I keep the books.' }
    const [first, again] = [await server.ask('profile', { token, body }), await server.ask('profile', { token, body })]
    // The second one carries a revision that is out of date by then, but it asks for what already
    // stands there and gets the same answer.
    expect(again).toMatchObject({ status: 200, answer: first.answer })
  })

  test('many characters saved at once keep to the limit', async () => {
    const { token } = await signUp('gil@example.org')
    const saves = Array.from({ length: 80 }, () => server.ask('character', { token, body: character }))
    // Each save has to count what others are writing at the same time: if it didn't, more than the
    // 50 allowed would get in.
    expect((await Promise.all(saves)).filter(({ status }) => status === 200)).toHaveLength(50)
  })

  test.each([
    ['text/html', 10, 'A picture must be a PNG, JPEG or WebP file.'],
    ['image/png', 350_001, 'Choose a PNG, JPEG or WebP below 350 KB.'],
    ['image/png', 350_000, undefined],
  ])('a portrait of %s with %i bytes', async (type, size, error) => {
    // Exactly `size` bytes, which begin like a PNG. Read as latin1, '\x89' is a single byte; in
    // UTF-8 it would be two.
    const bytes = Buffer.alloc(size).fill('\x89PNG', 0, 4, 'latin1')
    const portrait = `data:${type};base64,${bytes.toString('base64')}`
    const { answer } = await server.ask('character', { token: bob, body: { ...character, portrait } })
    expect(answer).toEqual(error ? { error } : {})
  })

  test('a profile or shortcuts changed elsewhere are not overwritten', async () => {
    const { profile } = (await server.ask('library', { token: ann })).answer
    // What the first save leaves behind: the revision has gone up by one. The repeat has to give
    // this, too, and not revision 2.
    const saved = { name: 'Ann Lee', email_opt_in: true, share_contact: false, revision: 1 }
    // The answer to the first may have been lost.
    for (let tries = 0; tries < 2; tries += 1)
      expect(
        await server.ask('profile', { token: ann, body: { ...profile, name: 'Ann Lee', email_opt_in: true } }),
      ).toMatchObject({ answer: saved })
    // Sent with the old revision and a different name, so this is a real conflict and not a
    // repeat.
    expect(await server.ask('profile', { token: ann, body: { ...profile, name: 'Anna' } })).toMatchObject({
      status: 409,
    })
    expect((await server.ask('library', { token: ann })).answer.user.name).toBe('Ann Lee')

    const items = Array(6).fill({ destination: 'bank', label: 'Bank', icon: 'coins' })
    const save = (revision: number) => server.ask('shortcuts', { token: ann, body: { role: 'dm', revision, items } })
    expect((await server.ask('shortcuts?role=dm', { token: ann })).answer).toEqual({ items: [], revision: 0 })
    expect((await save(0)).answer).toEqual({ items, revision: 1 })
    // Unlike the profile, shortcuts are refused whenever the revision is old, even if the items
    // are the same.
    expect(await save(0)).toMatchObject({ status: 409 })
    expect((await server.ask('shortcuts?role=dm', { token: ann })).answer).toEqual({ items, revision: 1 })
    // Each role has its own list with its own revision: saving for 'dm' leaves 'player' at 0.
    expect((await server.ask('shortcuts?role=player', { token: ann })).answer.revision).toBe(0)
  })

  test('the site has one owner, and a deleted account leaves nothing', async () => {
    const { db } = database
    const role = async (token: string) => (await server.ask('library', { token })).answer.user.role
    await nameOwner(db, 'Ann@example.org')
    // Bob's account is revoked first, to show that naming him owner works all the same and lets
    // him in again.
    await db.updateTable('user').set({ status: 'revoked' }).where('email', '=', 'bob@example.org').execute()
    await nameOwner(db, 'bob@example.org')
    await expect(nameOwner(db, 'nobody@example.org')).rejects.toThrow('There is no account')
    // Naming the second owner has made the first one a member.
    expect([await role(ann), await role(bob)]).toEqual(['member', 'owner'])

    const { token } = await signUp('fay@example.org')
    const fay = (await server.ask('library', { token })).answer.user.id
    const isLost = async () => (await server.ask('lost-accounts', { token: bob, body: { ids: [fay] } })).answer
    expect(await isLost()).toEqual({ ids: [] })
    await server.ask('character', { token, body: character })
    const owned = async () => {
      const tables = ['session', 'account', 'savedCharacter'] as const
      // Counts the rows of all accounts together, so the number means something only in comparison
      // with the one taken before.
      return (await Promise.all(tables.map((table) => db.selectFrom(table).select('userId').execute()))).flat().length
    }
    const before = await owned()
    await deleteAccount(db, 'fay@example.org')
    // Exactly three rows go: one session, one account entry and one character. Nothing of anybody
    // else's is touched.
    expect(await owned()).toBe(before - 3)
    expect(await isLost()).toEqual({ ids: [fay] })
    expect(await server.ask('activity', { token })).toMatchObject({ status: 401 })
  })
})
