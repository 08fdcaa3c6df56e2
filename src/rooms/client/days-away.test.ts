/*
 * Checks that an action keeps the time at which it was done, even if the room hears of it days
 * later. The tests move a faked clock between doing and sending, then read the times back from the
 * device's copy as minutes since Friday evening.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { signUp } from '../../../server/testing/play.ts'
import { openWindow } from '../testing/open-window.ts'
import { shareCampaign } from '../testing/share-campaign.ts'

/**
 * Months count from zero, so these are 2 May, 20:00, and 4 May, 18:00. They lie 46 hours apart: an
 * action wrongly dated on Sunday would show as 2760 instead of 0.
 */
const [friday, sunday] = [Date.UTC(2031, 4, 2, 20), Date.UTC(2031, 4, 4, 18)]

let server: TestServer
beforeEach(async () => {
  // Only `Date` is faked; timers stay real, so that waiting code still gets on.
  vi.useFakeTimers({ toFake: ['Date'], now: friday })
  server = await startTestServer()
})
afterEach(async () => {
  await server.close()
  vi.useRealTimers()
})

/** A DM's room, and how many minutes after that Friday evening each thing in it was done. */
async function openRoom(mode: 'live' | 'turns') {
  const dm = await openWindow(server.app, await signUp(server))
  await shareCampaign(dm, campaign(), mode)
  const timesOf = async () => {
    const { ledger, journal } = await dm.run(({ readCampaign }) => readCampaign())
    // Picks out the one event that the test writes, as the journal may hold others.
    const edits = journal.events.filter(({ summary }) => summary === 'Swept the floor')
    return [...ledger, ...(journal.entries ?? []), ...edits].map(({ at }) => Math.floor((at - friday) / 60_000))
  }
  const buy = () =>
    dm.run(({ queueRoomCommand }) => queueRoomCommand({ kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 }))
  return { dm, timesOf, buy }
}

test('what a DM did on Friday without a connection says Friday, here and for everybody, whenever it arrives', async () => {
  const { dm, timesOf, buy } = await openRoom('live')
  dm.line = 'cut'
  await buy()
  vi.setSystemTime(friday + 60_000)
  const kind = 'journal-note'
  const page = { title: 'The cabin', text: 'It rains.', purseId: '', reportIds: [] }
  await dm.run(({ queueRoomCommand }) => queueRoomCommand({ kind, visibility: 'party', ...page }))
  vi.setSystemTime(friday + 120_000)
  await dm.run(({ queueDirectEdit }) =>
    queueDirectEdit((context) => context.writeEvent({ summary: 'Swept the floor' })),
  )
  expect(await timesOf()).toEqual([0, 1, 2])
  // A new page has nothing in memory, so the times must come from what the device stored.
  await dm.reload()
  vi.setSystemTime(sunday)
  dm.line = 'up'
  await dm.run(({ submitPending }) => submitPending())
  expect(await timesOf()).toEqual([0, 1, 2])
  // Once the room acknowledges an action, `applyRoomResponse` has its stored time forgotten; none
  // may pile up.
  expect(dm.run(() => Object.keys(localStorage))).not.toContain('coinreckon.done-at.v1')
})

test('what was done in a turn has the date on which it was done, and not that of the turn’s end', async () => {
  const { dm, timesOf, buy } = await openRoom('turns')
  await buy()
  vi.setSystemTime(sunday)
  await dm.run(({ endTurn }) => endTurn())
  expect(await timesOf()).toEqual([0])
})
