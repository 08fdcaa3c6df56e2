/*
 * Runs the snapshot store against the test browser's database, seat, room state and broadcast
 * channel, and checks what a window shows while these change. A test opens the campaign with
 * followCampaign, polls until the snapshot is ready, changes the device from outside, and reads
 * getSnapshot or records what subscribers were told. The store is module state shared by the
 * tests, so each one calls the stop function it got, and those with a room also end polling and
 * forget the seat.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { campaign, purse, shop } from '#model/testing/campaign.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { getRoomState, markAttention, publishNoRoom, publishRoomState, publishSeat } from '#rooms/room-state-store.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import {
  countShownCampaigns,
  followCampaign,
  getSnapshot,
  publishTable,
  showNewest,
  subscribeSnapshot,
} from './snapshot.ts'

beforeEach(emptyDevice)
// Single tests change the guest session and the seat, and the next test has to begin as the DM.
afterEach(() => {
  setGuestSession(false)
  setSeat(defaultSeat)
})

test('a device that the DM hands to a player shows what that player may know, and never more', async () => {
  const table = campaign({ purses: [purse(), purse({ id: 'spy', name: 'Spy', control: 'npc' })] })
  const shown: string[] = []
  const names = () => getSnapshot().table?.purses.map(({ name }) => name)
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  publishTable(await changeCampaign(() => table))
  expect(names()).toEqual(['Ana', 'Spy'])
  // Records the names at each notification, so a table shown for just a moment is caught too.
  // Without a table there are no names to add.
  const leave = subscribeSnapshot(() => shown.push(...(names() ?? [])))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  publishTable(table)
  await expect.poll(names).toEqual(['Ana'])
  expect(shown).not.toContain('Spy')
  setSeat(defaultSeat)
  // Read without polling: for a DM, present shows the table before its first await, while a
  // player's first view waits for an import.
  expect(names()).toEqual(['Ana', 'Spy'])
  leave()
  stop()
})

test('a player who may use the party fund from now on sees it as it is, and not as it was before', async () => {
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  publishTable(await changeCampaign(() => campaign({ purses: [purse()] })))
  await expect.poll(() => getSnapshot().table?.purses.length).toBe(1)
  // The room's campaign lies on the device before its seat is followed.
  await changeCampaign(() => campaign({ purses: [purse(), purse({ id: 'fund', name: 'Fund', kind: 'party' })] }))
  const shown: (number | undefined)[] = []
  const leave = subscribeSnapshot(() => shown.push(getSnapshot().table?.purses.length))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'fund'] })
  await expect.poll(() => getSnapshot().ready).toBe(true)
  // The undefined is the blank shown when whoSits changes; the 2 comes from getKnownCampaign. A 1
  // between them would be the old table, still held as whole, and the fund would then count as
  // news.
  expect(shown).toEqual([undefined, 2])
  // Other shops make nobody another player: what came with them is news.
  const before = countShownCampaigns()
  await changeCampaign((table) => ({ ...table, shops: [shop()] }))
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'fund'], shopIds: ['shop'] })
  // whoSits leaves shopIds out, so no blank comes between, and the same campaign follows itself:
  // the count stays. The view module is loaded by now, which is why the shop shows at once.
  expect([getSnapshot().table?.shops.length, countShownCampaigns()]).toEqual([1, before])
  expect(shown).toEqual([undefined, 2, 2])
  leave()
  stop()
})

test('what was written to a campaign that was left meanwhile does not show in the next one', async () => {
  const late = await changeCampaign(() => campaign())
  setGuestSession(true)
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  // The guest session has another campaign open, so publishTable returns before it presents
  // anything.
  publishTable(late)
  expect(getSnapshot().table).not.toBe(late)
  stop()
})

test('a campaign that can’t be read again goes on showing, and says so until it can', async () => {
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  // A channel doesn't hear its own messages, but another one of the same name does, even in the
  // same page. This one plays the second window.
  const other = new BroadcastChannel('coinreckon.workspace.v1')
  const broken = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new Error('The disk is gone.')
  })
  // The reading follows about 100 ms later, when the burst is over, so the result has to be polled
  // for.
  other.postMessage({ kind: 'data', campaignId: 'main' })
  await expect.poll(() => getSnapshot().isStale).toBe(true)
  expect(getSnapshot().table).toBeDefined()
  broken.mockRestore()
  other.postMessage({ kind: 'data', campaignId: 'main' })
  // present shows a table again if the snapshot is stale, even when it is the very same object;
  // otherwise the mark would stay.
  await expect.poll(() => getSnapshot().isStale).toBeUndefined()
  other.close()
  stop()
})

test('a window goes along into the room that another one made of the campaign', async () => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  const stop = followCampaign()
  await expect.poll(() => getSnapshot().ready).toBe(true)
  publishTable(await changeCampaign(() => campaign({ purses: [] })))
  const seat = { code: 'ROOM', token: 't', seatId: 's', purseIds: [], revision: 0, pending: [], batchId: 'b' }
  // Only the stored seat tells of the room here. The message below makes pollRoom find that seat
  // while the link isn't joined, and resume the room.
  saveRoomSeat({ ...seat, role: 'dm' })
  const other = new BroadcastChannel('coinreckon.workspace.v1')
  other.postMessage({ kind: 'data', campaignId: 'main' })
  await expect.poll(() => roomLink()).toMatchObject({ joined: true, code: 'ROOM' })
  await expect.poll(() => getRoomState().error).not.toBe('')
  await showNewest()
  // What is half written there would go with the campaign.
  expect(getSnapshot().ready).toBe(true)
  other.close()
  stop()
  forgetRoomSeat()
  const { stopRoomPolling } = await import('#rooms/client/poll-loop.ts')
  stopRoomPolling()
  publishNoRoom()
  // Goes after the polling has stopped, so that no late poll gets past the fake fetch to the real
  // one.
  vi.unstubAllGlobals()
})

test.each([
  ['comes back', true],
  ['joins', false],
])('a player who %s without a connection hears that, and not that the character is gone', async (_, isSeated) => {
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  setGuestSession(true)
  // No purses: if this table were shown, the player would seem to have lost the character.
  await changeCampaign(() => campaign({ purses: [] }))
  const own = { code: 'ROOM', token: 't', seatId: 's', purseIds: ['ana'], pending: [], batchId: 'b' }
  const seat = { ...own, revision: isSeated ? 7 : 0, role: 'player' } as const
  if (isSeated) saveRoomSeat(seat)
  const stop = followCampaign()
  // Someone who comes back has a seat before the campaign opens. Someone who joins gets it while a
  // campaign already shows, so that one has to make way for the fault.
  if (!isSeated) {
    await expect.poll(() => getSnapshot().ready).toBe(true)
    saveRoomSeat(seat)
    publishSeat(seat)
    markAttention(new TypeError('Failed to fetch'))
  }
  const fault = "The room can't be reached just now. Your character comes back with the connection."
  // Compares the whole snapshot, so a table left in it would fail as well.
  await expect.poll(getSnapshot).toEqual({ ready: false, fault })
  await changeCampaign(() => campaign())
  // changeCampaign alone shows nothing. The news about the room makes followCampaign read the
  // device again.
  publishRoomState({ lastSync: 1 })
  await expect.poll(() => getSnapshot().table?.purses).toHaveLength(1)
  stop()
  forgetRoomSeat()
  const { stopRoomPolling } = await import('#rooms/client/poll-loop.ts')
  stopRoomPolling()
  publishNoRoom()
  vi.unstubAllGlobals()
})
