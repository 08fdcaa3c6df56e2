/*
 * Runs commands and edits against a real device database to see what is kept, shown and told when
 * something comes between: a changed session, a full disk, a second sending, a module that does
 * not load or a room that has yet to confirm. Each test starts on an empty device and brings its
 * own campaign. What the window shows is read from the snapshot, what was kept from readCampaign,
 * and the two are compared where they could part.
 */
import { toast } from '#platform/toasts.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { lootReturnFingerprint } from '#model/rules/treasure/loot-return.ts'
import { campaign, holding, position, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { goodsActions } from './actions/goods.ts'
import { moneyActions } from './actions/money.ts'
import { tradingActions } from './actions/trading.ts'
import { treasureActions } from './actions/treasure.ts'
import { purseActions } from './actions/purses.ts'
import { shopActions } from './actions/shops.ts'
import { runCommand, tellOutcome } from './run.ts'
import { followCampaign, getSnapshot, publishTable, subscribeSnapshot } from './snapshot.ts'

beforeEach(emptyDevice)
afterEach(() => {
  vi.restoreAllMocks()
  // Also ends the guest session of a test that failed halfway, which would otherwise leak into the
  // next.
  setGuestSession(false)
})

test('an action that waits for the rules never ends in another campaign', async () => {
  const table = campaign()
  await changeCampaign(() => table)
  setGuestSession(true)
  await changeCampaign(() => table)
  // Not awaited yet: the command still waits for loadEngine when the next line ends the guest
  // session. The last expectation proves that the 5 copper did not reach the campaign that is open
  // by then.
  const action = runCommand({ kind: 'post', purseId: 'ana', copper: 5, summary: 'Found' })
  setGuestSession(false)
  await expect(action).rejects.toThrow('The campaign or seat changed before this action could finish.')
  expect(await readCampaign()).toEqual(table)
})

test('one trades in whole things', async () => {
  const tent = { id: 'tent', name: 'Tent', kind: 'item', copper: 100, quantity: 3, notes: '' } as const
  await changeCampaign(() => campaign({ listings: [tent] }))
  const stop = followCampaign()
  const take = (quantity: number) => tradingActions.buyListing({ listingId: 'tent', purseId: 'ana', quantity })
  await expect(take(0.5)).rejects.toThrow('Choose a valid quantity of at least one.')
  await expect(take(100_001)).rejects.toThrow('Choose a quantity of at most 100,000.')
  // A fraction above one is cut down, not rounded: 2.9 buys 2 of the 3 tents and leaves 1. Both
  // refused quantities took nothing.
  await take(2.9)
  expect((await readCampaign()).listings).toMatchObject([{ quantity: 1 }])
  stop()
})

test('a purchase shows before the disk has it, and goes back where that is full', async () => {
  onTestFinished(followCampaign())
  await expect.poll(() => getSnapshot().ready).toBe(true)
  publishTable(await changeCampaign(() => campaign({ stock: [stockLine({ quantity: 3 })] })))
  const left = () => getSnapshot().table?.stock[0]?.quantity
  const { id: stockId } = stockLine()
  const buy = (id: string) => runCommand({ kind: 'buy', id, stockId, purseId: 'ana', quantity: 1 })
  const shown: unknown[] = []
  // Subscribed only after the starting table is published, so the list holds just what the
  // purchase itself shows.
  onTestFinished(subscribeSnapshot(() => shown.push(left())))
  const disk = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  await expect(buy('first')).rejects.toThrow('This device has no space left')
  // The 2 is shown ahead of the write. When that fails, takeBack reads the campaign again and the
  // 3 returns.
  expect(shown).toEqual([2, 3])
  disk.mockRestore()
  await buy('second')
  expect([left(), (await readCampaign()).stock[0]?.quantity]).toEqual([2, 2])
})

/**
 * The same id goes with both sendings, which is what marks the second as a repeat. The cases can
 * share it because the device is emptied before each.
 */
const once = { commandId: 'press-1' }
const ropes = { holdingId: 'rope', quantity: 3 }
/**
 * The return takes its fingerprint from this constant and not from the saved campaign, so the
 * second sending expects the same state as the first, although the campaign has changed since.
 */
const together = campaign({
  purses: [purse(), purse({ id: 'ben' }), purse({ id: 'fund', kind: 'party' })],
  holdings: [holding({ quantity: 9 }), holding({ id: 'gem', purseId: 'fund' })],
  journal: { world: { ...emptyWorld(), characterPositions: [position({ inParty: false })] } },
})
const returned = { purseId: 'ana', to: { fundId: 'fund', pool: true }, items: [ropes], copper: 50 }

// The last column is the answer that both sendings must give. The removal carries no command id:
// its second sending finds the rope already gone and still answers true.
test.each<[string, () => Promise<unknown>, unknown]>([
  ['a gift', () => moneyActions.give({ fromId: 'ana', toId: 'ben', copper: 0, ...ropes }, once), true],
  ['an item for the pool', () => treasureActions.lootPoolSet('gem', true, once), null],
  [
    'a return to the party',
    () => treasureActions.lootReturn({ ...returned, expect: lootReturnFingerprint(together, 'ana', 'fund') }, once),
    null,
  ],
  ['a removal', () => goodsActions.deleteHolding('rope'), true],
])('%s that is sent again counts once, and nobody hears of a fault', async (_, send, answer) => {
  await changeCampaign(() => together)
  expect(await send()).toBe(answer)
  const after = await readCampaign()
  // Proves that the first sending did something; an action without effect would pass the
  // comparison below as well.
  expect(after.holdings).not.toEqual(together.holdings)
  // The entries are awaited in order, so the campaign is read after the second sending has
  // finished.
  expect([await send(), await readCampaign()]).toEqual([answer, after])
})

test.each([
  ['a new character', () => purseActions.createPurse('character')],
  ['a new name', () => purseActions.updatePurse('ana', { name: 'Anna' })],
  ['new prices', () => shopActions.applyShop(shop({ sellRate: 2 }), shop())],
])('%s that can’t be kept any more says so', async (_, change) => {
  // These actions do not reject as runCommand does. They give a falsy answer and tell the reason
  // in a toast, so both are checked.
  const fault = vi.spyOn(toast, 'error')
  setGuestSession(true)
  const action = change()
  setGuestSession(false)
  expect(await action).toBeFalsy()
  expect(fault).toHaveBeenCalledWith(expect.stringContaining('The campaign or seat changed'))
})

test('a room that can’t be loaded is told in words', async () => {
  forgetModules()
  // Unlike vi.mock, vi.doMock is not hoisted and counts only for later imports, so resume-room.ts
  // is imported inside the test, after it.
  vi.doMock('#rooms/client/room-client.ts', () => Promise.reject(new TypeError('Failed to fetch module')))
  onTestFinished(() => vi.doUnmock('#rooms/client/room-client.ts'))
  const { loadRoomClient, loadRoomTools } = await import('#rooms/resume-room.ts')
  // Joining brings all that playing needs.
  for (const load of [loadRoomClient, loadRoomTools])
    await expect(load()).rejects.toThrow('The shared room could not be loaded.')
})

test('rules that can’t be loaded are told in words', async () => {
  forgetModules()
  vi.doMock('./engine-parts.ts', () => Promise.reject(new TypeError('Failed to fetch module')))
  onTestFinished(() => vi.doUnmock('./engine-parts.ts'))
  // Imported after the mock for the same reason. The loader must put its own sentence in place of
  // the browser's words about a failed fetch.
  const { loadEngine } = await import('./engine.ts')
  await expect(loadEngine()).rejects.toThrow('The rules could not be loaded.')
})

test.each([
  [true, /^Not confirmed by the room yet/],
  [false, /^Action accepted as pending\. Submit your turn/],
])('what waits gets no tick, and says what it waits for: in Live mode %s', (live, text) => {
  setRoomLink({ joined: true, mine: true, live, who: '' })
  onTestFinished(() => setRoomLink())
  const [success, info] = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'info')]
  // Without a commandId, followWaiting returns at once and leaves no subscription to the room
  // behind.
  const outcome = { status: 'pending' } as const
  // No pending text is passed, so the message comes from waitingText, which has to tell a live
  // room from one played by turns.
  tellOutcome(outcome, 'Purchase recorded.')
  expect(success).not.toHaveBeenCalled()
  expect(info).toHaveBeenCalledWith(expect.stringMatching(text))
})
