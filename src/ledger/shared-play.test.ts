import { expect, onTestFinished, test } from 'vitest'
import { campaign, money } from '#model/testing/campaign.ts'
import { openWindow } from '#rooms/testing/open-window.ts'
import { signUp } from '../../server/testing/play.ts'
import { startTestServer } from '../../server/testing/test-server.ts'

test('what a screen does reaches the room that the campaign is played in, from the first moment on', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const window = await openWindow(server.app, await signUp(server))
  await window.run(async ({ changeCampaign, setRoomMode }) => {
    await changeCampaign(() => campaign())
    await setRoomMode('live')
  })
  const seat = { ...window.run(({ roomCredentials }) => roomCredentials()), tabletopProtocol: 34 }
  await window.reload()

  const { savedInRoom, name } = await window.run(async () => {
    const [{ followCampaign, getSnapshot }, { runCommand, runEdit }] = await Promise.all([
      import('./snapshot.ts'),
      import('./run.ts'),
    ])
    const stop = followCampaign()
    const { status } = await runCommand({ kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })
    const shop = await runEdit(() => (context) => {
      const found = context.find('shops', 'shop')
      if (found) found.name = 'The Empty Sack'
      return found?.keeper
    })
    const shown = getSnapshot().table?.shops[0]?.name
    stop()
    return { savedInRoom: [status, shop], name: shown }
  })
  expect([savedInRoom, name]).toEqual([['committed', 'Mira'], 'The Empty Sack'])
  const { table } = await server.call('readCloudRoom', { ...seat, unsectioned: true })
  expect([money(table as never, 'ana'), table.shops?.[0]?.name]).toEqual([9500, 'The Empty Sack'])
})
