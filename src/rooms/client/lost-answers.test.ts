import { afterAll, beforeAll, expect, test } from 'vitest'
import { viewOnlyText } from '#contract/rooms/room-answers.ts'
import type { ServerFunctions } from '#contract/server-functions.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, money, purse, stockLine } from '#model/testing/campaign.ts'
import { readWhole, signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { type Line, openWindow, type TestWindow } from '../testing/open-window.ts'

/* Lines that die without a word, and answers that get lost after the room has done what it was asked for. */

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

type Parts = Parameters<Parameters<TestWindow['run']>[0]>[0]

const party = [purse({ copper: 2000 }), purse({ id: 'ben', name: 'Ben' })]
const stock = [stockLine({ id: 'torch', copper: 1, quantity: null })]

async function openRoom(table = campaign({ purses: party, stock }), mode: 'live' | 'turns' = 'live') {
  const dm = await openWindow(server.app, await signUp(server))
  await dm.run(async ({ changeCampaign, setRoomMode }) => {
    await changeCampaign(() => table)
    await setRoomMode(mode)
  })
  return dm
}

async function join(dm: TestWindow, purseId = 'ana') {
  const { code, inviteSession } = state(dm)
  const player = await openWindow(server.app)
  await player.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId, name: purseId }))
  return player
}

const state = (window: TestWindow) => window.run(({ getRoomState }) => getRoomState())
const tableOf = (window: TestWindow) => window.run(({ readCampaign }) => readCampaign())
const buy = (window: TestWindow) =>
  window.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 }))
/** What the room has, whatever the devices show. */
const spent = async (dm: TestWindow) =>
  2000 -
  money(
    await readWhole(
      server,
      dm.run(({ roomCredentials }) => roomCredentials()),
    ),
    'ana',
  )

/** Has the next request of that name suffer this, and tells when it does. */
function strike(window: TestWindow, operation: string, line: Line): Promise<void> {
  return new Promise((tell) => {
    window.line = (asked) => {
      if (!asked.startsWith(operation)) return 'up'
      window.line = 'up'
      tell()
      return line
    }
  })
}

test('what is bought while another purchase gets no answer stands there at once, and outlives the page', async () => {
  const dm = await openRoom()
  const isSilent = strike(dm, 'submitCloudBatch', 'silent')
  void buy(dm)
  await isSilent
  const start = Date.now()
  for (const count of [2, 3]) {
    expect(await buy(dm)).toMatchObject({ status: 'pending' })
    expect([state(dm).pending, money(await tableOf(dm), 'ana')]).toEqual([count, 2000 - count])
  }
  expect(Date.now() - start).toBeLessThan(10_000)
  dm.line = 'cut'
  await dm.reload()
  dm.line = 'up'
  await dm.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  await expect.poll(() => state(dm)).toMatchObject({ pending: 0, status: 'synced' })
  expect(await spent(dm)).toBe(3)
})

test('what fails after the room’s answer is not said as its refusal', async () => {
  const dm = await openRoom()
  const ana = await join(dm)
  ana.run(({ stopRoomPolling }) => stopRoomPolling())
  const image = `data:image/webp;base64,${'A'.repeat(1000)}`
  const grid = { columns: 9, rows: 9, feetPerTile: 5, diagonal: 'equal', x: 0, y: 0, width: 1, height: 1 } as const
  const coast = { id: 'coast', name: 'Coast', image, locationId: null, visible: true, anchors: [], markers: [], grid }
  let isBought = false
  ana.line = async (operation): Promise<Line> => {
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
  expect(await buy(ana)).toMatchObject({ status: 'pending' })
  expect(state(ana)).toMatchObject({ pending: 1, error: expect.stringMatching(/^Your change was saved, but/) })
  ana.line = 'up'
  await ana.run(({ submitPending }) => submitPending())
  expect([state(ana).pending, money(await tableOf(ana), 'ana'), await spent(dm)]).toEqual([0, 1999, 1])
})

test.each(['live', 'turns'] as const)('played %s, a message waits for the line as a purchase does', async (mode) => {
  const dm = await openRoom(undefined, mode)
  const ana = await join(dm)
  const say = (text: string) =>
    ana.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'message', to: 'party', purseId: 'ana', text }))
  for (const line of ['cut', 'fault', 'busy'] as const) {
    ana.line = (operation) => (operation === 'submitCloudBatch' ? line : 'up')
    expect(await say(line)).toMatchObject({ status: 'pending' })
    expect((await tableOf(ana)).notes.map(({ text }) => text)).toContain(line)
  }
  ana.line = 'up'
  await expect.poll(() => state(ana)).toMatchObject({ pending: 0, status: 'synced' })
  const { notes } = await readWhole(
    server,
    dm.run(({ roomCredentials }) => roomCredentials()),
  )
  expect(notes.map(({ text }) => text).toSorted()).toEqual(['busy', 'cut', 'fault'])
})

const evenings = Array.from({ length: 30 }, (_, at): CampaignReport => {
  const snapshot = JSON.stringify(campaign())
  return { id: `evening-${at}`, name: `Evening ${at}`, at, snapshot }
})

test('a campaign comes home while its ended evenings are still on their way', async () => {
  const dm = await openRoom(campaign({ purses: party, journal: { reports: evenings } }))
  let sent = 0
  dm.line = async (operation): Promise<Line> => {
    if (operation === 'sendCloudSession') sent += 1
    // Slow enough for another evening to arrive in between.
    if (operation === 'closeCloudRoom') await new Promise((done) => setTimeout(done, 500))
    return 'up'
  }
  await expect.poll(() => sent).toBeGreaterThan(1)
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  expect([state(dm).joined, sent < evenings.length]).toEqual([false, true])
  expect((await tableOf(dm)).journal.reports).toHaveLength(evenings.length)
})
