/*
 * Plays rooms over lines that are cut, silent, busy or faulty, and checks that what was done
 * arrives once or that somebody is told. Windows opened on a real test server have a `line` that
 * decides the fate of each request, and `strike` spoils just one of them. What a device shows is
 * read through its window, while `spent` asks the server itself, so the two can be compared. The
 * first tests play single mishaps; the last one goes through a table of requests, spoils each in
 * turn and buys a torch right after it. All of them share one server, and each opens rooms of its
 * own.
 */
import { toast } from '#platform/toasts.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import type { ServerFunctions } from '#contract/server-functions.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { copperToCoins } from '#model/base/money/coins.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, money, purse, stockLine } from '#model/testing/campaign.ts'
import { readWhole, signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { type Line, openWindow, type TestWindow } from '../testing/open-window.ts'
import { shareCampaign, takeUpRoom } from '../testing/share-campaign.ts'

/* Lines that die without a word, and answers that get lost after the room has done what it was asked for. */

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * The functions that a window hands to the callback of `run`, taken from its signature so that the
 * two can't drift apart.
 */
type Parts = Parameters<Parameters<TestWindow['run']>[0]>[0]

/**
 * Ana starts with 2000 copper and a torch costs 1, so what is missing from her purse is the number
 * of purchases that count: 1997 left means three.
 */
const party = [purse({ copper: 2000 }), purse({ id: 'ben', name: 'Ben' })]
/**
 * A quantity of null lets the tests buy torches repeatedly without selling out; where a refusal is
 * wanted, a test sets its own quantity.
 */
const stock = [stockLine({ id: 'torch', copper: 1, quantity: null })]

async function openRoom(table = campaign({ purses: party, stock }), mode: 'live' | 'turns' = 'live') {
  const dm = await openWindow(server.app, await signUp(server))
  await shareCampaign(dm, table, mode)
  return dm
}

/**
 * A second window without the DM's account takes Ana's seat, so the device and the room's owner
 * can have different lines.
 */
async function seatAna(dm: TestWindow) {
  const { code, inviteSession } = state(dm)
  const player = await openWindow(server.app)
  await player.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Kim' }))
  return player
}

const state = (window: TestWindow) => window.run(({ getRoomState }) => getRoomState())
const tableOf = (window: TestWindow) => window.run(({ readCampaign }) => readCampaign())
const buy = (window: TestWindow) =>
  window.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 }))
/** What the room has, whatever the devices show. */
async function spent(dm: TestWindow) {
  // The call goes straight to the server with the DM's credentials, past `dm.line`, and so works
  // however that line stands.
  const seat = dm.run(({ roomCredentials }) => roomCredentials())
  const { table } = await server.call('readCloudRoom', { ...seat, tabletopProtocol, unsectioned: true })
  return 2000 - money(table as CampaignTable, 'ana')
}

/** Has the next request of that name suffer this, and tells when it does. */
function strike(window: TestWindow, operation: string, line: Line): Promise<void> {
  // The promise resolves when the request is made, not when it is answered. The name is compared
  // as a beginning: 'readCloudRoom' would also catch 'readCloudRoomSize'.
  return new Promise((tell) => {
    window.line = (asked) => {
      if (!asked.startsWith(operation)) return 'up'
      // The line is restored before the blow is told, so a repeat of the same request already gets
      // through.
      window.line = 'up'
      tell()
      return line
    }
  })
}

test('what is bought while another purchase gets no answer stands there at once, and outlives the page', async () => {
  const dm = await openRoom()
  // The line has to be spoiled before the purchase, or the request could slip through. The
  // purchase isn't awaited, as its answer doesn't come.
  const isSilent = strike(dm, 'submitCloudBatch', 'silent')
  void buy(dm)
  await isSilent
  const start = Date.now()
  // The silent purchase is the first, so the next two make 2 and 3 pending, with 1998 and 1997
  // copper left on the device.
  for (const count of [2, 3]) {
    expect(await buy(dm)).toMatchObject({ status: 'pending' })
    expect([state(dm).pending, money(await tableOf(dm), 'ana')]).toEqual([count, 2000 - count])
  }
  // Neither purchase may sit out the silence of the first one for long.
  expect(Date.now() - start).toBeLessThan(10_000)
  // With the line cut, nothing can reach the room during the reload; the purchases have to come
  // from what the device stored.
  dm.line = 'cut'
  await dm.reload()
  dm.line = 'up'
  await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  // Three, and not four: the first purchase may have been sent more than once, but counts once.
  expect(await spent(dm)).toBe(3)
})

