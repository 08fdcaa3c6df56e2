/*
 * Plays campaigns of up to 20,000 ledger lines and 30 ended sessions through a test server, once
 * for each test database, and checks that devices neither lose them nor see too much. Windows
 * stand for devices: one puts a campaign online, others take up its room or join it. A window's
 * `line` decides whether an operation gets through, loses its answer or is cut. Ended sessions
 * travel after the campaign is shared, so tests wait with `allSent` where they rely on them. The
 * tests for a database share one server, but each signs up its own account.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { readWhole, send, signUp } from '../../../server/testing/play.ts'
import { startTestServer, testDatabases, type TestServer } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'
import { shareCampaign, takeUpRoom } from '../testing/share-campaign.ts'

/**
 * Time grows with the index, while the ids jump: index 12 gives `line-95028`, and index 13 gives
 * `line-2944`. The modulus is a prime, so indexes below 100,003 don't share an id. Odd indexes
 * belong to `ana`, even ones to `ben`.
 */
const line = (index: number): LedgerLine => ({
  // In no order: ids say nothing of the time.
  id: `line-${(index * 7919) % 100_003}`,
  purseId: index % 2 ? 'ana' : 'ben',
  shopId: null,
  summary: `Bought a torch, the ${index}th`,
  copper: -1,
  at: 1_700_000_000_000 + index,
})

const party = [purse({ copper: 2000 }), purse({ id: 'ben', name: 'Ben' })]

/** Thirty evenings have ended, and a long ledger goes on. */
function yearsOfPlay(): CampaignTable {
  // These indexes start at 50,000, so the lines of an evening have other ids than the 20,000 lines
  // of the ledger that goes on.
  const evening = JSON.stringify(
    campaign({ purses: party, ledger: Array.from({ length: 1000 }, (_, index) => line(50_000 + index)) }),
  )
  // `replace` with a string changes the first match alone, so just the first line of a snapshot
  // tells its evening. That is the line that `evenings` reads.
  const reports = Array.from({ length: 30 }, (_, index): CampaignReport => ({
    id: `evening-${index}`,
    name: `Evening ${index}`,
    at: index,
    snapshot: evening.replace('Bought a torch', `Bought a torch on evening ${index}`),
  }))
  return campaign({
    purses: party,
    holdings: [holding()],
    ledger: Array.from({ length: 20_000 }, (_, index) => line(index)),
    journal: { reports },
  })
}

/** What each ended session tells, in short. */
const evenings = ({ journal }: CampaignTable) =>
  (journal.reports ?? []).map(({ name, snapshot }) => {
    // A report whose text isn't on the device has an empty snapshot. It then counts as 0 lines, so
    // a comparison with the full evenings fails instead of `JSON.parse`.
    const { ledger } = JSON.parse(snapshot || '{"ledger":[]}') as CampaignTable
    return `${name}: ${ledger.length} lines, ${ledger[0]?.summary}`
  })

