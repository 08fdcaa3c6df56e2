/*
 * Changes the campaigns on a DM's device at the very moment a question to the server is under way,
 * and checks that the room, the account and both stored campaigns end up right. openDevice
 * prepares a device with two campaigns, and meanwhile hooks one action into the window's line, so
 * that it is done before the question goes on. The tests then open, join, resume or close a room
 * and compare what tableOf and state report. The two campaigns hold different purses, which shows
 * at once which of them is open.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, holding, money, purse, stockLine } from '#model/testing/campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { type Line, openWindow, type TestWindow } from '../testing/open-window.ts'

/* What the DM does with the campaigns of the device while a room is slow to answer. */

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/**
 * What TestWindow.run hands to its callback, taken from the type of run itself, so that an action
 * can be written apart from the window that runs it.
 */
type Parts = Parameters<Parameters<TestWindow['run']>[0]>[0]
type Act = (parts: Parts) => unknown

const gem = holding({ id: 'gem', name: 'Gem', purseId: 'fund', pool: { at: 1, source: 'dm' } })
/**
 * Ana has 2000 copper and a torch costs 1, so her money counts the purchases: 1999 means one, 1997
 * means three. The tests also compare against this value, so it must not be changed in place.
 */
const table = campaign({
  purses: [purse({ copper: 2000 }), purse({ id: 'fund', name: 'Party fund', kind: 'party' })],
  holdings: [gem],
  stock: [stockLine({ id: 'torch', copper: 1, quantity: null })],
})
const eve = campaign({ purses: [purse({ id: 'eve', name: 'Eve' })] })

/** The DM's device with two campaigns; the first one is open. */
async function openDevice(): Promise<TestWindow> {
  const dm = await openWindow(server.app, await signUp(server))
  await dm.run(async ({ changeCampaign, keepVerifiedAccount, openCampaign, accountRequest }) => {
    const { user } = (await accountRequest('library')) as { user: { id: string } }
    keepVerifiedAccount(user.id)
    const campaigns = ['main', 'other'].map((id) => ({ id, name: id, db: `velto-${id}` }))
    localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
    // Both campaigns are marked as owned by the account that was just verified; the test that
    // resumes a room through another account has to rewrite these marks.
    for (const { id } of campaigns) localStorage.setItem(`velto.owner.${id}`, user.id)
    // changeCampaign writes to whichever campaign is open, so the order counts: the table goes
    // into “main”, Eve's into “other”, and “main” is opened again at the end.
    await changeCampaign(() => table)
    openCampaign('other')
    await changeCampaign(() => eve)
    openCampaign('main')
  })
  return dm
}

/** Lets something happen once, when a question is on its way. */
function meanwhile(window: TestWindow, operation: string, act: Act): void {
  window.line = async (asked): Promise<Line> => {
    if (asked === operation) {
      // Reset before the action runs, so that the action's own requests go through and can't set
      // it off again. The question itself waits until the action is done.
      window.line = 'up'
      await window.run(act)
    }
    return 'up'
  }
}

const tableOf = (window: TestWindow) => window.run(({ readCampaign }) => readCampaign())
const state = (window: TestWindow) => window.run(({ getRoomState }) => getRoomState())
const start = (dm: TestWindow) => dm.run(({ setRoomMode }) => setRoomMode('live'))
const buyTorch: Act = ({ runDeviceCommand }) =>
  runDeviceCommand({ kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 })