test('a silent room holds up a device for what was done by then, and not once for each thing', async () => {
  const dm = await openRoom()
  let sent = 0
  // Unlike `strike`, this keeps the line silent for every batch, and counts how many were tried.
  dm.line = (operation) => {
    if (!operation.startsWith('submitCloudBatch')) return 'up'
    sent += 1
    return 'silent'
  }
  await Promise.all(Array.from({ length: 6 }, () => buy(dm)))
  // An empty action takes its turn behind the writes that wait already, so the count is read after
  // they have had theirs.
  await dm.run(({ withRoomWriteLock }) => withRoomWriteLock(async () => undefined))
  // Six purchases cost two attempts. One attempt for each would make the device wait six times for
  // a room that says nothing.
  expect(sent).toBe(2)
  dm.line = 'up'
  await dm.run(({ submitPending }) => submitPending())
  expect(await spent(dm)).toBe(6)
})

test('what fails after the room’s answer is not said as its refusal', async () => {
  const dm = await openRoom()
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  const tablet = await openWindow(server.app, dm.account)
  await takeUpRoom(tablet, state(dm).code)
  // A poll could bring the DM's edit to the tablet early, and the failure must come from what
  // follows the purchase.
  tablet.run(({ stopRoomPolling }) => stopRoomPolling())
  const image = `data:image/webp;base64,${'A'.repeat(1000)}`
  const grid = { columns: 9, rows: 9, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 } as const
  const coast = { id: 'coast', name: 'Coast', image, locationId: null, visible: true, anchors: [], markers: [], grid }
  let isBought = false
  // The DM's edit slips in just before the tablet's batch goes through. From then on pictures are
  // cut off and whole reads find the room busy, so the room has the purchase but the tablet can't
  // take over the state that came of it.
  tablet.line = async (operation): Promise<Line> => {
    if (operation === 'submitCloudBatch') {
      await dm.run(({ queueDirectEdit }) =>
        queueDirectEdit(({ draft }) => {
          draft.journal.world = { ...emptyWorld(), maps: [coast] }
        }),
      )
      isBought = true
    }
    if (!isBought) return 'up'
    return operation.startsWith('/api/') ? 'cut' : operation === 'readCloudRoom' ? 'busy' : 'up'
  }
  // The purchase stays pending although the room has it, and the error says that it was saved.
  expect(await buy(tablet)).toMatchObject({ status: 'pending' })
  expect(state(tablet)).toMatchObject({ pending: 1, error: expect.stringMatching(/^Your change was saved, but/) })
  tablet.line = 'up'
  await tablet.run(({ submitPending }) => submitPending())
  // Once the line is back, nothing is pending and the room counts one copper, not two.
  expect([state(tablet).pending, money(await tableOf(tablet), 'ana'), await spent(dm)]).toEqual([0, 1999, 1])
})

test('a mode that changed though its answer was lost is shown before anybody is told', async () => {
  const dm = await openRoom()
  // `askIfLost` throws in both cases here; `outcome` turns the error into text that can be
  // compared.
  const change = () => outcome(dm.run(({ askIfLost, setRoomMode }) => askIfLost(() => setRoomMode('turns'))))
  void strike(dm, 'setCloudRoomMode', 'fault')
  // The first answer is lost but the refresh after it works, so the device already shows turns
  // (`live` is false) when the message comes. `change` is awaited first in the list for that
  // reason.
  expect([await change(), state(dm).live]).toEqual([expect.stringContaining('This is how the room stands now'), false])
  dm.line = 'cut'
  // Now the refresh fails as well, and the other message is due, since nobody can say how the room
  // stands.
  expect(await change()).toContain('The room could not be reached.')
})

