/*
 * Plays one favor request through a test server with three windows, a DM and two players, and
 * checks that the cost is taken and that the secret shows up for the buyer but not for the other
 * player.
 */
import { expect, onTestFinished, test } from 'vitest'
import { campaign, faction, purse } from '#model/testing/campaign.ts'
import { signUp } from '../../../../server/testing/play.ts'
import { startTestServer } from '../../../../server/testing/test-server.ts'
import { openWindow } from '#rooms/testing/open-window.ts'

test('a favor is asked for in a room, and its secret reaches its buyer alone', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const tip = {
    id: 'tip',
    name: 'Tip',
    description: '',
    kind: 'secret',
    cost: 5,
    available: true,
    hidden: false,
  } as const
  // Both characters start with 9 Favor, the second number of each pair, so either could afford the
  // tip at 5. What differs between them later comes from the request alone.
  const guild = faction({ standing: { ana: [10, 9], ben: [10, 9] }, favorMarket: [{ ...tip, secret: 'Knock twice' }] })
  const dm = await openWindow(server.app, await signUp(server))
  await dm.run(async ({ changeCampaign, setRoomMode }) => {
    await changeCampaign(() =>
      campaign({ purses: [purse(), purse({ id: 'ben', name: 'Ben' })], journal: { factions: [guild] } }),
    )
    await setRoomMode('live')
  })
  // Read after the room is live, because both players join with this code and invite.
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const [ana, ben] = [await openWindow(server.app), await openWindow(server.app)]
  for (const [window, purseId] of [
    [ana, 'ana'],
    [ben, 'ben'],
  ] as const)
    await window.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId, name: purseId }))
  const send = (window: typeof ana, command: object) =>
    window.run(({ queueRoomCommand }) => queueRoomCommand(command as never))
  const wish = { factionId: 'guild', entryId: 'tip', characterId: 'ana', cost: 5 }
  expect(await send(ana, { kind: 'favor-request', id: 'r', ...wish })).toEqual({ status: 'committed' })
  // The DM's window polls first so that it has the player's request before deciding on it by its
  // id, r.
  await dm.run(({ pollRoom }) => pollRoom())
  await send(dm, { kind: 'favor-decision', id: 'd', factionId: 'guild', requestId: 'r', approve: true })
  // Polls before reading, so the faction returned is the window's state after the decision.
  const told = async (window: typeof ana) => {
    await window.run(({ pollRoom }) => pollRoom())
    return (await window.run(({ readCampaign }) => readCampaign())).journal.factions?.[0]
  }
  // The renown of 10 stays, and 9 Favor less the cost of 5 leaves 4.
  expect(await told(ana)).toMatchObject({ standing: { ana: [10, 4] }, favorRequests: [{ secret: 'Knock twice' }] })
  // Searching the whole faction as text catches the secret wherever it might sit, in the market
  // entry as well as in a request.
  expect(JSON.stringify(await told(ben))).not.toContain('Knock twice')
})