describe.each(testDatabases)('years of play on %s', (database) => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer(database)
  })
  afterAll(() => server.close())
  // Each test gets a fresh event target, so listeners that an earlier test put on `window` hear
  // nothing of this one. `assign` does nothing, as there is no page to leave.
  beforeEach(() => {
    vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  })

  // Returns only once the sessions have arrived. Tests that cut `sendCloudSession` call
  // `shareCampaign` themselves, since this wait would run out.
  const open = async (table: CampaignTable, account: string) => {
    const dm = await openWindow(server.app, account)
    await shareCampaign(dm, table)
    await allSent(dm)
    return dm
  }
  // `arriving` is null when no ended session is on its way to the room any more.
  const allSent = (window: TestWindow) =>
    expect.poll(() => window.run(({ getHistoryState }) => getHistoryState()).arriving).toBeNull()
  // Opens a second device of the same account. A test can pass its own `app` to watch what goes
  // over the line.
  const resume = async (account: string, code: string, app: Pick<TestServer['app'], 'request'> = server.app) => {
    const away = await openWindow(app, account)
    await takeUpRoom(away, code)
    return away
  }
  // What the device has at the moment. Reports can be listed here with an empty snapshot, so
  // whoever compares their texts uses `wholeTableOf`.
  const tableOf = (window: TestWindow) => window.run(({ readCampaign }) => readCampaign())
  const wholeTableOf = (window: TestWindow) =>
    window.run(async ({ readCampaign, withTexts }) => withTexts(await readCampaign()))

  test('putting a campaign online takes nothing from the DM’s device, and fetches nothing', async () => {
    const dm = await openWindow(server.app, await signUp(server))
    const asked: string[] = []
    // Notes the name of an operation and lets it through, so that the end of the test can tell
    // what was asked for.
    dm.line = (operation) => {
      asked.push(operation)
      return 'up'
    }
    const before = yearsOfPlay()
    await shareCampaign(dm, before)
    // Counts snapshots that aren't empty: 30 reports without their texts would not do.
    const isWhole = async () => {
      const { ledger, journal } = await tableOf(dm)
      expect([ledger.length, journal.reports?.filter(({ snapshot }) => snapshot).length]).toEqual([20_000, 30])
    }
    await isWhole()
    // The same must hold after a reload, when the window has only what the device stored and
    // resumes the room from there.
    await dm.reload()
    await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
    await isWhole()
    expect(asked).not.toContain('readCloudRoomHistory')
  })
  test('a new browser shows the party after little, then gets every line once, and saves all of it', async () => {
    const account = await signUp(server)
    const home = await open(yearsOfPlay(), account)
    const { code } = home.run(({ getRoomState }) => getRoomState())
    let bytes = 0
    const counted: Pick<TestServer['app'], 'request'> = {
      async request(...given) {
        const response = await server.app.request(...given)
        // A body can be read once. The clone is counted, and the window gets the response itself
        // unread.
        bytes += (await response.clone().arrayBuffer()).byteLength
        return response
      },
    }
    const away = await resume(account, code, counted)
    expect((await tableOf(away)).purses).toHaveLength(2)
    // As JSON, a line takes more than 100 characters, so the ledger alone has over two million.
    // The limit can't be kept if the first load brings all of it.
    expect(bytes).toBeLessThan(1_000_000)

    const loaded = async () => (await tableOf(away)).ledger.map(({ id }) => id)
    await away.run(({ loadEarlierHistory }) => loadEarlierHistory('ledger'))
    await expect.poll(loaded).toHaveLength(1000)
    // Building a backup fetches the rest of the history first, so the device goes from 1000 lines
    // to all 20,000 here.
    const backup = await away.run(({ buildCampaignBackup }) => buildCampaignBackup())
    // The set shows that no line is lacking. A line that came twice would show further down, where
    // the backup's ledger is compared with the room's.
    expect(new Set(await loaded()).size).toBe(20_000)

    const seat = home.run(({ roomCredentials }) => roomCredentials())
    const room = await readWhole(server, seat)
    const byId = (a: { id: string }, b: { id: string }) => (a.id < b.id ? -1 : 1)
    expect(canonicalJson(backup.journal)).toBe(canonicalJson(room.journal))
    // Only the room's ledger is sorted here, so the backup must have its lines in the order of
    // their ids already.
    expect(canonicalJson(backup.ledger)).toBe(canonicalJson(room.ledger.toSorted(byId)))
  })

  test('ended sessions reach the room one by one, whatever breaks off, while everybody plays', async () => {
    const account = await signUp(server)
    const before = yearsOfPlay()
    const dm = await openWindow(server.app, account)
    // Counted down before it is compared: nine sessions go through, the tenth arrives but its
    // answer is lost, and from the eleventh on nothing gets out.
    let left = 10
    dm.line = (operation) => {
      if (operation !== 'sendCloudSession') return 'up'
      left -= 1
      return left > 0 ? 'up' : left === 0 ? 'answer lost' : 'cut'
    }
    await shareCampaign(dm, before)
    const arriving = (window: TestWindow) => window.run(({ getHistoryState }) => getHistoryState()).arriving
    await expect.poll(() => arriving(dm)?.error).toContain('go on by themselves')
    expect(arriving(dm)).toMatchObject({ total: 30, isHere: true })

    const { code } = dm.run(({ getRoomState }) => getRoomState())
    const away = await resume(account, code)
    // The tenth session counts as done, although the sending device got no answer for it. `isHere`
    // is false because the remaining texts are on the other device.
    expect(arriving(away)).toMatchObject({ done: 10, total: 30, isHere: false })
    await expect(away.run(({ setRoomMode }) => setRoomMode('local'))).rejects.toThrow('still on their way')
    const correction = { kind: 'ledger-void', target: { kind: 'ledger', id: 'line-1472' }, before: '', reason: 'Wrong' }
    const seat = dm.run(({ roomCredentials }) => roomCredentials())
    // Sent straight to the server, past the checks of a window: the room itself refuses a
    // correction of the ledger as long as sessions are on their way.
    await expect(send(server, { ...seat, tabletopProtocol, seatId: '', sessionId: '' }, [correction])).rejects.toThrow(
      'still on their way',
    )
    // An ordinary action is accepted meanwhile. Its 5 copper are found again in the purses at the
    // end of the test.
    await away.run(({ queueRoomCommand }) =>
      queueRoomCommand({
        id: 'gift',
        kind: 'give',
        fromId: 'ana',
        toId: 'ben',
        copper: 5,
        holdingId: null,
        quantity: 1,
      }),
    )

    // The page closes in the middle, and goes on when it is back.
    dm.line = 'up'
    await dm.reload()
    await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
    await allSent(dm)
    // Exactly the 30 evenings in their order: the session whose answer was lost must not stand
    // there twice when the sending goes on.
    expect(evenings(await readWhole(server, seat))).toEqual(evenings(before))

    await dm.run(({ setRoomMode }) => setRoomMode('local'))
    const taken = await wholeTableOf(dm)
    // `arrayContaining` allows further reports beside the 30, and doesn't look at their order.
    expect(evenings(taken)).toEqual(expect.arrayContaining(evenings(before)))
    // Ana's 2000 less 5 and Ben's 10,000 plus 5. The gift was made on the other device, so this
    // copy must have taken it from the room.
    expect(taken.purses.map(({ coins }) => coinsToCopper(coins))).toEqual([1995, 10_005])
    await dm.run(({ setRoomMode }) => setRoomMode('live'))
    await allSent(dm)
  })

  test('a campaign that is closed, or goes on without a lost device, loses nothing that the device has', async () => {
    const account = await signUp(server)
    const before = yearsOfPlay()
    const dm = await openWindow(server.app, account)
    // No session gets out at all, so their texts are on this device and nowhere else.
    dm.line = (operation) => (operation === 'sendCloudSession' ? 'cut' : 'up')
    await shareCampaign(dm, before)
    const away = await resume(account, dm.run(({ getRoomState }) => getRoomState()).code)
    // The other device stops waiting for the sessions, as if the one that has them were lost. Its
    // backup must still have the whole ledger, which a window without an account then restores.
    await away.run(({ giveUpSessions }) => giveUpSessions())
    const backup = await away.run(({ buildCampaignBackup }) => buildCampaignBackup())
    const elsewhere = await openWindow(server.app)
    await elsewhere.run(({ restoreCampaignBackup }) => restoreCampaignBackup(backup))
    expect((await tableOf(elsewhere)).ledger).toHaveLength(20_000)
    // Now the first device hears that the room went on without its sessions. It must keep its own
    // texts all the same, and again after the room is closed below.
    await dm.run(({ refreshRoom }) => refreshRoom())
    const isWhole = async () =>
      expect(evenings(await wholeTableOf(dm))).toEqual(expect.arrayContaining(evenings(before)))
    await isWhole()
    await away.run(({ setRoomMode }) => setRoomMode('local'))
    await dm.run(({ refreshRoom }) => refreshRoom())
    await isWhole()
  })

  test('an evening that ended before another device closed the room is in the DM’s copy, too', async () => {
    const account = await signUp(server)
    const home = await open(campaign({ purses: party }), account)
    const away = await resume(account, home.run(({ getRoomState }) => getRoomState()).code)
    await home.run(async ({ queueRoomCommand, endSession }) => {
      await queueRoomCommand({
        id: 'gift',
        kind: 'give',
        fromId: 'ana',
        toId: 'ben',
        copper: 5,
        holdingId: null,
        quantity: 1,
      })
      await endSession()
    })
    // The end of the session took the lines out of the ledger; from here on they are in the
    // report's snapshot.
    expect((await tableOf(home)).ledger).toEqual([])
    await away.run(({ setRoomMode }) => setRoomMode('local'))
    // The laptop was off meanwhile.
    await home.reload()
    // This device learns only now that the room was closed, and has to complete its copy with the
    // evening's text.
    await home.run(({ refreshRoom }) => refreshRoom())
    const { journal, notes } = await wholeTableOf(home)
    const [evening] = journal.reports ?? []
    // Without a snapshot, `ledger` is undefined and the check fails, so a report that has merely
    // its name isn't enough.
    expect((JSON.parse(evening?.snapshot || '{}') as Partial<CampaignTable>).ledger).toHaveLength(2)
    expect(notes).toEqual([])
  })

  test('whoever takes up the room in a new copy still sends what the earlier one on this device has', async () => {
    const account = await signUp(server)
    const dm = await openWindow(server.app, account)
    // The three sessions stay behind on this device, and the room knows them without their texts.
    dm.line = (operation) => (operation === 'sendCloudSession' ? 'cut' : 'up')
    const { journal } = yearsOfPlay()
    const reports = journal.reports?.slice(0, 3) ?? []
    await shareCampaign(dm, campaign({ purses: party, journal: { reports } }))
    const { code } = dm.run(({ getRoomState }) => getRoomState())
    // Earlier versions noted nothing of the room in the campaign that had left it.
    await dm.run(({ forgetRoomCopy, forgetRoomSeat }) => {
      forgetRoomSeat()
      return forgetRoomCopy('velto')
    })
    await takeUpRoom(dm, code)
    // The new copy has what the room can give: three reports, their snapshots empty. The texts are
    // still in the earlier copy.
    expect((await tableOf(dm)).journal.reports?.map(({ snapshot }) => snapshot)).toEqual(['', '', ''])
    dm.line = 'up'
    // This can end only if the sending finds the texts in the earlier copy, as neither the new
    // copy nor the room has them.
    await allSent(dm)
    await dm.run(({ buildCampaignBackup }) => buildCampaignBackup())
    expect(evenings(await wholeTableOf(dm))).toEqual(evenings(campaign({ journal: { reports } })))
  })

  test('a session that ends on a device with few of its lines is kept whole', async () => {
    const account = await signUp(server)
    const home = await open(campaign({ purses: party, ledger: yearsOfPlay().ledger.slice(0, 2000) }), account)
    const away = await resume(account, home.run(({ getRoomState }) => getRoomState()).code)
    // The device starts with 500 of the 2000 lines, so 1500 are not there when it ends the
    // session.
    expect((await tableOf(away)).ledger).toHaveLength(500)
    await away.run(async ({ queueRoomCommand, loadAllHistory }) => {
      await queueRoomCommand({ id: 's', kind: 'session', name: 'Evening', end: false })
      await queueRoomCommand({ id: 'e', kind: 'session', name: 'Evening', end: true })
      await loadAllHistory()
    })
    const keptLines = async () => {
      const [evening] = (await tableOf(away)).journal.reports ?? []
      return (JSON.parse(evening?.snapshot || '{}') as Partial<CampaignTable>).ledger
    }
    // The snapshot must have the lines from the room, too, not just the 500 that were at hand when
    // the session ended.
    await expect.poll(keptLines).toHaveLength(2000)
  })

  test('a player reads a session that it sat in, and nothing of what was there before it or is another’s', async () => {
    const { ledger } = yearsOfPlay()
    // These 20,000 lines are there before anybody joins or a session begins, so no player may get
    // them.
    const dm = await open(campaign({ purses: party, ledger }), await signUp(server))
    const join = async (purseId: string) => {
      const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
      const player = await openWindow(server.app)
      await player.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId, name: purseId }))
      return player
    }
    const seatOf = (window: TestWindow) => window.run(({ roomCredentials }) => roomCredentials())
    const ana = await join('ana')
    const { history } = await server.call('readCloudRoom', { ...seatOf(dm), tabletopProtocol: 34 })
    const pageOf = (window: TestWindow) => {
      const ask = { ...seatOf(window), tabletopProtocol: 12, held: [] }
      return server.call('readCloudRoomHistory', { ...ask, list: 'ledger', before: history?.ledger ?? '' })
    }
    // The same question for the same place in the ledger: the DM gets one page, while Ana is told
    // that it is missing.
    expect([await pageOf(dm), await pageOf(ana)]).toEqual([{ pages: [expect.anything()] }, { missing: true }])

    const play = (id: string) =>
      dm.run(async ({ queueRoomCommand }) => {
        await queueRoomCommand({ id, kind: 'session', name: id, end: false })
        await queueRoomCommand({ id: `${id}-end`, kind: 'session', name: id, end: true })
      })
    await play('first')
    // Ben joins between the two sessions, so the first is one that he didn't sit in, while Ana was
    // there for both.
    const ben = await join('ben')
    await play('second')
    for (const player of [ana, ben]) await player.run(({ pollRoom }) => pollRoom())
    /** As the screens have them. */
    const sessions = async (window: TestWindow) => {
      const table = await tableOf(window)
      return window.run(({ tableForSeat }) => tableForSeat(table)).journal.reports?.map(({ name }) => name)
    }
    expect([await sessions(ana), await sessions(ben)]).toEqual([['first', 'second'], ['second']])

    // Kept to compare by identity below: a refused load must leave the very same table, not one
    // that merely looks alike.
    const before = await tableOf(ben)
    const [first] = (await tableOf(ana)).journal.reports ?? []
    // Ben asks with the id of a session that just Ana can see. Knowing an id isn't enough to get
    // its text.
    await expect(ben.run(({ loadArchivedReport }) => loadArchivedReport(first?.id ?? ''))).rejects.toThrow(
      'The campaign changed while earlier history was loading.',
    )
    expect(await tableOf(ben)).toBe(before)
    await ben.run(({ loadAllHistory }) => loadAllHistory())
    // The first report in Ben's table is the second session. His own name in its text shows that
    // he gets the part that is meant for him.
    await expect.poll(async () => (await tableOf(ben)).journal.reports?.[0]?.snapshot).toContain('"name":"Ben"')
  })
})