test('whoever waits long for an answer may go on, and hears of a refusal all the same', async () => {
  // There is a single torch, so whoever comes second is refused.
  const dm = await openRoom(campaign({ purses: party, stock: [stockLine({ id: 'torch', copper: 1, quantity: 1 })] }))
  const ana = await seatAna(dm)
  const { promise: told, resolve: tell } = Promise.withResolvers<void>()
  // Ana's request is held at the line while the DM buys the last torch, and goes on only after
  // `tell`. By then her own call has already returned as pending.
  ana.line = async (operation): Promise<Line> => {
    if (operation !== 'submitCloudBatch') return 'up'
    await buy(dm)
    await told
    return 'up'
  }
  expect(await buy(ana)).toMatchObject({ status: 'pending' })
  tell()
  // Nobody waits for the purchase any more, so the refusal has to come as a toast.
  await expect
    .poll(() => toast.getToasts())
    .toMatchObject([
      { title: expect.stringMatching(/^The room refused/), description: expect.stringMatching(/sold out/) },
    ])
  toast.dismiss()
  // Ana's refused purchase is gone from her device, and the one copper spent is the DM's, who
  // bought for the same purse.
  expect([state(ana).pending, await spent(dm)]).toEqual([0, 1])
})

test.each(['live', 'turns'] as const)('played %s, a message waits for the line as a purchase does', async (mode) => {
  const dm = await openRoom(undefined, mode)
  const ana = await seatAna(dm)
  const say = (text: string) =>
    ana.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'message', to: 'party', purseId: 'ana', text }))
  // Each message carries the name of the line it was sent on, so the final list shows which one
  // got lost or came twice.
  for (const line of ['cut', 'fault', 'busy', 'crowded'] as const) {
    ana.line = (operation) => (operation === 'submitCloudBatch' ? line : 'up')
    expect(await say(line)).toMatchObject({ status: 'pending' })
    expect((await tableOf(ana)).notes.map(({ text }) => text)).toContain(line)
  }
  ana.line = 'up'
  // No test code sends the messages again: the device has to do that by itself once the line is
  // up.
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced' })
  const { notes } = await readWhole(
    server,
    dm.run(({ roomCredentials }) => roomCredentials()),
  )
  // Sorted, because the order of arrival isn't what matters here; a message sent twice would make
  // the list longer.
  expect(notes.map(({ text }) => text).toSorted()).toEqual(['busy', 'crowded', 'cut', 'fault'])
})

test('a line that says nothing holds up no fight that this device has', async () => {
  const dm = await openRoom()
  const { code } = state(dm)
  const { id } = await dm.run(({ askForEncounter }) => askForEncounter('encounters/create', { code }))
  dm.run(({ keepVerifiedAccount }) => keepVerifiedAccount('the-dm'))
  dm.line = 'silent'
  const start = Date.now()
  // The fight was created while the line was up. The silent line must lead to the device's copy,
  // marked `isOffline`, within ten seconds instead of to an error.
  const answer = await dm.run(({ askForEncounter }) => askForEncounter('encounters', {}))
  expect(answer).toMatchObject({ encounters: [{ id }], isOffline: true })
  expect(Date.now() - start).toBeLessThan(10_000)
})

