/*
 * Lets one window of a device change a campaign while a second window has the same or another one
 * open, and checks that the second can still save. Both run in this process on the same device
 * storage and share one stubbed window object, so the tests pass on storage events by hand through
 * tellWindows. openWindows prepares the campaigns, the acts are what a window can do to them, and
 * save is the purchase that shows whether a window still works. A purse of 2000 copper that buys
 * one torch for 1 has to end at 1999.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { campaign, money, purse, stockLine } from '#model/testing/campaign.ts'
import { signUp } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { openWindow, type TestWindow } from '../testing/open-window.ts'

/* What happens to a campaign in one window of a device, and what another one makes of it. */

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/** Hears in each window that the small texts of the device have changed, as browsers tell. */
let listeners: ((event: object) => void)[] = []
// Starts with an empty list, or windows of the test before would hear the events of this one.
beforeEach(() => {
  listeners = []
  const addEventListener = (type: string, listener: () => void) => {
    // Binding keeps the async context in which the listener was added. Otherwise it would run in
    // that of whoever calls tellWindows, and not in that of its own window.
    if (type === 'storage') listeners.push(AsyncLocalStorage.bind(listener))
  }
  const nothing = () => {}
  const location = { assign: nothing }
  vi.stubGlobal('window', { addEventListener, removeEventListener: nothing, dispatchEvent: nothing, location })
})
/**
 * Browsers tell only the other windows. Here the one that made the change hears of it too.
 */
const tellWindows = () => {
  for (const hear of listeners) hear({ key: 'velto.campaigns.v1' })
}

/**
 * The functions that a window hands to what it runs, so that acts can be written apart from any
 * window.
 */
type Parts = Parameters<Parameters<TestWindow['run']>[0]>[0]
type Act = (parts: Parts) => unknown

const table = campaign({
  purses: [purse({ copper: 2000 })],
  stock: [stockLine({ id: 'torch', copper: 1, quantity: null })],
})
const campaigns = ['Frost', 'Ember', 'Unclaimed'].map((name) => ({ id: name, name, db: `velto-${name}` }))

/** Two windows of a DM's device: the first one shows Frost. */
async function openWindows(shown: string): Promise<[one: TestWindow, two: TestWindow]> {
  const one = await openWindow(server.app, await signUp(server))
  const { user } = await one.run(({ accountRequest }) => accountRequest('library'))
  // The list is put into storage before the second window opens. Unclaimed gets no owner, which
  // the 'claimed' case needs.
  one.run(() => {
    localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
    for (const id of ['Frost', 'Ember']) localStorage.setItem(`velto.owner.${id}`, user.id)
  })
  const two = await openWindow(server.app, one.account, one.device)
  // The order counts: the first window fills Ember and then Frost, so it ends on Frost. The second
  // comes last and ends on the campaign asked for. Each step writes the table, so both campaigns
  // begin with 2000 copper.
  for (const [window, id] of [[one, 'Ember'] as const, [one, 'Frost'] as const, [two, shown] as const])
    await window.run(async ({ changeCampaign, keepVerifiedAccount, openCampaign }) => {
      keepVerifiedAccount(user.id)
      openCampaign(id)
      await changeCampaign(() => table)
    })
  return [one, two]
}

/** Does what a form does that was filled in before. */
const save: Act = async ({ queueRoomCommand, isInRoom, runDeviceCommand }) => {
  const command = { id: 'torch', kind: 'buy', stockId: 'torch', purseId: 'ana', quantity: 1 } as const
  await (isInRoom() ? queueRoomCommand(command) : runDeviceCommand(command))
}

const putOnline: Act = ({ setRoomMode }) => setRoomMode('live')
const takeHome: Act = ({ setRoomMode }) => setRoomMode('live').then(() => setRoomMode('local'))
const leaveOnline: Act = async ({ setRoomMode, endSession, leaveRoomOnline }) => {
  await setRoomMode('live')
  await endSession()
  await leaveRoomOnline()
}
/**
 * The first entry will do: each test has an account of its own and puts one campaign online. It
 * must have been left online before.
 */
const takeUp: Act = async (parts) => {
  const { members } = await parts.accountRequest('library')
  await parts.resumeAccountCampaign(await parts.accountRequest('resume', { code: members[0]?.code ?? '' }))
}
const resume: Act = async (parts) => {
  await leaveOnline(parts)
  await takeUp(parts)
}
/**
 * The purchase in between makes the device's copy differ from what the room has. It must not be
 * lost, so it is expected in a campaign of its own, 'Frost (this device)'.
 */
const changeAndResume: Act = async (parts) => {
  await leaveOnline(parts)
  await save(parts)
  await takeUp(parts)
}
/**
 * Through JSON text and back, as a saved file would go, which drops what JSON can't hold.
 */
