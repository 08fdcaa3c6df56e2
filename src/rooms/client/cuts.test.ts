import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { campaign, money, purse, stockLine } from '#model/testing/campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())
beforeEach(() => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  vi.stubGlobal('document', { createElement: () => ({ click() {} }) })
})

const purseCopper = 2000
const party = campaign({
  purses: [purse({ copper: purseCopper })],
  stock: [stockLine({ id: 'torch', copper: 1, quantity: null })],
})

/** What a DM does, and how it shows that it is done. Whoever finds it undone presses the button again. */
interface Way {
  go: (dm: TestWindow) => Promise<unknown>
  isDone: (dm: TestWindow) => boolean
  /** How the line is until the page ends. */
  line?: 'cut'
}

const isInRoom = (dm: TestWindow) => dm.run(({ readRoomSeat }) => readRoomSeat() !== null)
const isHome = (dm: TestWindow) => !isInRoom(dm)
const count = (dm: TestWindow) => dm.run(({ getCampaignRegistry }) => getCampaignRegistry().campaigns.length)

/** Goes on in the room that the account has, or in its first one. */
const takeUp: Way = {
  go: (dm) =>
    dm.run(async ({ accountRequest, resumeAccountCampaign, setRoomMode }) => {
      const [room] = (await accountRequest('library?brief=1')).members
      if (room) await resumeAccountCampaign(await accountRequest('resume', { code: room.code }), () => {})
      else await setRoomMode('live')
    }),
  isDone: isInRoom,
}

/** There and back, so that each cut begins where the last one has led. */
const ways: Record<string, readonly [there: Way, back: Way]> = {
  'shared, and closed': [
    { go: (dm) => dm.run(({ setRoomMode }) => setRoomMode('live')), isDone: isInRoom },
    { go: (dm) => dm.run(({ setRoomMode }) => setRoomMode('local')), isDone: isHome },
  ],
  'taken up again, and left online': [
    takeUp,
    {
      go: (dm) =>
        dm.run(async ({ endSession, getRoomState, leaveRoomOnline }) => {
          if (!getRoomState().viewOnly) await endSession()
          await leaveRoomOnline()
        }),
      isDone: isHome,
    },
  ],
  'taken up again, and left when the line is down': [
    takeUp,
    {
      go: (dm) => dm.run(({ disconnectWithRecovery }) => disconnectWithRecovery()),
      isDone: isHome,
      line: 'cut',
    },
  ],
  'copied into a campaign of its own, which is removed': [
    {
      go: (dm) =>
        dm.run(async ({ buildCampaignBackup, createFilledCampaign, restoreIntoDatabase }) => {
          const backup: unknown = JSON.parse(JSON.stringify(await buildCampaignBackup()))
          await createFilledCampaign('Copy', (database) => restoreIntoDatabase(database, backup))
        }),
      isDone: (dm) => count(dm) === 2,
    },
    {
      go: (dm) =>
        dm.run(({ deleteCampaign, getCampaignRegistry }) => {
          const { active, campaigns } = getCampaignRegistry()
          return deleteCampaign(campaigns.find(({ id }) => id !== active.id)?.id ?? '')
        }),
      isDone: (dm) => count(dm) === 1,
    },
  ],
}

/** The page opens, with what comes first there. */
async function open(dm: TestWindow, account: string): Promise<void> {
  await dm.run(async ({ getCampaignRegistry, keepVerifiedAccount, prepareTable, resumeRoomOnLoad }) => {
    keepVerifiedAccount(account)
    getCampaignRegistry()
    await prepareTable()
    await resumeRoomOnLoad()
  })
}

/** Does it in a page that ends after so many steps, and goes on in the next one; says whether it came so far. */
async function goWithCut(dm: TestWindow, { go, isDone }: Way, { account, cut }: { account: string; cut: number }) {
  const { page } = dm
  const ended = page.endAfter(cut)
  const done = go(dm).catch((error: unknown) => {
    if (!page.isOver) throw error
  })
  await Promise.race([ended, done])
  const isCut = page.isOver
  dm.line = 'up'
  for (;;) {
    await dm.reload()
    await open(dm, account)
    // What the last page had begun to remove goes first.
    await expect.poll(() => dm.run(({ isDeletingCampaign }) => isDeletingCampaign())).toBe(false)
    if (isDone(dm)) return isCut
    await go(dm)
  }
}

/**
 * All that would be missed on the device: each purchase wherever its line is, the money, and what is half written. What is
 * changed while a campaign has left its room goes on beside it.
 */
const kept = (dm: TestWindow) =>
  dm.run(async ({ getCampaignRegistry, idbRequest, readCampaignIn, withCampaignDb, withTexts }) => {
    const all = new Set<string>()
    const written: string[] = []
    const faults: string[] = []
    for (const { name, db: database } of getCampaignRegistry().campaigns) {
      const table = await readCampaignIn(database)
      const now = await withCampaignDb(database, async (db) => {
        const meta = db.transaction('meta').objectStore('meta')
        const isHere = JSON.stringify(await idbRequest(meta.getAll())).includes('Half written')
        written.push(isHere ? 'here' : 'not here')
        return withTexts(table, meta)
      })
      const ended = (now.journal.reports ?? []).map(
        ({ snapshot }) => JSON.parse(snapshot || '{"ledger":[]}') as CampaignTable,
      )
      const lines = [now, ...ended].flatMap(({ ledger }) => ledger.map(({ id }) => id))
      for (const id of lines) all.add(id)
      if (new Set(lines).size < lines.length) faults.push(`${name} has a line twice`)
      if (money(now, 'ana') + lines.length !== purseCopper)
        faults.push(`${name} has ${money(now, 'ana')} and ${lines.length} lines`)
    }
    return { lines: [...all].toSorted(), faults, isHalfWritten: written.includes('here') }
  })

test.each(Object.entries(ways))(
  'whenever the page ends while a campaign is %s, all of it is there once, and it goes on',
  async (_, way) => {
    const dm = await openWindow(server.app, await signUp(server))
    const { answer } = await server.ask('library', { token: dm.account ?? '' })
    const account = answer.user.id
    await open(dm, account)
    await dm.run(async ({ changeCampaign, changeEncounterDraft, deviceEncounterRequest }) => {
      await changeCampaign(() => party)
      const encounter = newEncounter()
      const { id } = await deviceEncounterRequest('encounters/create', { code: 'device', encounter })
      await changeEncounterDraft(id, () => ({
        before: encounter,
        revision: 0,
        draft: { ...encounter, notes: 'Half written' },
      }))
    })
    const lines: string[] = []
    let isCut = true
    for (let cut = 0; isCut; cut += 1) {
      isCut = false
      for (const each of way) {
        dm.line = each.line ?? 'up'
        const id = `torch-${String(lines.length).padStart(3, '0')}`
        const torch = { id, kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 } as const
        await dm.run(({ queueRoomCommand, runDeviceCommand }) =>
          isInRoom(dm) ? queueRoomCommand(torch) : runDeviceCommand(torch),
        )
        lines.push(id)
        if (await goWithCut(dm, each, { account, cut })) isCut = true
      }
      // At home, where no room has a part of it any more.
      expect(await kept(dm), `after ${cut} steps`).toEqual({ lines, faults: [], isHalfWritten: true })
    }
  },
)