test('a DM leaves a room that can’t be reached with its fights, those that it never got included', async () => {
  const dm = await openRoom()
  const { code } = state(dm)
  const create = async (name: string) => {
    const encounter = { ...newEncounter(), name, coins: copperToCoins(100), coinPurseId: 'ana' }
    return (await dm.run(({ askForEncounter }) => askForEncounter('encounters/create', { code, encounter }))).id
  }
  // The two are made one after the other and end differently: Bridge is started off line, Cave is
  // concluded and awarded while the room can be reached.
  const [bridge, cave] = [await create('Bridge'), await create('Cave')]
  await dm.run(({ askForEncounter }) => askForEncounter('encounters/conclude', { id: cave, revision: 0 }))
  // The DM's phone hands out what was found there.
  await server.ask('encounters/award', { token: dm.account ?? '', body: { id: cave, revision: 1 } })
  // The award went to the server past this window, so the device has to refresh before the line is
  // cut.
  await dm.run(({ refreshRoom }) => refreshRoom())

  dm.line = 'cut'
  // From here on the room hears nothing: Bridge's start and the whole of Marmots exist on this
  // device alone.
  await dm.run(({ askForEncounter }) => askForEncounter('encounters/start', { id: bridge, revision: 0 }))
  await create('Marmots')
  vi.stubGlobal('document', { createElement: () => ({ click() {} }) })
  await dm.run(({ disconnectWithRecovery }) => disconnectWithRecovery())
  const { encounters } = await dm.run(({ deviceEncounterRequest }) => deviceEncounterRequest('encounters', {}))
  const found = encounters.map(({ name, status }) => `${name}: ${status}`)
  expect(found.toSorted()).toEqual(['Bridge: active', 'Cave: awarded', 'Marmots: draft'])
})

test('a roll that finds the room busy is made all the same, and once', async () => {
  const dm = await openRoom()
  const request = {
    purseId: 'ana',
    requestKey: 'a-roll-of-the-dice',
    revision: 0,
    kind: 'custom',
    formula: '1d20',
  } as const
  // Only the first attempt finds the room busy, so the call must try again by itself to resolve.
  const struck = strike(dm, 'rollCampaignCharacter', 'busy')
  const rolled = await dm.run(({ requestCampaignRoll }) => requestCampaignRoll(request))
  await struck
  const { rolls } = await dm.run(({ requestCampaignRoll }) => requestCampaignRoll({ log: true }))
  // The log holds exactly the roll that was returned: a second attempt that rolled anew would show
  // as another entry.
  expect(rolls).toEqual([rolled])
})

test('a character that was made in a turn can be opened, and rolls once the line is back', async () => {
  const dm = await openRoom(campaign({ purses: party }), 'turns')
  const dov = purse({ id: 'dov', name: 'Dov' })
  // `void` drops the new length that `push` returns, so the edit gives nothing back.
  await dm.run(({ queueDirectEdit }) => queueDirectEdit(({ draft }) => void draft.purses.push(dov)))
  const purseId = dov.id
  // The key stays the same for the failed roll and the repeated one below, as for one and the same
  // request.
  const roll = { purseId, requestKey: 'a-first-roll-of-dov', revision: 0, kind: 'custom', formula: '1d20' } as const
  const rollDice = () => dm.run(({ requestCampaignRoll }) => requestCampaignRoll(roll))
  const readLog = () => dm.run(({ requestCampaignRoll }) => requestCampaignRoll({ purseId, log: true }))
  // Dov was added in the turn that still runs, and yet his log can be read: it is empty, not an
  // error.
  expect(await readLog()).toEqual({ rolls: [], more: false })
  dm.line = 'cut'
  await expect(rollDice()).rejects.toThrow()
  dm.line = 'up'
  const rolled = await rollDice()
  // The attempt on the cut line left no trace in the log.
  expect(await readLog()).toEqual({ rolls: [rolled], more: false })
})

test('a turn ends on a line that loses a question, what was done, and the answer, and ends once', async () => {
  const dm = await openRoom(campaign({ purses: party, stock }), 'turns')
  const ana = await seatAna(dm)
  await buy(dm)
  // Each request takes the next entry, so three of the five go wrong: two are never heard, and the
  // last one is done but its answer is lost. After the list is used up, the line stays up.
  const lines: Line[] = ['cut', 'up', 'cut', 'up', 'answer lost']
  dm.line = () => lines.shift() ?? 'up'
  await dm.run(({ endTurn }) => endTurn())
  await ana.run(({ refreshRoom }) => refreshRoom())
  // The empty list proves that all five lines were met. The purchase counts once and the turn is
  // Ana's, so the end of the turn wasn't done twice either.
  expect([lines, state(dm).pending, state(ana).mine, await spent(dm)]).toEqual([[], 0, true, 1])
})