const restore: Act = async ({ buildCampaignBackup, restoreCampaignBackup }) =>
  restoreCampaignBackup(JSON.parse(JSON.stringify(await buildCampaignBackup())))

const removed = 'This campaign was removed in another window. Open a saved campaign before continuing.'

// here is the name that the first window shows afterwards, and beside what the second shows if it
// had Frost open. For a removed campaign, beside is the error to expect instead of a name.
describe.each<[what: string, act: Act, here: string, beside?: string]>([
  ['made', ({ createCampaign }) => createCampaign('New'), 'New'],
  ['opened', ({ openCampaign }) => openCampaign('Ember'), 'Ember'],
  ['renamed', ({ renameCampaign }) => renameCampaign('Frost', 'Frostbite'), 'Frostbite', 'Frostbite'],
  ['removed', ({ deleteCampaign }) => deleteCampaign('Frost'), 'Ember', removed],
  ['restored', restore, 'Frost'],
  ['put online', putOnline, 'Frost'],
  ['left online', leaveOnline, 'Frost'],
  ['resumed', resume, 'Frost'],
  ['changed and resumed', changeAndResume, 'Frost', 'Frost (this device)'],
  ['taken home', takeHome, 'Frost'],
  ['claimed', ({ claimCampaign }) => claimCampaign('Unclaimed'), 'Unclaimed'],
])('a campaign that is %s in one window', (_, act, here, beside = 'Frost') => {
  test.each(['Frost', 'Ember'])(
    'leaves one that shows %s usable, with all that is saved in a listed campaign',
    async (shown) => {
      const [one, two] = await openWindows(shown)
      await one.run(act)
      tellWindows()
      const nameIn = (window: TestWindow) => window.run(({ getCampaignRegistry }) => getCampaignRegistry().active.name)
      expect(nameIn(one)).toBe(here)
      const isGone = shown === 'Frost' && beside === removed
      if (isGone) {
        // Screens that ask where they are still show what was read.
        expect(two.run(({ captureSeatContext }) => captureSeatContext().code)).toBe('device')
        await expect(two.run(save)).rejects.toThrow(removed)
        await two.reload()
        expect(nameIn(two)).toBe('Ember')
      } else expect(nameIn(two)).toBe(shown === 'Frost' ? beside : shown)
      // Also after a removal: the second window has loaded anew by then and buys in Ember.
      await two.run(save)
      expect(money(await two.run(({ readCampaign }) => readCampaign()), 'ana')).toBe(1999)

      // A database that no listed campaign names could not be opened from the list, so whatever
      // was saved there would be lost to the user. Removing Frost, for example, must not leave
      // velto-Frost behind.
      const left = await one.run(async ({ getCampaignRegistry }) => {
        const known = getCampaignRegistry().campaigns.map(({ db }) => db)
        return (await indexedDB.databases()).filter(
          ({ name = '' }) => name.startsWith('velto') && !known.includes(name),
        )
      })
      expect(left).toEqual([])
    },
  )
})

test('a window whose campaign was removed under its room can open another', async () => {
  const [one, two] = await openWindows('Frost')
  await two.run(putOnline)
  // Ember is opened first, so this window isn't showing the campaign that it deletes.
  await one.run(async ({ openCampaign, deleteCampaign }) => {
    openCampaign('Ember')
    await deleteCampaign('Frost')
  })
  tellWindows()
  await two.run(async ({ openCampaign, resumeRoomOnLoad }) => {
    openCampaign('Ember')
    await resumeRoomOnLoad()
  })
  expect(two.run(({ getRoomState }) => getRoomState().joined)).toBe(false)
  await two.run(save)
  // The first window has Ember open as well and finds the purchase there, so it went to the
  // device's campaign and not to the room of the removed one.
  expect(money(await one.run(({ readCampaign }) => readCampaign()), 'ana')).toBe(1999)
})

test('what a window does in a campaign that another one has just resumed is done in its room', async () => {
  const [one, two] = await openWindows('Ember')
  // The page load that follows taking up a room, done by hand because the stubbed assign loads
  // nothing.
  const arrive = async () => {
    await one.reload()
    await one.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  }
  await one.run(resume)
  await arrive()
  await one.run(({ leaveRoomOnline }) => leaveRoomOnline())
  // Asked for after the resume, which may have gone on under another id than Frost.
  const copy = one.run(({ getActiveCampaignId }) => getActiveCampaignId())
  two.run(({ openCampaign }) => openCampaign(copy))
  // No tellWindows follows, so the second window has to notice by itself that the campaign is in
  // its room again.
  await one.run(takeUp)
  await two.run(save)
  await arrive()
  expect(money(await one.run(({ readCampaign }) => readCampaign()), 'ana')).toBe(1999)
})