// The last column lists the purses that the newly opened campaign must show: none in a new one,
// Eve in the other.
test.each<[string, Act, string[]]>([
  ['begins a new one', ({ createCampaign }) => createCampaign('New'), []],
  ['opens another', ({ openCampaign }) => openCampaign('other'), ['eve']],
])('a room waits in its own campaign for a DM who %s meanwhile', async (_, leave, purses) => {
  const dm = await openDevice()
  meanwhile(dm, 'createCloudRoom', async (parts) => {
    // The purchase comes first, while “main” is still open; after leaving it would go to the wrong
    // campaign.
    await buyTorch(parts)
    leave(parts)
  })
  await expect(start(dm)).rejects.toThrow('The room is ready. Open “main” again to play there.')
  expect([state(dm).joined, (await tableOf(dm)).purses.map(({ id }) => id)]).toEqual([false, purses])
  await dm.run(({ openCampaign, resumeRoomOnLoad }) => {
    openCampaign('main')
    return resumeRoomOnLoad()
  })
  expect(state(dm)).toMatchObject({ joined: true, live: true, pending: 0 })
  // The torch bought while the room was being made is paid for once: 2000 less 1.
  expect(money(await tableOf(dm), 'ana')).toBe(1999)
})

test('a room whose campaign was removed meanwhile is left to the account', async () => {
  const dm = await openDevice()
  meanwhile(dm, 'createCloudRoom', ({ deleteCampaign }) => deleteCampaign('main'))
  await expect(start(dm)).rejects.toThrow('The room is in My account → Campaigns.')
  expect([state(dm).joined, await tableOf(dm)]).toEqual([false, eve])
  const { members } = await dm.run(({ accountRequest }) => accountRequest('library'))
  // The campaign is gone from the device, but its room is still open in the account, where the DM
  // can find it.
  expect(members).toMatchObject([{ role: 'dm', closed: false }])
})

const message = { id: 'n', at: 1, from: 'dm', to: 'party', purseId: '', text: 'Hi' } as const
// The change is applied twice, to the device's campaign and to the table above, which gives the
// expected result.
test.each<[string, (before: CampaignTable) => CampaignTable]>([
  ['takes treasure out of its pool', (before) => ({ ...before, holdings: [holding({ ...gem, pool: undefined })] })],
  ['writes a message', (before) => ({ ...before, notes: [message] })],
  ['restores another campaign in its place', () => eve],
])('a DM who %s while the room is being made finds that in it', async (_, change) => {
  const dm = await openDevice()
  meanwhile(dm, 'createCloudRoom', ({ changeCampaign }) => changeCampaign(change))
  await start(dm)
  expect(state(dm)).toMatchObject({ joined: true, live: true, pending: 0, status: 'synced', error: '' })
  const { purses, holdings, notes } = await tableOf(dm)
  const expected = change(table)
  expect(purses.map(({ id }) => id)).toEqual(expected.purses.map(({ id }) => id))
  expect([holdings.map(({ pool }) => pool), notes]).toEqual([expected.holdings.map(({ pool }) => pool), expected.notes])
  const { members } = await dm.run(({ accountRequest }) => accountRequest('library'))
  // Matching the array also checks its length, so no second room may be left in the account by an
  // attempt that the change overtook.
  expect(members).toMatchObject([{ code: state(dm).code, closed: false }])
})

test('a campaign that never rests becomes no room', async () => {
  const dm = await openDevice()
  // Unlike meanwhile, this line stays in place, so the campaign changes anew whenever a room is
  // asked for.
  dm.line = async (asked): Promise<Line> => {
    if (asked === 'createCloudRoom') await dm.run(buyTorch)
    return 'up'
  }
  await expect(start(dm)).rejects.toThrow('The campaign kept changing while its room was being made.')
  const { members } = await dm.run(({ accountRequest }) => accountRequest('library'))
  // 1997 is 2000 less three torches, so the room was asked for three times before giving up. The
  // purchases stay, and the account lists no room.
  expect([state(dm).joined, money(await tableOf(dm), 'ana'), members]).toEqual([false, 1997, []])
})

test('a DM who tries to be a player while the room is being made loses nothing', async () => {
  const dm = await openDevice()
  meanwhile(dm, 'createCloudRoom', ({ beginPreview }) => beginPreview({ name: 'Ana', purseIds: ['ana'] }))
  await expect(start(dm)).rejects.toThrow('preview')
  await dm.run(({ stopPlayerPreview, pollRoom }) => {
    stopPlayerPreview()
    return pollRoom()
  })
  expect(state(dm)).toMatchObject({ joined: true, pending: 0, error: '' })
  // Both purses must be there, the party fund too, though the preview was for Ana's alone.
  expect((await tableOf(dm)).purses).toHaveLength(2)
})