test('a turn that is ended while dice still roll in it ends', async () => {
  const dm = await openRoom(campaign({ purses: party }), 'turns')
  await seatAna(dm)
  const dov = purse({ id: 'dov', name: 'Dov' })
  await dm.run(({ queueDirectEdit }) => queueDirectEdit(({ draft }) => void draft.purses.push(dov)))
  const roll = {
    purseId: dov.id,
    requestKey: 'a-last-roll-of-dov',
    revision: 0,
    kind: 'custom',
    formula: '1d20',
  } as const
  const sent: (() => void)[] = []
  // Two that are sent at once would arrive at once.
  dm.line = async (operation): Promise<Line> => {
    // A batch waits until a second one comes, which lets both go together, or for half a second if
    // none does. That brings out a clash between the roll and the end of the turn without hanging
    // when batches are sent one by one.
    if (operation === 'submitCloudBatch')
      await new Promise<void>((arrive) => {
        sent.push(arrive)
        setTimeout(arrive, 500)
        if (sent.length > 1) for (const each of sent) each()
      })
    return 'up'
  }
  await Promise.all([
    dm.run(({ requestCampaignRoll }) => requestCampaignRoll(roll)),
    dm.run(({ endTurn }) => endTurn()),
  ])
  expect(state(dm)).toMatchObject({ mine: false, pending: 0 })
})

/**
 * Thirty ended evenings, each with a whole campaign as its snapshot, are enough to be still under
 * way when the room is closed.
 */
const evenings = Array.from({ length: 30 }, (_, at): CampaignReport => {
  const snapshot = JSON.stringify(campaign())
  return { id: `evening-${at}`, name: `Evening ${at}`, at, snapshot }
})

test('a campaign comes home while its ended evenings are still on their way', async () => {
  const dm = await openRoom(campaign({ purses: party, journal: { reports: evenings } }))
  let sent = 0
  dm.line = async (operation): Promise<Line> => {
    if (operation === 'sendCloudSession') sent += 1
    // Another evening is faster, if any still goes.
    const before = sent
    // Closing is held back until two more evenings have gone out or 1.5 seconds are over, so that
    // uploads can overlap with it. The time limit keeps it from waiting for evenings that no
    // longer come.
    const isOver = Date.now() + 1500
    while (operation === 'closeCloudRoom' && sent < before + 2 && Date.now() < isOver)
      await new Promise((done) => setTimeout(done, 20))
    return 'up'
  }
  await expect.poll(() => sent).toBeGreaterThan(1)
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  // Fewer than 30 were sent, so the campaign really came home in the middle of it; the next line
  // checks that none of the 30 is missing on the device.
  expect([state(dm).joined, sent < evenings.length]).toEqual([false, true])
  expect((await tableOf(dm)).journal.reports).toHaveLength(evenings.length)
})

/*
 * Everything that a page asks of a room
 */

/** A campaign so long that a device gets it in parts. */
function longPlayed() {
  // The sentence has 52 characters, so ten of them make 520, and 1600 lines come to 832,000
  // characters of summaries. Their copper is 0, which leaves the balance that `spent` relies on
  // alone.
  const summary = 'Bought a torch, and told the merchant all about it. '.repeat(10)
  const line = (at: number): LedgerLine => ({ id: `line-${at}`, purseId: 'ana', shopId: null, copper: 0, at, summary })
  return campaign({ purses: party, stock, ledger: Array.from({ length: 1600 }, (_, at) => line(at)) })
}

/**
 * `invitation` is filled only for a guest; a DM's window needs none.
 */
interface Asker {
  window: TestWindow
  invitation: string
}

type Ask = (parts: Parts, asker: Asker) => unknown

/** Asked by the DM of an open room, by a player who comes into it, or by a DM who puts a campaign online. */
type Request = Ask | { guest: Ask } | { host: Ask }

/**
 * Names left out of the table below. A new server function must be listed either here or there, or
 * the types don't match.
 */
