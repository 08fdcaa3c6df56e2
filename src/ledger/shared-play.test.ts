/*
 * These tests play a shared campaign through windows on a test server and check that the screens
 * and the room agree. Each test starts its own server, shares or hosts a campaign there, and then
 * loads the ledger's modules inside a window's `run`, where `followCampaign` has to run before
 * snapshots follow the room. What a screen shows is read from `getSnapshot`. Setting `window.line`
 * lets a request fail or lose its answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { campaign, money } from '#model/testing/campaign.ts'
import { openWindow } from '#rooms/testing/open-window.ts'
import { shareCampaign } from '#rooms/testing/share-campaign.ts'
import { host, signUp } from '../../server/testing/play.ts'
import { startTestServer } from '../../server/testing/test-server.ts'

test('what a screen does reaches the room that the campaign is played in, from the first moment on', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const window = await openWindow(server.app, await signUp(server))
  await shareCampaign(window, campaign())
  // Read before the reload, so that the room can be asked directly at the end, whatever the window
  // itself believes by then.
  const seat = { ...window.run(({ roomCredentials }) => roomCredentials()), tabletopProtocol: 34 }
  await window.reload()

  const { savedInRoom, name } = await window.run(async () => {
    const [{ followCampaign, getSnapshot }, { runCommand, runEdit }] = await Promise.all([
      import('./snapshot.ts'),
      import('./run.ts'),
    ])
    // Nothing waits for a first snapshot here: the purchase goes out right after following starts,
    // which is the moment under test.
    const stop = followCampaign()
    const { status } = await runCommand({ kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 })
    // The outer function gives back the edit that works on the context, and what that edit returns
    // is what `runEdit` resolves to. That is why the keeper, Mira, stands beside the purchase's
    // status below.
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
  // Asks the server past the window. A change that was made on the screen alone would pass the
  // check above and fail here.
  const { table } = await server.call('readCloudRoom', { ...seat, unsectioned: true })
  expect([money(table as never, 'ana'), table.shops?.[0]?.name]).toEqual([9500, 'The Empty Sack'])
})

test.each([
  ['a refusal proves that nothing moved', 'up', /^Nothing moved\. Favour/],
  ['a lost answer proves nothing', 'answer lost', /^The server can’t be reached/],
] as const)('%s', async (_, line, told) => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const window = await openWindow(server.app, await signUp(server))
  await shareCampaign(window, campaign())
  // Only the batch that carries the change meets the tested line. Everything else gets through, so
  // the message can only be about that batch.
  window.line = (operation) => (operation === 'submitCloudBatch' ? line : 'up')
  const fault = await window.run(async () => {
    const { treasureActions } = await import('./actions/treasure.ts')
    const lots = [{ holdingId: 'gem', quantity: 1 }]
    const resolution = { method: 'manual', lots, favour: { basis: 'campaign' }, expect: '0'.repeat(16) } as const
    // The failure comes back as a text and isn't thrown, so `run` hands it on as an ordinary
    // result.
    return treasureActions.lootResolve({ ...resolution, lots }, { commandId: 'resolution-1' })
  })
  expect(fault).toMatch(told)
})

test.each([
  ['shows once it is there', true, 'Ana'],
  ['is told of while it can’t be had', false, /^The room can't be reached just now. Your campaign comes back/],
])('a room’s campaign that this device never had %s', async (_, isReached, told) => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: { assign: () => {} } }))
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const account = await signUp(server)
  const room = await host(server, campaign(), { token: account })
  const window = await openWindow(server.app, account)
  // The account gets a seat in a room that was hosted without this window. The account is kept on
  // the device before the campaign is resumed.
  await window.run(async ({ accountRequest, keepVerifiedAccount, resumeAccountCampaign }) => {
    const seat = await accountRequest('resume', { code: room.code })
    keepVerifiedAccount(seat.userId)
    await resumeAccountCampaign(seat)
  })
  await window.reload()
  // Set after the reload, so every request of the following page takes 100 ms and then succeeds or
  // breaks. The page has to get through a time in which it has neither a table nor an answer.
  window.line = async () => {
    // The device is quicker than any answer.
    await new Promise((done) => setTimeout(done, 100))
    return isReached ? 'up' : 'cut'
  }
  const shown = await window.run(async () => {
    const { followCampaign, getSnapshot, subscribeSnapshot } = await import('./snapshot.ts')
    // Resolves with the first snapshot that has a table or a fault. An empty fault counts as
    // nothing yet, and later calls of `done` change nothing. Subscribing comes before following,
    // so that no change is missed.
    return new Promise<string | undefined>((done) => {
      const tell = () => {
        const { table, fault } = getSnapshot()
        if (table ?? fault) done(table?.purses[0]?.name ?? fault)
      }
      onTestFinished(subscribeSnapshot(tell))
      onTestFinished(followCampaign())
    })
  })
  expect(shown).toMatch(told)
})

test('a player’s screens have the ended sessions that the player sat in', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const dm = await openWindow(server.app, await signUp(server))
  // Both commands are awaited in turn, so that the session has begun before it is ended.
  const playSession = (name: string) =>
    dm.run(async ({ queueRoomCommand }) => {
      await queueRoomCommand({ kind: 'session', name, end: false })
      await queueRoomCommand({ kind: 'session', name, end: true })
    })
  await shareCampaign(dm, campaign())
  await playSession('Before Ana')
  const { code, inviteSession } = dm.run(({ getRoomState }) => getRoomState())
  const player = await openWindow(server.app)
  // Ana takes her seat between the two sessions, which makes the first one a session that she
  // missed.
  await player.run(({ joinRoom }) => joinRoom(`${code}.${inviteSession}`, { purseId: 'ana', name: 'Ana' }))
  await playSession('With Ana')

  const names = await player.run(async ({ pollRoom }) => {
    const { followCampaign, getSnapshot } = await import('./snapshot.ts')
    onTestFinished(followCampaign())
    await pollRoom()
    const shown = () => (getSnapshot().table?.journal.reports ?? []).map(({ name }) => name)
    // The reports may come later than the poll of the room, so the test waits for a list that
    // isn't empty. The exact comparison below then shows that the earlier session isn't in it.
    await expect.poll(shown).not.toEqual([])
    return shown()
  })
  expect(names).toEqual(['With Ana'])
})
