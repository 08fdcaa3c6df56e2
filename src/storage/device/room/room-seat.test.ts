/*
 * Checks where a seat is kept and when it still counts. A DM's seat goes to `localStorage` under
 * its campaign, a player's to a module variable with a copy in `sessionStorage`. Each test gets
 * empty stores, while module state outlives them and has to be cleared separately.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { setActiveCampaignId } from '../../state/active-campaign.ts'
import { setGuestSession } from '../../state/guest-session.ts'
import { holdSeat, listLastSeats, updateLastSeat } from './last-seats.ts'
import { expectRoomSeat, forgetRoomSeat, readRoomSeat, type RoomSeat, saveRoomSeat } from './room-seat.ts'
import { assertSeatContext, captureSeatContext } from './seat-context.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})
afterEach(() => {
  // Goes before the guest flag is reset: `forgetRoomSeat` picks the store by that flag, and only
  // its guest branch clears the player's seat held in the module.
  forgetRoomSeat()
  setGuestSession(false)
  vi.unstubAllGlobals()
})

const message = { id: 'c', kind: 'message', to: 'party', purseId: '', text: 'Hello' } as const
const seat: RoomSeat = {
  code: 'ABCD',
  token: 'secret',
  seatId: 's1',
  role: 'dm',
  purseIds: [],
  revision: 4,
  pending: [message],
  batchId: 'b1',
}

test('the DM’s seat is kept whole with its campaign, and belongs to the campaign’s owner', () => {
  expect(expectRoomSeat).toThrow('Join a campaign first.')
  saveRoomSeat(seat)
  // The seat was saved without a `userId`; reading derives it from this owner record.
  localStorage.setItem('velto.owner.main', 'ann')
  expect(readRoomSeat()).toEqual({ ...seat, userId: 'ann' })
  setActiveCampaignId('other')
  expect(readRoomSeat()).toBeNull()
  // `pending` has to be an array, or the whole seat reads as null, even with a good code and
  // token.
  localStorage.setItem('velto.cloud.v2.other', JSON.stringify({ ...seat, pending: 'none' }))
  expect(readRoomSeat()).toBeNull()
})

test('a seat that the browser has no room for is not taken for saved', () => {
  const full = () => {
    throw new DOMException('Full.', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: full })
  expect(() => saveRoomSeat(seat)).toThrow('could not save its seat')
})

test('a player’s seat survives a reload with what waits, and leaves nothing on the device', async () => {
  setGuestSession(true)
  saveRoomSeat({ ...seat, role: 'player', purseIds: ['ana'] })
  expect(readRoomSeat()?.pending).toEqual([message])
  expect(Object.keys(localStorage)).toEqual([])

  // Drops the module's own copy of the seat, so that the next read must rebuild it from
  // `sessionStorage`.
  forgetModules()
  const reloaded = await import('./room-seat.ts')
  // The fresh modules have their own guest flag; setting the one imported above wouldn't reach
  // them.
  const session = await import('../../state/guest-session.ts')
  session.setGuestSession(true)
  // Revision 4 isn't kept for a player and comes back as 0, while `pending` and `batchId` return
  // unchanged.
  const left = { token: 'secret', purseIds: ['ana'], revision: 0, pending: [message], batchId: 'b1' }
  expect(reloaded.readRoomSeat()).toMatchObject(left)
})

test('an action ends only where it began', () => {
  const alone = captureSeatContext()
  expect(alone).toMatchObject({ code: 'device', seatId: '', sessionId: '' })
  saveRoomSeat(seat)
  expect(() => assertSeatContext(alone)).toThrow('The campaign or seat changed')
  const between = captureSeatContext()
  expect(JSON.stringify(between)).not.toContain('secret')
  // `between` was captured with an empty `sessionId`, which matches any later one; `first` below
  // holds a real one and doesn't.
  saveRoomSeat({ ...seat, sessionId: 'first' })
  assertSeatContext(between)
  const first = captureSeatContext()
  saveRoomSeat({ ...seat, sessionId: 'second' })
  expect(() => assertSeatContext(first)).toThrow('The campaign or seat changed')
  // Without a `sessionId` all visible parts equal those of `between`, so only the token kept
  // beside the record differs.
  saveRoomSeat({ ...seat, token: 'other' })
  expect(() => assertSeatContext(between)).toThrow('The campaign session changed')
})

test('a player who keeps the tab for weeks has played there last', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const names = { character: 'Ana', campaignName: '' }
  const [weekly] = ['WEEK', 'ONCE'].map((code) => holdSeat({ ...seat, code, role: 'player' }, names))
  vi.setSystemTime(Date.now() + 7 * 24 * 3_600_000)
  // Were this skipped, `at` would still be seven days old and the last check would fail.
  if (weekly) updateLastSeat(weekly, names)
  expect(listLastSeats().map(({ code }) => code)).toEqual(['WEEK', 'ONCE'])
  expect(listLastSeats()[0]?.at).toBe(Date.now())
})