type Unasked =
  | 'readCloudPushConfig'
  | 'setCloudPushSubscription'
  | 'readMapCombatPresentation'
  // Nothing waits for these, and they have more time: the server asks somebody else.
  | 'searchOpen5e'
  | 'searchScopedOpen5e'

const join: Ask = ({ joinRoom }, { invitation }) => joinRoom(invitation, { purseId: 'ana', name: 'Kim' })
const host: Ask = ({ setRoomMode }) => setRoomMode('live')
const media = { id: 'file', sha256: '0'.repeat(64), mime: 'image/png', width: 1, height: 1 } as const
const side = { purseId: 'ana', copper: 0, items: [] }

/**
 * Each key is the request to be spoiled, and its value is something a person or page does that
 * leads to it. The key may be asked for only as a part of that, as `readCloudRoomSections` is when
 * a guest joins.
 */
const requests: Record<Exclude<keyof ServerFunctions, Unasked> | '/api/room-image', Request> = {
  createCloudRoom: { host },
  lookupCloudRoom: { guest: ({ lookupRoom }, { invitation }) => lookupRoom(invitation) },
  joinCloudRoom: { guest: join },
  readCloudRoomSections: { guest: join },
  readCloudRoomHistory: {
    async guest(parts, asker) {
      await join(parts, asker)
      await parts.loadEarlierHistory('ledger')
    },
  },
  readCloudRoom: ({ refreshRoom }) => refreshRoom(),
  pollCloudRoom: ({ pollRoom }) => pollRoom(),
  giveUpCloudSessions: ({ giveUpSessions }) => giveUpSessions(),
  readCloudRoomSize: ({ readRoomSize }) => readRoomSize(),
  readCloudEncounters: ({ askForEncounters, roomCredentials }) => askForEncounters(roomCredentials()),
  submitCloudBatch: ({ endTurn }) => endTurn(),
  setCloudRoomMode: ({ setRoomMode }) => setRoomMode('turns'),
  // The name is stored on the device first and the page loaded again, because `syncRoomName` sends
  // it only for a DM who is in the room and has synced.
  async renameCloudRoom(_, { window }) {
    const campaigns = [{ id: 'main', name: 'Crypt of Ash', db: 'velto' }]
    window.device.localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
    await window.reload()
    await window.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
    await window.run(({ syncRoomName }) => syncRoomName())
  },
  skipCloudTurn: ({ skipTurn }) => skipTurn(),
  actOnCloudSeat: ({ discardPendingOnServer }) => discardPendingOnServer(),
  closeCloudRoom: ({ endSession }) => endSession(),
  readCloudRolls: ({ watchTableRolls, roomCredentials }) => watchTableRolls(roomCredentials(), 1),
  rollCampaignCharacter: ({ requestCampaignRoll }) => requestCampaignRoll({ log: true }),
  requestCloudMapAssets: ({ loadMapAsset }) => loadMapAsset('coast', media),
  readMapCombatOrder: ({ readCombatOrder }) => readCombatOrder('coast'),
  quoteCloudNpcBarter: ({ requestNpcBarterQuote }) =>
    requestNpcBarterQuote({ npcId: 'mira', purseId: 'ana', give: side, ask: side }),
  requestCloudMapSignals: ({ requestMapSignals }) => requestMapSignals('coast'),
  shareCloudReadMarks: ({ shareReadMarks }) => shareReadMarks({}),
  '/api/room-image': ({ fetchRoomImage, roomCredentials }) =>
    fetchRoomImage(roomCredentials(), `/art/room-image-${'0'.repeat(64)}.webp`),
  // The last: evenings go by themselves while other rooms are opened, and one must be left.
  sendCloudSession: ({ pollRoom }) => pollRoom(),
}

