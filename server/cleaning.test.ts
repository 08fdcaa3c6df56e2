/*
 * Checks on each test database what is deleted or renewed in the background, and what has to stay.
 * The tests fill the database through the server's own calls, or write straight to the tables
 * where they need many rows or an older form. Then they run a cleaning step until it has nothing
 * left to do, and compare what the tables hold with what the server still answers. Each test makes
 * its own accounts and rooms.
 */
import { gunzipSync } from 'node:zlib'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { deepFreeze } from '#model/base/frozen.ts'
import { campaign } from '#model/testing/campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CleaningStep } from './cleaning.ts'
import { forgetOldest } from './database/growth.ts'
import { deleteForgottenSeat } from './rooms/forget-seats.ts'
import { leaveRooms } from './rooms/leave-rooms.ts'
import { deleteForgottenRooms } from './rooms/store/delete-forgotten-rooms.ts'
import { deleteGoneRecords } from './rooms/store/delete-gone-records.ts'
import { packEndedSession } from './rooms/store/ended-sessions.ts'
import { OpenRooms } from './rooms/store/open-rooms.ts'
import { nameUnsentTurn } from './rooms/unsent-turns.ts'
import { host, join, read, readWhole, send, signUp, type TestSeat } from './testing/play.ts'
import { runTestServer } from './testing/run-test-server.ts'
import { testDatabases } from './testing/test-server.ts'

const day = 24 * 60 * 60_000

/**
 * Does at once what startCleaning spreads over time: the step runs until it answers false, without
 * a pause. An error isn't reported and passed over, but fails the test.
 */
async function finish(step: CleaningStep): Promise<void> {
  while (await step());
}

