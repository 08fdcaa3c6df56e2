/*
 * Plays rooms through a running server, once for each test database, and checks what is left when
 * a session ends, a room closes or an account is deleted. Each test hosts rooms of its own, so the
 * tests share the server and its database but no table. Seats act through `send` and
 * `server.call`, and what they then read, or are refused, is compared. Two tests also connect to
 * the database themselves: one reads a room as a server would that remembers nothing of it, the
 * other looks for stored pages.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { money, quest } from '#model/testing/campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { deleteAccount } from '../accounts/administration.ts'
import { connectDatabase } from '../database/connect.ts'
import { readSettings } from '../settings.ts'
import { host, join, read, readWhole, send, signUp, type TestSeat } from '../testing/play.ts'
import { viewOf } from './seat-view.ts'
import { OpenRooms } from './store/open-rooms.ts'
import { startTestServer, testDatabases, type TestServer } from '../testing/test-server.ts'

const closedRoom = 'This room is closed.'
const note = { kind: 'message', to: 'party', purseId: 'ana', text: 'Farewell' }

describe.each(testDatabases)('leaving the table on %s', (database) => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
  })
  afterAll(() => server.close())

  const reportsOf = async (seat: TestSeat) => (await readWhole(server, seat)).journal.reports ?? []

  test('a session is archived once, for those who were there', async () => {
    const dm = await host(server, randomCampaign())
    const ana = await join(server, dm, 'ana')
    await send(server, ana, [note])
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }])
    // Ben comes after the first session has ended: its archive counts two seats, the DM's and
    // Ana's, and the next one three.
    const ben = await join(server, dm, 'ben')
    // The session without a name needs something that happened in it: `archived` adds no report
    // while `playedSince` is 0.
    await send(server, ana, [note])
    // Has to be read before closing, which empties `playSession` and gives its value to the report
    // as an id.
    const { playSession = '' } = await read(server, dm)
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })

    const reports = await reportsOf(dm)
    expect(reports.map(({ name, seatIds }) => [name, seatIds?.length])).toEqual([
      ['One', 2],
      ['Play session', 3],
    ])
    expect(reports[1]?.id).toBe(playSession)
    // Ana wrote two notes, one on each side of the first session's end. A single one here shows
    // that the earlier archive took the first along.
    expect((JSON.parse(reports[1]?.snapshot ?? '') as CampaignTable).notes).toHaveLength(1)
    expect((await read(server, dm)).table).toMatchObject({ notes: [], ledger: [] })
    expect((await reportsOf(ben)).map(({ name }) => name)).toEqual(['Play session'])
    // A room that is only looked at can still be closed for good: without `keepOnline`, the early
    // return for view-only rooms doesn't apply.
    await server.call('closeCloudRoom', dm)
  })

  test('whoever leaves before the end reads the session, too, unless somebody else has played on', async () => {
    const dm = await host(server, randomCampaign())
    const [early, ana, ben] = [await join(server, dm, 'ben'), await join(server, dm, 'ana'), await signUp(server)]
    await server.call('actOnCloudSeat', { ...early, action: 'leave' })
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    const first = await join(server, dm, 'ben', {}, ben)
    for (const seat of [ana, first]) await server.call('actOnCloudSeat', { ...seat, action: 'leave' })
    const substitute = await join(server, dm, 'ana', { name: 'Gus' })
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }])
    const [report] = await reportsOf(dm)
    // `early` left before the session began, and Ana's character went to the substitute, so
    // neither is listed. `first` left during the session too, but nobody followed as ben, so that
    // seat may still read it.
    expect(report?.seatIds).toEqual([dm.seatId, substitute.seatId, first.seatId])
    expect(await reportsOf(await join(server, dm, 'ben', {}, ben))).toHaveLength(1)
  })

  test('a quest shows the receipts of ended sessions, linked before or after, whichever server remembers the room', async () => {
    const audience = { kind: 'party' } as const
    const table = randomCampaign()
    const quests = { quests: [quest({ audience, revealedAt: 1 })] }
    const dm = await host(server, { ...table, journal: { ...table.journal, quests } })
    const ana = await join(server, dm, 'ana')
    const link = async (id: string) => {
      // The revision is read anew for each link, since the link before may have changed the quest.
      const [{ revision } = {}] = (await read(server, dm)).table.journal?.quests?.quests ?? []
      await send(server, dm, [{ kind: 'quest-link-reward', questId: 'ledger', revision, link: { kind: 'ledger', id } }])
    }
    const found = { kind: 'post', purseId: 'ana', copper: 5, summary: 'Found' }
    await send(
      server,
      dm,
      ['early', 'late'].map((id) => ({ ...found, id })),
    )
    await link('early')
    // Closing moves the receipts out of the ledger into an archive. `early` was linked before
    // that, `late` has to be found there afterwards, and `never` is in neither place.
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    await link('late')
    await expect(link('never')).rejects.toThrow('That receipt is not in this campaign.')

    const { db } = await connectDatabase(readSettings(server.settings).databaseUrl)
    // A new `OpenRooms` holds no room yet, so the labels must come from what is stored, not from
    // the memory of the server that made the links.
    const room = await new OpenRooms(db).read(dm.code, 0)
    const seat = room.seats.find(({ id }) => id === ana.seatId)
    const [shown] = seat ? (viewOf(room, seat).journal.quests?.quests ?? []) : []
    expect(shown?.rewardLinks.map(({ id, label }) => [id, label?.includes('Found')])).toEqual([
      ['early', true],
      ['late', true],
    ])
    await db.destroy()
  })

  test('a payment of an evening that is over comes back once, whatever the ledger still knows', async () => {
    const dm = await host(server, randomCampaign())
    await send(server, dm, [{ kind: 'post', id: 'toll', purseId: 'ana', copper: -5, summary: 'Toll' }])
    // Taken while the ledger still has it: the undo carries the line as it was, and closing clears
    // the ledger.
    const line = (await readWhole(server, dm)).ledger.find(({ id }) => id === 'toll')
    const target = { kind: 'ledger', id: 'toll' }
    const undo = { kind: 'ledger-void', target, before: canonicalJson(line), reason: 'A slip' }
    // The purse starts with 1234 copper. After the toll it holds 1229, so 5 are spent; a second
    // refund would make this -5.
    const spent = async () => 1234 - money(await readWhole(server, dm), 'ana')
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    expect(await spent()).toBe(5)
    await send(server, dm, [undo])
    expect(await spent()).toBe(0)
    await server.call('closeCloudRoom', { ...dm, keepOnline: true })
    await send(server, dm, [undo])
    expect(await spent()).toBe(0)
  })

  test('a closed room is closed for all, and opens again for its DM alone', async () => {
    const token = await signUp(server)
    const dm = await host(server, randomCampaign(), { token })
    const ana = await join(server, dm, 'ana')
    await send(server, ana, [note])
    await server.call('setCloudRoomMode', { ...dm, live: false })
    await server.call('actOnCloudSeat', { ...dm, action: 'start', seatId: ana.seatId })
    const { revision } = await read(server, dm)
    await expect(server.call('closeCloudRoom', { ...dm, revision: revision - 1 })).rejects.toThrow('The table changed.')
    const evening = Date.now()
    await server.call('closeCloudRoom', { ...dm, revision })
    // The same revision is out of date by now, but `endPlay` answers for a closed room before it
    // compares revisions. A caller whose first answer was lost gets null, not an error.
    expect(await server.call('closeCloudRoom', { ...dm, revision })).toBeNull()
    await expect(read(server, ana)).rejects.toThrow(closedRoom)
    await expect(read(server, dm)).rejects.toThrow(closedRoom)
    await expect(join(server, dm, 'ben')).rejects.toThrow('This invitation doesn’t work.')

    const { members, hosting } = (await server.ask('library', { token })).answer
    expect([hosting.hosted, members[0]?.closed, members[0]?.role]).toEqual([0, true, 'dm'])
    expect(members[0]?.updated_at).toBeGreaterThanOrEqual(evening)
    const reopen = (atRevision = 0) =>
      server.ask('resume', { token, body: { code: dm.code, reopen: true, revision: atRevision } })
    // `revision` is from before the closing, which counted it up, so it is refused. The number
    // that the library gives now does open the room.
    expect((await reopen(revision)).status).toBe(400)
    expect((await reopen(members[0]?.room_revision)).answer).toMatchObject({ token: dm.token, seatId: dm.seatId })
    // Ana's seat has ended and stays so, which is why her token fails below. The room comes back
    // view-only, since `closedRoom` builds on what `archived` returns.
    const { seats, viewOnly, mine } = await read(server, dm)
    expect([seats.length, viewOnly, mine]).toEqual([1, true, true])
    await expect(read(server, ana)).rejects.toThrow('This browser is not seated at that table.')
  })

  test('archives of an earlier room stay readable for the DM who brings them along, and none is waited for', async () => {
    const report = { id: 'old', name: 'Old', at: 1, seatIds: ['gone'], snapshot: JSON.stringify(randomCampaign()) }
    const elsewhere = { id: 'online', name: 'Online', at: 2, snapshot: '', deferred: true as const }
    const campaign = randomCampaign()
    const dm = await host(server, { ...campaign, journal: { ...campaign.journal, reports: [report, elsewhere] } })
    const [old, online] = await reportsOf(dm)
    // `gone` is no seat of the new room: the DM who brings the report along takes its place in
    // `seatIds`.
    expect(old).toMatchObject({ id: 'old', seatIds: [dm.seatId] })
    // `toEqual` allows no further property with a value, so this also proves that `deferred` is
    // gone. An error has come in its place.
    expect(online).toEqual({
      id: 'online',
      name: 'Online',
      at: 2,
      snapshot: expect.any(String),
      error: expect.any(String),
    })
  })

  test('with an account go the rooms that it runs and its private pages, and the characters that it plays are free', async () => {
    const token = await signUp(server, 'Gone')
    const { email } = (await server.ask('library', { token })).answer.user
    const own = await host(server, randomCampaign(), { token })
    const guest = await join(server, own, 'ana')
    const other = await host(server, randomCampaign())
    const seat = await join(server, other, 'ana', {}, token)
    const page = { kind: 'journal-note', title: 'Page', text: 'Words', purseId: 'ana' }
    const pages = ['party', 'player'].map((visibility) => ({ ...page, id: randomUUID(), visibility }))
    await send(server, seat, pages)
    const { db } = await connectDatabase(readSettings(server.settings).databaseUrl)
    await deleteAccount(db, email)
    // The search goes through all rooms in the database, so no other test here may leave this word
    // in a record.
    const kept = await db.selectFrom('campaignRecord').select('body').where('body', 'like', '%Words%').execute()
    expect(kept.map(({ body }) => (JSON.parse(body) as JournalEntry).visibility)).toEqual(['party'])
    await db.destroy()
    await expect(read(server, guest)).rejects.toThrow(closedRoom)
    await expect(read(server, seat)).rejects.toThrow('This browser is not seated at that table.')
    expect((await read(server, other)).seats).toHaveLength(1)
    expect(await server.call('closeCloudRoom', other)).toBeNull()
  })
})