/** Who asks, and the DM of the same room. */
async function openFor(request: Request): Promise<Asker & { dm: TestWindow }> {
  if (typeof request === 'function') {
    // Only the request that sends evenings gets a campaign with any, as they would make traffic of
    // their own in the other rooms.
    const reports = request === requests.sendCloudSession ? evenings : []
    const dm = await openRoom(campaign({ purses: party, stock, journal: { reports } }))
    return { dm, window: dm, invitation: '' }
  }
  if ('host' in request) {
    const dm = await openWindow(server.app, await signUp(server))
    // The campaign stays on the device here: putting it online is the very request to be tested.
    await dm.run(({ changeCampaign }) => changeCampaign(() => campaign({ purses: party, stock })))
    return { dm, window: dm, invitation: '' }
  }
  // The long campaign makes a guest get it in parts, and leaves earlier history to ask for. The
  // guest's window hasn't joined yet.
  const dm = await openRoom(longPlayed())
  const { code, inviteSession } = state(dm)
  return { dm, window: await openWindow(server.app), invitation: `${code}.${inviteSession}` }
}

/**
 * A failure becomes text instead of a rejection, so one request that is refused doesn't end the
 * run for the others. 'arrives' also covers a purchase that is still pending.
 */
const outcome = (action: Promise<unknown>) =>
  action.then(
    () => 'arrives',
    (error: Error) => `is told: ${error.message}`,
  )

/** Buys something while the answer to a request is missing, and says what came of that by the end. */
async function buyAfter(name: string, request: Request, asker: Awaited<ReturnType<typeof openFor>>, line: Line) {
  const { dm, window } = asker
  // Set before the first asking, which could otherwise pass unharmed.
  const isStruck = strike(window, name, line).then(() => true)
  const ask = typeof request === 'function' ? request : 'host' in request ? request.host : request.guest
  const askOnce = () => outcome(window.run(async (parts) => ask(parts, asker)))
  let asked = askOnce()
  // What comes before it may fail on a busy machine, and some go with a later poll.
  const isInVain = () => asked.then(() => new Promise<false>((tell) => setTimeout(tell, 5000, false)))
  // Up to five attempts: the first one above and four repeats. After that the row reports that the
  // request was never made, and fails the test.
  for (let tries = 1; !(await Promise.race([isStruck, isInVain()])); tries += 1) {
    if (tries === 5) return `is never asked, and ${await asked}`
    asked = askOnce()
  }
  // Whoever is in the room buys at once, while the answer is still missing. Somebody outside it
  // has to wait, as the asking itself may yet bring them in.
  if (!state(window).joined) await asked
  // Whoever isn't in the room by then tries again.
  const enter = dm === window ? host : join
  if (!state(window).joined) await window.run(async (parts) => enter(parts, asker))
  const bought = await outcome(buy(window))
  await asked
  // What is still waiting goes out now, so that the count below is final.
  await window.run(({ submitPending }) => submitPending())
  // In turns, it waits for the end of one.
  if (state(window).pending > 0) await window.run(({ endTurn }) => endTurn())
  // A purchase that arrived must count once, and one whose failure was told must not count at all.
  // A mismatch gives, for instance, 'arrives, and counts 2 times', which the check at the end
  // doesn't accept.
  const expected = bought === 'arrives' ? 1 : 0
  const count = await spent(dm)
  return count === expected ? bought : `${bought}, and counts ${count} times`
}

// Who has only just come, or ends the evening, is in another session by the time that the purchase is looked at.
test.each(['silent', 'late', 'fault'] as const)(
  'after any request whose answer is %s, what is bought next arrives once or is told',
  async (line) => {
    const rows: [string, Request, Awaited<ReturnType<typeof openFor>>][] = []
    // One after the other: windows that load at the same moment would be one.
    for (const [name, request] of Object.entries(requests)) rows.push([name, request, await openFor(request)])
    // The rooms were opened in turn, but are played all at once, so that the waiting times overlap
    // instead of adding up.
    const outcomes = await Promise.all(
      rows.map(async ([name, request, asker]) => `${name} ${await buyAfter(name, request, asker, line)}`),
    )
    // Only these two requests may end with a refused purchase, and only with this message. Every
    // other row has to end with ' arrives', or it shows up in the list that must be empty.
    const told = /^(?:readCloudRoomSections|closeCloudRoom) is told: The campaign or seat changed .*\.$/
    expect(outcomes.filter((each) => !each.endsWith(' arrives') && !told.test(each))).toEqual([])
  },
)
