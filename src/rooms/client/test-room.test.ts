/*
 * Takes the owner into a Test campaign and out again, with simulated devices against one server
 * that the tests share. startTest leads a new device from its own campaign into the test. Each
 * test then leaves or resets it, in two cases with a line that steps in while a request is under
 * way, and reads the device's tables to see what was kept and what was emptied.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, money, purse } from '#model/testing/campaign.ts'
import { signUpOwner } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { type Line, openWindow, type TestWindow } from '../testing/open-window.ts'

let server: TestServer
let owner: string
beforeAll(async () => {
  server = await startTestServer()
  owner = await signUpOwner(server)
})
afterAll(() => server.close())
beforeEach(() => {
  // Here assign does nothing, so no page loads by itself: a test calls device.reload() where a
  // load has to follow.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
})

const table = campaign({ purses: [purse({ copper: 2000 })] })
const first = 'test-character-01'

/** The owner's device, from its own campaign into a Test campaign. */
async function startTest(): Promise<{ device: TestWindow; testId: string }> {
  const device = await openWindow(server.app, owner)
  await device.run(async ({ accountRequest, changeCampaign, keepVerifiedAccount, startTestMode }) => {
    const { user } = await accountRequest('library')
    keepVerifiedAccount(user.id)
    localStorage.setItem('velto.owner.main', user.id)
    // Written before the test starts, so that there is something to compare with once the owner is
    // back.
    await changeCampaign(() => table)
    await startTestMode({ characters: 2, gold: 50, hp: 9 })
  })
  await device.reload()
  await device.run(({ resumeRoomOnLoad }) => resumeRoomOnLoad())
  // Read after the reload, when the Test campaign is the open one and no longer the campaign of
  // before.
  return { device, testId: device.run(({ getActiveCampaignId }) => getActiveCampaignId()) }
}

const read = (device: TestWindow) => device.run(({ readCampaign }) => readCampaign())
const names = ({ purses }: CampaignTable) => purses.map(({ name }) => name)
/**
 * Leaves the asked campaign open, so it comes last in a test.
 */
const openIn = (device: TestWindow, id: string) =>
  device.run(async ({ setActiveCampaignId, readCampaign }) => {
    setActiveCampaignId(id)
    return names(await readCampaign())
  })

test('the owner comes back to the campaign of before, and the test is empty', async () => {
  const { device, testId } = await startTest()
  expect(names(await read(device))).toEqual(['Test character 1', 'Test character 2'])
  await device.run(({ leaveTestMode }) => leaveTestMode())
  expect(await read(device)).toEqual(table)
  expect(await openIn(device, testId)).toEqual([])
})

test('only the Test campaign is emptied, whichever is open by then', async () => {
  const { device, testId } = await startTest()
  device.line = (operation) => {
    // leaveTestMode notes the test's id before it closes the room. Opening 'main' in between makes
    // the ids differ, so it has to delete the test's database: an empty table written now would
    // land in 'main'.
    if (operation === 'closeCloudRoom') device.run(({ setActiveCampaignId }) => setActiveCampaignId('main'))
    return 'up'
  }
  await device.run(({ leaveTestMode }) => leaveTestMode())
  expect(await read(device)).toEqual(table)
  expect(await openIn(device, testId)).toEqual([])
})

test('where the campaign of before is gone, the emptied test stays open', async () => {
  const { device, testId } = await startTest()
  // The key still has a value, so leaveTestMode does call openCampaign, but with an id that no
  // campaign has.
  device.run(() => localStorage.setItem('coinreckon.before-test', 'deleted since'))
  await device.run(({ leaveTestMode }) => leaveTestMode())
  expect(device.run(({ getActiveCampaignId, getSeat }) => [getActiveCampaignId(), getSeat().role])).toEqual([
    testId,
    'dm',
  ])
  expect(names(await read(device))).toEqual([])
})

test('what waits for the end of the turn keeps Test mode on, and goes with a reset', async () => {
  const { device } = await startTest()
  await device.run(async ({ setRoomMode, queueRoomCommand }) => {
    await setRoomMode('turns')
    await queueRoomCommand({ id: 'spent', kind: 'post', purseId: first, copper: -4000, summary: 'Spent' })
  })
  // The device counts the action while the room still holds it: 50 gold are 5000 copper, and 4000
  // less leaves 1000.
  expect(money(await read(device), first)).toBe(1000)
  const pending = 'Resolve pending actions before changing Test mode.'
  await expect(device.run(({ leaveTestMode }) => leaveTestMode())).rejects.toThrow(pending)
  // Unlike leaving, a reset doesn't stop at pending actions but discards them, which brings the
  // 4000 copper back.
  await device.run(({ resetTestMode }) => resetTestMode())
  expect(money(await read(device), first)).toBe(5000)
  expect(device.run(({ getRoomState }) => getRoomState())).toMatchObject({ testMode: true, pending: 0 })
})

test('what is on its way when the DM resets the test doesn’t count in the new one', async () => {
  const { device } = await startTest()
  // The first promise tells the test that the batch has been asked for. The second holds the
  // line's answer back until the test gives it.
  const onItsWay = Promise.withResolvers<void>()
  const isReset = Promise.withResolvers<Line>()
  device.line = (operation) => {
    if (operation !== 'submitCloudBatch') return 'up'
    onItsWay.resolve()
    return isReset.promise
  }
  const spent = device.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'post', purseId: first, copper: -4000, summary: 'Spent' }),
  )
  await onItsWay.promise
  // Not awaited here: the reset waits for the batch, and the batch for the line that is only
  // released below.
  const reset = device.run(({ resetTestMode }) => resetTestMode())
  // It would reach the room by now.
  await new Promise((done) => setTimeout(done, 300))
  isReset.resolve('up')
  await Promise.all([spent, reset])
  // Spent first and reset after gives 5000. In the other order the new test would begin with 1000.
  expect(money(await read(device), first)).toBe(5000)
})