test('whoever joins or resumes another room meanwhile changes none of the device’s campaigns', async () => {
  const host = await openDevice()
  await start(host)
  const { code, inviteSession } = state(host)
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  const ways: [string, Act][] = [
    ['joinCloudRoom', ({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' })],
    [
      'readCloudRoom',
      async ({ accountRequest, resumeAccountCampaign }) =>
        resumeAccountCampaign(await accountRequest('resume', { code })),
    ],
  ]
  for (const [operation, enter] of ways) {
    const device = await openDevice()
    // Resuming goes through the account, so the device takes on the host's, and its campaigns are
    // marked as that account's instead of the one that openDevice signed up.
    if (operation === 'readCloudRoom') {
      device.account = host.account
      const id = host.run(({ readRoomSeat }) => readRoomSeat()?.userId) ?? ''
      device.run(({ keepVerifiedAccount }) => {
        keepVerifiedAccount(id)
        for (const one of ['main', 'other']) localStorage.setItem(`velto.owner.${one}`, id)
      })
    }
    meanwhile(device, operation, ({ openCampaign }) => openCampaign('other'))
    await device.run(enter)
    // After a reload the seat has to be found again from what the device stored, so a seat kept in
    // the wrong place would show here.
    await device.reload()
    await device.run(({ resumeRoomOnLoad, setGuestSession }) => {
      if (operation === 'joinCloudRoom') setGuestSession(true)
      return resumeRoomOnLoad()
    })
    expect(state(device)).toMatchObject({ joined: true, code })
    // Reads both databases by name, whichever campaign is open, and outside the guest session that
    // the joining player was in.
    const [main, other] = await device.run(({ readCampaignIn, setGuestSession }) => {
      setGuestSession(false)
      return Promise.all([readCampaignIn('velto-main'), readCampaignIn('velto-other')])
    })
    expect([main, other]).toEqual([table, eve])
  }
})

test('a campaign that is on its way home stays open until it is there', async () => {
  const dm = await openDevice()
  await start(dm)
  const refused: unknown[] = []
  meanwhile(dm, 'closeCloudRoom', async ({ openCampaign, restoreCampaignBackup }) => {
    // The async wrappers turn an error thrown at once into a rejection that catch can collect. The
    // empty backup is refused for the shared room and not for its content.
    for (const act of [async () => openCampaign('other'), async () => restoreCampaignBackup({})])
      refused.push(await act().catch((error: Error) => error.message))
  })
  await dm.run(({ setRoomMode }) => setRoomMode('local'))
  expect(refused).toEqual([expect.stringMatching('in a shared room'), expect.stringMatching('in a shared room')])
  expect(money(await tableOf(dm), 'ana')).toBe(2000)
})

test('a backup that took long to read replaces no other campaign than the one that it was opened for', async () => {
  const dm = await openDevice()
  const backup = await dm.run(({ buildCampaignBackup }) => buildCampaignBackup())
  // Restoring is begun but not awaited, so the other campaign is opened while the backup is still
  // being read.
  const restoring = dm.run(({ restoreCampaignBackup, openCampaign }) => {
    const restored = restoreCampaignBackup(backup)
    openCampaign('other')
    return restored
  })
  await expect(restoring).rejects.toThrow('The campaign or account changed')
  expect(await tableOf(dm)).toEqual(eve)
})

test('whoever leaves a room that has ended already keeps the own campaign', async () => {
  const device = await openDevice()
  // This device has no seat, as after a room that has ended, and leaving must not clear the
  // campaign that is open instead.
  await device.run(({ leaveRoom }) => leaveRoom())
  expect(await tableOf(device)).toEqual(table)
})