describe.each(testDatabases)('cleaning up on %s', (database) => {
  const running = runTestServer(database)

  test('what is gone comes back to no server, also when its row is gone a day later', async () => {
    const { server, db } = running
    const { code } = await host(server, randomCampaign())
    const [writer, sleeper] = [new OpenRooms(db), new OpenRooms(db)]
    // The sleeper has to read before the change, so that it knows the room with its holdings. At
    // the end it must learn that they are gone although no row tells of them any more.
    await sleeper.read(code, 0)
    const removed = () => db.selectFrom('campaignRecord').select('id').where('code', '=', code).where('body', '=', '')
    const { revision } = await writer.change(code, (room) => ({
      ...room,
      table: deepFreeze({ ...room.table, holdings: [] }),
    }))
    // The first cleaning comes too early: rows that mark what is gone have to outlast it, for
    // servers that haven't looked since.
    await finish(() => deleteGoneRecords(db))
    expect((await removed().execute()).length).toBeGreaterThan(0)

    // Without fake timers, this moves only the date and leaves real timers running, so the
    // database still answers. The extra second puts the rows safely past the day.
    vi.setSystemTime(Date.now() + day + 1000)
    // Also runs when an expectation fails, or later tests would go on a day ahead.
    onTestFinished(() => void vi.useRealTimers())
    await finish(() => deleteGoneRecords(db))
    expect(await removed().execute()).toEqual([])
    expect((await sleeper.read(code, revision)).table.holdings).toEqual([])
  })

  test('what earlier versions stored is read as ever, and renewed bit by bit', async () => {
    const { server, db } = running
    const token = await signUp(server)
    const dm = await host(server, randomCampaign(), { token, turns: true })
    const ana = await join(server, dm, 'ana')
    const wish = { kind: 'message', to: 'party', purseId: 'ana', text: 'Farewell' }
    await send(server, dm, [wish], { stage: true })
    await server.call('actOnCloudSeat', { ...dm, action: 'start', seatId: ana.seatId })
    await server.call('skipCloudTurn', dm)
    await send(server, dm, [{ kind: 'session', name: 'One', end: false }])
    await send(server, dm, [{ kind: 'session', name: 'One', end: true }])
    const reports = async () => (await readWhole(server, dm)).journal.reports
    const hasRecovery = async () => (await server.ask('library', { token })).answer.members[0]?.has_recovery
    const before = await reports()
    // Makes sure that there is a report with something in it. Otherwise the comparisons below
    // could hold between two answers that both lack it.
    expect(before?.at(-1)?.snapshot).toContain('"purses"')

    const rows = db.selectFrom('endedSession').selectAll().where('code', '=', dm.code)
    const packed = await rows.execute()
    // Puts each row back into the older form: the snapshot as plain text, nothing packed, and no
    // size noted. The hash stays, as it finds the row.
    for (const { hash, packed: bytes } of packed)
      await db
        .updateTable('endedSession')
        .set({ snapshot: gunzipSync(bytes ?? '').toString(), packed: null, bytes: 0 })
        .where('hash', '=', hash)
        .execute()
    await db.deleteFrom('unsentCommand').execute()
    // The older form has to be readable before any step has renewed it, since renewing may take
    // long.
    expect(await reports()).toEqual(before)
    await finish(() => packEndedSession(db))
    await finish(() => nameUnsentTurn(db))
    // Whole rows are compared, so packing again must give the same bytes and size as when the
    // session ended, and must clear the plain text.
    expect(await rows.execute()).toEqual(packed)
    expect(await reports()).toEqual(before)
    expect(await hasRecovery()).toBe(true)
  })

  test('of what tells repeated requests apart, the newest is kept', async () => {
    const { server, db } = running
    const body = { sheet: blankCharacterSheet() }
    const { id: characterId } = (await server.ask('sheets/save', { token: await signUp(server), body })).answer
    // Five more than are kept, with revisions from 0 to 1004.
    const changes = Array.from({ length: 1005 }, (_, revision) => ({
      characterId,
      requestKey: `k${revision}`,
      revision,
    }))
    await db.insertInto('accountChange').values(changes).execute()
    // Settles what would be left to chance: the next random number is 0, and only that one.
    vi.spyOn(Math, 'random').mockReturnValueOnce(0)
    await forgetOldest(db, 'accountChange', { characterId })
    const kept = await db
      .selectFrom('accountChange')
      .select('revision')
      .where('characterId', '=', characterId)
      .execute()
    // Of 1005 rows, 1000 stay. The five oldest, 0 to 4, are gone, so the lowest revision left is
    // 5.
    expect([kept.length, Math.min(...kept.map(({ revision }) => revision))]).toEqual([1000, 5])
  })

  test('whoever joins and leaves all the time leaves little behind', async () => {
    const { server, db } = running
    const dm = await host(server, randomCampaign())
    const { code, sessionId } = dm
    // Whoever was there for an ended session reads it as each of them.
    const ben = await join(server, dm, 'ben')
    // The first round starts the session and the second ends it, while Ben is seated and Cleo
    // isn't yet.
    for (const end of [false, true]) await send(server, dm, [{ kind: 'session', name: 'One', end }])
    // And what somebody wrote for themselves opens only to their seat.
    const cleo = await join(server, dm, 'cleo')
    const page = { kind: 'journal-note', title: 'Who did it', text: '', visibility: 'player', purseId: 'cleo' }
    await send(server, cleo, [page])
    for (const seat of [ben, cleo]) await server.call('actOnCloudSeat', { ...seat, action: 'leave' })
    for (let round = 0; round < 60; round += 1) {
      const guest = { code, sessionId, purseId: 'ana', name: `Guest ${round}`, earlier: ben.token }
      // Each guest comes from an address of its own, and an IPv4 address counts as a whole
      // network, so the guests don't add up as one caller.
      const seat = await server.call('joinCloudRoom', guest, { from: `198.51.100.${round}` })
      // The room comes from the host's seat, but the token and seat after it replace the host's:
      // each guest leaves by itself and isn't sent away.
      const left = { ...dm, token: seat.token, action: 'leave', seatId: seat.seatId } as const
      await server.call('actOnCloudSeat', left)
    }
    const { departed = [] } = await read(server, dm)
    // Ben, Cleo and 60 guests make 62 who left. Of these, 53 are still listed, the latest at the
    // end.
    expect([departed.length, departed.at(-1)?.name]).toEqual([53, 'Guest 59'])
    // All 60 guests brought Ben's token along, yet the report's readers haven't grown with them.
    expect((await readWhole(server, dm)).journal.reports?.at(-1)?.readerIds).toHaveLength(1)
    await finish(() => deleteForgottenSeat(db))
    // The 53 who are still listed and the host, who never left, make 54 seats.
    expect(await db.selectFrom('seat').select('id').where('code', '=', code).execute()).toHaveLength(54)
    // Cleo left before all the guests, but her seat outlived the cleaning: her old token leads
    // back to the same one.
    expect((await join(server, dm, 'cleo', { earlier: cleo.token })).seatId).toBe(cleo.seatId)
  })

  test('an account closes no campaigns without end, and finds those that take its space', async () => {
    const { server, db } = running
    const token = await signUp(server)
    const dm = await host(server, randomCampaign(), { token })
    await server.call('closeCloudRoom', dm)
    await server.ask('remove', { token, body: { kind: 'membership', id: dm.code } })
    const [room] = await db.selectFrom('room').selectAll().where('code', '=', dm.code).execute()
    const [seat] = await db.selectFrom('seat').selectAll().where('id', '=', dm.seatId).execute()
    if (!room || !seat) throw new Error('The room is gone.')
    const codes = Array.from({ length: 99 }, (_, index) => `${dm.code.slice(0, 5)}${index}`)
    await db
      .insertInto('room')
      .values(codes.map((code) => ({ ...room, code })))
      .execute()
    // The copied seats keep the account of the first, so all these rooms count as that account's.
    // Only the code and id must differ.
    await db
      .insertInto('seat')
      .values(codes.map((code) => ({ ...seat, code, id: code })))
      .execute()
    // The closed room and its 99 copies make 100, and one more is refused.
    await expect(host(server, campaign(), { token })).rejects.toThrow('Delete one in My account')
    // The first room is listed too, although its membership was removed: otherwise nobody could
    // find what takes up the space.
    expect((await server.ask('library', { token })).answer.members).toHaveLength(100)
    // A room of no size no longer counts. With 99 left, the same request goes through.
    await db.updateTable('room').set({ bytes: 0 }).where('code', '=', dm.code).execute()
    await host(server, campaign(), { token })
  })

  test('a closed room goes when no account has it or an ended session of it any more, and its code with nobody', async () => {
    const { server, db } = running
    const [dmAccount, playerAccount] = [await signUp(server), await signUp(server, 'Kim')]
    const dm = await host(server, randomCampaign(), { token: dmAccount })
    const kept = await host(server, randomCampaign())
    const ana = await join(server, dm, 'ana', {}, playerAccount)
    await send(server, ana, [{ kind: 'message', to: 'party', purseId: 'ana', text: 'Farewell' }])
    await server.ask('encounters/create', { token: dmAccount, body: { code: dm.code } })
    // Counts what hangs on the room in five tables. The room's own row isn't among them and is
    // looked at separately below.
    const rowsOf = async ({ code }: TestSeat) => {
      const tables = ['seat', 'encounter', 'campaignRecord', 'commandReceipt', 'longText'] as const
      const counts = tables.map((name) => db.selectFrom(name).select('code').where('code', '=', code).execute())
      return (await Promise.all(counts)).flat().length
    }
    // Takes away all memberships of the account behind this seat, not just the one for this room.
    const unlist = (member: string) => {
      const own = db.selectFrom('seat').select('userId').where('id', '=', member)
      return db.deleteFrom('membership').where('userId', 'in', own).execute()
    }
    // deleteForgottenRooms gives back the step itself, so each cleaning begins with a new one.
    const clean = () => finish(deleteForgottenRooms(db))

    await unlist(dm.seatId)
    await clean()
    // The host's account no longer lists the room, but it is still open, so both seats stay.
    expect((await read(server, dm)).seats).toHaveLength(2)
    await server.call('closeCloudRoom', dm)
    await clean()
    const rows = await rowsOf(dm)
    expect(rows).toBeGreaterThan(10)
    await unlist(ana.seatId)
    await clean()
    // No membership is left now, but the accounts can still reach the ended session, and not one
    // row may go.
    expect(await rowsOf(dm)).toBe(rows)
    for (const token of [dmAccount, playerAccount]) {
      const { user } = (await server.ask('auth/get-session', { token })).answer
      await leaveRooms(db, user?.id ?? '')
    }
    await clean()
    expect(await rowsOf(dm)).toBe(0)
    // The room's row stays behind, emptied, so its code can't pass to another table.
    expect(await db.selectFrom('room').select('bytes').where('code', '=', dm.code).execute()).toEqual([{ bytes: 0 }])
    await expect(read(server, ana)).rejects.toThrow('This browser is not seated at that table.')
    // This room never had an account, but it is open, and the cleaning must leave it alone.
    expect((await read(server, kept)).seats).toHaveLength(1)
  })
})
