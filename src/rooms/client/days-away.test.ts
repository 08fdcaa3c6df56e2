import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { signUp } from '../../../server/testing/play.ts'
import { openWindow } from '../testing/open-window.ts'

const [friday, sunday] = [Date.UTC(2031, 4, 2, 20), Date.UTC(2031, 4, 4, 18)]

let server: TestServer
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: friday })
  server = await startTestServer()
})
afterEach(async () => {
  await server.close()
  vi.useRealTimers()
})

test('what a DM did on Friday without a connection says Friday, here and for everybody, whenever it arrives', async () => {
  const dm = await openWindow(server.app, await signUp(server))
  await dm.run(async ({ changeCampaign, setRoomMode }) => {
    await changeCampaign(() => campaign())
    await setRoomMode('live')
  })
  const timesOf = async () => {
    const { ledger, journal } = await dm.run(({ readCampaign }) => readCampaign())
    return [...ledger, ...(journal.entries ?? [])].map(({ at }) => Math.floor((at - friday) / 60_000))
  }
  dm.line = 'cut'
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({ kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 }),
  )
  vi.setSystemTime(friday + 60_000)
  await dm.run(({ queueRoomCommand }) =>
    queueRoomCommand({
      kind: 'journal-note',
      title: 'The cabin',
      text: 'It rains.',
      visibility: 'party',
      purseId: '',
      reportIds: [],
    }),
  )
  expect(await timesOf()).toEqual([0, 1])
  await dm.reload()
  vi.setSystemTime(sunday)
  dm.line = 'up'
  await dm.run(({ submitPending }) => submitPending())
  expect(await timesOf()).toEqual([0, 1])
  expect(dm.run(() => Object.keys(localStorage))).not.toContain('coinreckon.done-at.v1')
})
