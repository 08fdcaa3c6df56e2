/*
 * Tries the community's operations on a running test server, once for each kind of database in
 * testDatabases. Questions go through the server, while a second connection to the same database
 * prepares or inspects what the community operations don't offer, such as hiding a profile.
 * Profiles and request counts are emptied before each test, but accounts stay. The helpers build
 * on one another: list signs a member up and then saves a public profile, and save starts from
 * what the server holds at that moment.
 */
import { sql } from 'kysely'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { accountOperations } from '#contract/accounts/account-operations.ts'
import type { CommunityProfile } from '#contract/accounts/community-operations.ts'
import { deleteAccount } from '../accounts/administration.ts'
import { connectDatabase, type Database } from '../database/connect.ts'
import { readSettings } from '../settings.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

/**
 * Only the form of this address matters to the code that names pictures; it doesn't look into the
 * bytes.
 */
const picture = 'data:image/png;base64,iVBORw0KGgo='
const missing = { status: 404, answer: { error: 'No profile is visible at this address.' } }

describe.each(testDatabases)('the community on %s', (kind) => {
  let server: TestServer
  let database: Database
  let members = 0

  beforeAll(async () => {
    server = await startTestServer(kind)
    // Uses the running server's own settings, so that both connections see the same rows.
    database = await connectDatabase(readSettings(server.settings).databaseUrl)
  })
  afterAll(async () => {
    await database.db.destroy()
    await server.close()
  })
  beforeEach(async () => {
    // Frees the handles for the next test, as several of them list a Wren, and lets directory
    // totals start from nothing.
    await database.db.deleteFrom('communityProfile').execute()
    await database.db.deleteFrom('requestCount').execute()
  })

  async function signUp(name: string) {
    // Accounts outlive their test, so the counter keeps the email addresses apart even where names
    // repeat.
    members += 1
    const email = `member${members}@example.org`
    const body = { email, password: 'correct horse battery', name }
    return { email, token: (await server.ask('auth/sign-up/email', { body })).token }
  }

  async function save(token: string, changes: Partial<CommunityProfile>) {
    // Read afresh, so that the body carries the current revision and the fields that don't change.
    // With an older revision the save would end in a 409.
    const { answer: saved } = await server.ask('community', { token })
    return server.ask('community', { token, body: { ...saved, ...changes } })
  }

  /** A member whose profile everybody sees. */
  async function list(name: string, changes: Partial<CommunityProfile> = {}) {
    const member = await signUp(name)
    // Leaves only ASCII letters and digits for the handle: “Élodie 100%” becomes “lodie100”, and
    // “Joan_ हिन्दी” becomes “Joan”.
    const saved = await save(member.token, { handle: name.replaceAll(/\W|_/g, ''), visibility: 'public', ...changes })
    // A refused save fails here, and not later as a name that the directory lacks.
    expect(saved.status).toBe(200)
    return member
  }

  async function namesIn(query: string, token?: string) {
    // Gives the names of one page only, so 24 at most. Without a token a stranger is asking.
    const { answer } = await server.ask(`community/directory?${query}`, { token })
    return answer.profiles.map(({ name }) => name)
  }

  test('a member who never saved a profile is hidden, and what is saved comes back', async () => {
    const { token } = await signUp('Wren')
    expect((await server.ask('community', { token })).answer).toMatchObject({
      visibility: 'off',
      games: [],
      revision: 0,
    })
    // Extra spaces go, the second game differs from the first by case alone, and the empty one is
    // dropped, so two of four remain. The staff's mark is sent as true but must come back false,
    // since a save doesn't write it.
    const saved = await save(token, {
      handle: 'Wren',
      visibility: 'members',
      games: [' D&D  5e', 'd&d 5e', '', 'OSR'],
      time_zone: 'Asia/Kolkata',
      hidden_by_staff: true,
    })
    expect(saved.answer).toMatchObject({
      handle: 'Wren',
      games: ['D&D 5e', 'OSR'],
      time_zone: 'Asia/Kolkata',
      revision: 1,
      hidden_by_staff: false,
    })
    expect((await server.ask('community', { token })).answer).toEqual(saved.answer)
  })

  test('what the page would not send is refused', async () => {
    // Holds the key “wren”, with which “wREN” collides below.
    await list('Wren')
    const { token } = await signUp('Eve')
    // One more than the limit of eight, just as the game of 31 characters below is one over its
    // limit.
    const nine = Array.from({ length: 9 }, (_, index) => `Game ${index}`)
    const refusals: [Partial<CommunityProfile>, string][] = [
      [{ handle: 'wREN' }, 'The handle “wREN” is taken. Choose another one.'],
      [{ handle: 'Support' }, 'This handle is reserved. Choose another one.'],
      [{ handle: '' }, 'Choose a handle for your profile’s address.'],
      [{ handle: 'ab' }, 'A handle has 3 to 30 letters'],
      [{ handle: 'eve-' }, 'A handle has 3 to 30 letters'],
      [{ time_zone: 'Europe/Atlantis' }, 'This server doesn’t know that time zone.'],
      [{ games: nine }, 'List at most 8 games.'],
      [{ games: ['x'.repeat(31)] }, 'The name of a game has at most 30 characters.'],
    ]
    for (const [changes, sentence] of refusals) {
      // Starts from a valid public profile and spoils one thing at a time, so the sentence can
      // only come from that one. The status and the answer are compared together, and the sentence
      // may be just a part of the whole message.
      const { status, answer } = await save(token, { handle: 'eve', visibility: 'public', ...changes })
      expect([status, answer]).toEqual([400, { error: expect.stringContaining(sentence) }])
    }
    // Revision 0 shows that no refused save left a row behind.
    expect((await server.ask('community', { token })).answer.revision).toBe(0)
  })

  test('a form that was read before another change saves nothing, but the same change may come twice', async () => {
    const { token } = await list('Wren')
    // Keeps revision 1 for all the saves below, as a page does that stays open.
    const { answer: read } = await server.ask('community', { token })
    // The first try stores revision 2. The second still says 1 and updates no row, but it asks for
    // what is already stored, so it is answered like the first.
    for (let tries = 0; tries < 2; tries += 1)
      expect(await server.ask('community', { token, body: { ...read, visibility: 'off' } })).toMatchObject({
        answer: { visibility: 'off', revision: read.revision + 1 },
      })
    // Revision 1 again, but now with a different wish: this would overwrite the other change, so
    // it is a conflict.
    expect((await server.ask('community', { token, body: { ...read, lfg: 'group' } })).status).toBe(409)
    expect((await server.ask('community', { token })).answer).toMatchObject({ visibility: 'off', lfg: '' })
  })

  test('who sees a profile', async () => {
    const { token, email } = await list('Wren')
    const other = (await signUp('Eve')).token
    const seenBy = async () => {
      const seen: string[] = []
      // The handle is asked for in capitals, so this also shows that case doesn't matter in the
      // address.
      for (const [reader, readerToken] of Object.entries({ stranger: undefined, other, self: token })) {
        const { status } = await server.ask('community/profile/WREN', { token: readerToken })
        const isListed = (await namesIn('', readerToken)).includes('Wren')
        // Gives “self: page” for one who finds the page but not the entry in the list, and
        // “stranger:” for one who finds neither.
        seen.push(`${reader}: ${status === 200 ? 'page' : ''} ${isListed ? 'list' : ''}`.trim())
      }
      return seen.join(', ')
    }
    expect(await seenBy()).toBe('stranger: page list, other: page list, self: page list')
    await save(token, { visibility: 'members' })
    expect(await seenBy()).toBe('stranger:, other: page list, self: page list')
    await save(token, { visibility: 'off' })
    // The own page stays open to its member, but the directory leaves the profile out even for
    // them.
    expect(await seenBy()).toBe('stranger:, other:, self: page')
    await save(token, { visibility: 'public' })
    // Needs no condition, because Wren's is the only profile: Eve never saved one.
    await database.db.updateTable('communityProfile').set({ hidden: 1 }).execute()
    expect(await seenBy()).toBe('stranger:, other:, self: page')
    expect(await server.ask('community/profile/wren')).toMatchObject(missing)
    // The member learns of the hiding from the own profile, though the public answer doesn't tell.
    expect((await server.ask('community', { token })).answer.hidden_by_staff).toBe(true)
    await deleteAccount(database.db, email)
    // A handle that nobody has gets the very answer that the hidden profile got above.
    expect(await server.ask('community/profile/nobody', { token: other })).toMatchObject(missing)
  })

  test('profiles are found by what the filters say', async () => {
    // The three names bring accents, a percent sign, an underscore and another script, which the
    // searches below have to fold or take literally.
    await list('Élodie 100%', { play_role: 'dm', lfg: 'players', games: ['D&D 5e', 'OSR'], time_zone: 'Asia/Kolkata' })
    await list('Łukasz O’Strauß', {
      play_role: 'both',
      lfg: 'group',
      games: ['Pathfinder 2e'],
      time_zone: 'Europe/London',
    })
    await list('Joan_ हिन्दी', { play_role: 'player', games: [] })
    // The latest listing comes first. In a query “+” is a space and “%26” is “&”, so the game
    // asked for is “ d&d”. “%25” and “_” must match only the names that hold these signs, not act
    // as wildcards, and a search of mere spaces filters nothing. Calcutta is another name of
    // Kolkata's time zone.
    const found: [string, string[]][] = [
      ['', ['Joan_ हिन्दी', 'Łukasz O’Strauß', 'Élodie 100%']],
      ['role=dm', ['Łukasz O’Strauß', 'Élodie 100%']],
      ['role=player', ['Joan_ हिन्दी', 'Łukasz O’Strauß']],
      ['lfg=players', ['Élodie 100%']],
      ['game=+d%26d', ['Élodie 100%']],
      ['tz=Asia/Calcutta', ['Élodie 100%']],
      ['tz=Nowhere', []],
      ['q=%C3%A9LOD', ['Élodie 100%']],
      ['q=elod', ['Élodie 100%']],
      ["q=LUKASZ+o'strauss", ['Łukasz O’Strauß']],
      ['q=%25', ['Élodie 100%']],
      ['q=हिन्दी', ['Joan_ हिन्दी']],
      ['q=_', ['Joan_ हिन्दी']],
      ['q=!', []],
      ['q=+++', ['Joan_ हिन्दी', 'Łukasz O’Strauß', 'Élodie 100%']],
    ]
    // The query stands on both sides, so that a failure shows which one it was.
    for (const [query, names] of found) expect([query, await namesIn(query)]).toEqual([query, names])
    expect((await server.ask('community/directory?offset=-1')).status).toBe(400)
  })

  test('pages follow one another without gap or repeat', async () => {
    const { token } = await list('Wren')
    // The user id is taken out, because a copy needs its own; the rest of the row is reused.
    const { userId, ...row } = await database.db.selectFrom('communityProfile').selectAll().executeTakeFirstOrThrow()
    const ids = Array.from({ length: 29 }, (_, index) => `copy ${members} ${index}`)
    for (const id of ids) {
      // The directory joins the accounts, so a copied profile without one would not be listed. The
      // id also serves as name and email, which makes the names countable below.
      await sql`insert into "user" ("id", "name", "email", "emailVerified", "createdAt", "updatedAt", "role")
        select ${id}, ${id}, ${id}, "emailVerified", "createdAt", "updatedAt", "role" from "user"
        where "id" = ${userId}`.execute(database.db)
      // The copies share one listedAt, so only the user id can keep their order steady from page
      // to page. The handle's key has to differ for each.
      await database.db
        .insertInto('communityProfile')
        .values({ ...row, userId: id, handleKey: id })
        .execute()
    }
    const first = await namesIn('', token)
    const { answer } = await server.ask('community/directory?offset=24')
    // Wren and 29 copies make 30: a full page of 24, then 6.
    expect([first.length, answer.profiles.length, answer.total]).toEqual([24, 6, 30])
    // A name on both pages would make the set smaller than 30.
    expect(new Set([...first, ...answer.profiles.map(({ name }) => name)]).size).toBe(30)
  })

  test('a picture has an address, which ends with the profile’s visibility and with the picture', async () => {
    const { token } = await list('Wren')
    // Asks as a stranger, so it finds an address only while the profile is public.
    const portraitOf = async () => (await server.ask('community/directory')).answer.profiles[0]?.portrait ?? ''
    // The picture belongs to the member profile, so it is changed there and the community profile
    // isn't saved.
    const draw = async (portrait: string) => {
      const { profile } = (await server.ask('library', { token })).answer
      await server.ask('profile', { token, body: { ...profile, portrait } })
    }
    expect(await portraitOf()).toBe('')
    await draw(picture)
    const address = await portraitOf()
    expect(address).toMatch(/^\/api\/portrait\/[\w-]{43}$/)
    // Asked of the app directly, because the headers and the raw bytes are what counts here.
    const response = await server.app.request(address)
    expect(Object.fromEntries(response.headers)).toMatchObject({
      'content-type': 'image/png',
      'x-content-type-options': 'nosniff',
      'cross-origin-resource-policy': 'cross-origin',
    })
    expect(Buffer.from(await response.arrayBuffer()).toString('base64')).toBe('iVBORw0KGgo=')
    const headers = { 'if-none-match': response.headers.get('etag') ?? '' }
    expect((await server.app.request(address, { headers })).status).toBe(304)

    await save(token, { visibility: 'off' })
    // The matching etag doesn't help: once nobody else may see the profile, the answer is 404 and
    // not 304.
    expect((await server.app.request(address, { headers })).status).toBe(404)
    // With no address to give, the member's own page gets the picture itself.
    expect((await server.ask('community/profile/wren', { token })).answer.profile.portrait).toBe(picture)
    await save(token, { visibility: 'members' })
    // No token is sent. The address works as long as signed-in members may see the profile, and it
    // is the old one since the picture is the same.
    expect((await server.app.request(address)).status).toBe(200)
    // Changing the type alone makes another picture, as the name is a hash over the whole data
    // address. The old address ends at once, even before the directory has worked out the new one.
    await draw(picture.replace('png', 'webp'))
    expect((await server.app.request(address)).status).toBe(404)
    await save(token, { visibility: 'public' })
    expect(await portraitOf()).not.toBe(address)
    expect((await server.app.request('/api/portrait/')).status).toBe(404)
  })

  test('a report reaches the staff once for each member, ten a day at most', async () => {
    const wren = await list('Wren')
    const eve = await signUp('Eve')
    // Eve reports unless another member is handed in.
    const report = (handle: string, reason = 'Sells things.', { token } = eve) =>
      server.ask('community-report', { token, body: { handle, reason } })
    const open = () =>
      database.db.selectFrom('communityReport').select(['reason', 'userId']).where('open', '=', 1).execute()

    expect(await report('wren')).toMatchObject({ status: 200, answer: {} })
    // Takes the place of the first report, though the handle is written differently; only the
    // newer reason stays open.
    await report('WREN', 'Sells swords.')
    expect(await open()).toEqual([{ reason: 'Sells swords.', userId: expect.any(String) }])
    expect(await report('wren', 'ab')).toMatchObject({ status: 400 })
    expect(await report('nobody')).toMatchObject(missing)
    expect(await report('wren', 'It is me.', wren)).toMatchObject({ answer: { error: 'This is your own profile.' } })
    expect(await report('wren', 'No seat.', { token: '', email: '' })).toMatchObject({ status: 401 })
    // Two reports of Eve's are stored by now, as the refused ones left none. Of ten more at once,
    // eight reach the limit of ten and two are turned away.
    const more = await Promise.all(Array.from({ length: 10 }, () => report('wren')))
    expect(more.filter(({ status }) => status === 429)).toHaveLength(2)

    await deleteAccount(database.db, wren.email)
    // The report outlives the account and stays open, but no longer says whose profile it was
    // about.
    expect(await open()).toEqual([{ reason: 'Sells things.', userId: null }])
  })

  test('nothing that a stranger is answered holds an email address of an account', async () => {
    const wren = await list('Wren')
    const { profile } = (await server.ask('library', { token: wren.token })).answer
    // Even a contact address that its member chose to share must not turn up in these answers.
    await server.ask('profile', {
      token: wren.token,
      body: { ...profile, portrait: picture, contact_email: 'wren@example.com', share_contact: true },
    })
    const eve = (await signUp('Eve')).token
    const heard: string[] = []
    // A request made directly to the app has no socket, so the sender's address is supplied by
    // hand.
    const connection = { incoming: { socket: { remoteAddress: '192.0.2.1' } } }
    // One body for all the operations that aren't a GET: Wren's real email address, with a wrong
    // password and key.
    const body = { handle: 'wren', reason: 'Asks.', email: wren.email, password: 'wrong', key: 'wrong', name: 'Wren' }
    // Goes through the contract's own list, so an operation added there is tried without a change
    // here.
    for (const name of Object.keys(accountOperations)) {
      const [method, path = ''] = name.split(' ')
      const address = `/api/account/${path.replace(':handle', 'wren')}`
      // A GET is asked twice, as a stranger and as Eve; the others once, without a token.
      const questions =
        method === 'GET' ? [{}, { headers: { authorization: `Bearer ${eve}` } }] : [{ body: JSON.stringify(body) }]
      for (const question of questions) {
        const response = await server.app.request(address, { method, ...question }, connection)
        heard.push(`${name} ${await response.text()}`)
      }
    }
    const told = heard.join('\n')
    // Shows that Wren's profile was really among the answers; otherwise the absences below would
    // prove nothing.
    expect(told).toContain('"name":"Wren"')
    expect(told).not.toContain(wren.email)
    expect(told).not.toContain('wren@example.com')
  })
})
