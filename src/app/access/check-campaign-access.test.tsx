/*
 * Runs checkCampaignAccess against a stubbed fetch and checks both the access it returns and what
 * it leaves in the seat, the guest session and the browser's storage. Most tests make several
 * checks in a row, because what one check remembers decides the next one, above all without a
 * connection. The order of the calls is therefore part of each case. Tests of slow connections use
 * fake timers, so their waits are exact.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { keepAccountToken } from '#rooms/account-service/account-markers.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { defaultSeat, getSeat, resetSeat, setSeat, startPlayerPreview } from '#storage/device/seat.ts'
import { getActiveCampaignId, setActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { isPreviewing } from '#storage/state/preview.ts'
import { verifiedAccountId } from '#storage/device/whose.ts'
import { checkCampaignAccess } from './check-campaign-access.ts'
import { leaveGuestSession } from './guest-seat.ts'

/** Who the account service says is signed in; `undefined` when it can't be reached. */
function check(userId: string | null | undefined) {
  // Without this, a check could reuse the answer of the one before and never reach the new stub.
  clearAccountSessionCache()
  vi.stubGlobal('fetch', async () => {
    // A TypeError is what fetch rejects with when the network fails, and it counts as unknown, not
    // as signed out.
    if (userId === undefined) throw new TypeError('Failed to fetch')
    // Nobody signed in is a successful response without a user, not an error status.
    return Response.json(userId ? { user: { id: userId } } : {})
  })
  return checkCampaignAccess(() => true)
}

// Gives the campaign main to ann, so that a check for her finds a matching owner unless a test
// changes that.
beforeEach(() => localStorage.setItem('velto.owner.main', 'ann'))
afterEach(() => {
  leaveGuestSession()
  localStorage.clear()
  sessionStorage.clear()
  vi.unstubAllGlobals()
})

test('an owner who could not be checked is the DM again as soon as that succeeds', async () => {
  // The 7 is only a mark: finding it again further down proves that this very seat came back, not
  // a fresh default.
  setSeat({ ...defaultSeat, openedAt: 7 })
  expect(await check(undefined)).toMatchObject({ owned: false, unchecked: true })
  expect([isGuestSession(), getSeat().role]).toEqual([true, 'player'])
  expect(await check('ann')).toMatchObject({ owned: true, unchecked: false })
  expect([isGuestSession(), getSeat()]).toEqual([false, { ...defaultSeat, openedAt: 7 }])
  // The same failed check as at the start now succeeds, because the one in between made the device
  // remember ann.
  expect((await check(undefined))?.owned).toBe(true)
})

// The two rows sit on either side of the limit: a session that ended after 30 days still opens
// offline, one that ended after 29 does not.
test.each([
  ['because of its age opens again', 30, true],
  ['for another reason stays shut', 29, false],
])('without a connection, a campaign whose DM’s session ended %s', async (_, days, isOpen) => {
  // With no fake timers on, this changes only the date, and real timers go on running.
  vi.setSystemTime('2026-07-01')
  // Registered at once, so that the real date returns even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  keepAccountToken('ended')
  await check('ann')
  vi.setSystemTime(Date.now() + days * 24 * 60 * 60 * 1000)
  // The second round shows that neither a refusal nor an offline check changes the outcome of the
  // next.
  for (let round = 0; round < 2; round += 1) {
    expect(await check(null)).toMatchObject({ owned: false, hasEnded: true })
    expect(await check(undefined)).toMatchObject({ owned: isOpen })
  }
})

test('an owner whom the device knows gets in at once although the connection never answers', async () => {
  await check('ann')
  vi.useFakeTimers()
  clearAccountSessionCache()
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const access = checkCampaignAccess(() => true)
  // The wait must be over within these 400 ms. Anything still pending on the fake clock would
  // never fire after the switch to real timers, and the test would hang.
  await vi.advanceTimersByTimeAsync(400)
  vi.useRealTimers()
  expect(await access).toMatchObject({ owned: true, unchecked: true })
})

// Only the seat of eve has to wait the full 8000 ms, since the device last knew ann; a seat
// without a user or with ann's opens after 400.
test.each([
  ['a guest', {}, 400],
  ['the last account', { userId: 'ann' }, 400],
  ['another account', { userId: 'eve' }, 8000],
])('on such a connection, the seat of %s opens as soon as nobody else could have it', async (_, owner, time) => {
  // The device has no campaign of its own.
  localStorage.removeItem('velto.owner.main')
  const sitDown = () => sessionStorage.setItem('coinreckon.player.reconnect.v1', JSON.stringify(owner))
  sitDown()
  // What a seat needs loads with the first check.
  await check('ann')
  // Written again, so that the timed check finds the seat whatever the first one did with it.
  sitDown()
  vi.useFakeTimers()
  clearAccountSessionCache()
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const begun = Date.now()
  // The time is taken at the moment the check resolves, on the fake clock, so it doesn't grow with
  // the 9000 ms that are advanced below.
  const opened = checkCampaignAccess(() => true).then(() => Date.now() - begun)
  await vi.advanceTimersByTimeAsync(9000)
  vi.useRealTimers()
  expect(await opened).toBe(time)
})

test('an answer that comes late counts after all', async () => {
  vi.useFakeTimers()
  clearAccountSessionCache()
  // The third argument of setTimeout is handed to done, so each request resolves with the response
  // after 5000 ms.
  const slowly = () => new Promise((done) => setTimeout(done, 5000, Response.json({ user: { id: 'ann' } })))
  vi.stubGlobal('fetch', slowly)
  const onLate = vi.fn()
  const access = checkCampaignAccess(() => true, onLate)
  await vi.advanceTimersByTimeAsync(8000)
  // At 8000 ms the check has settled for an unchecked access and nothing late has been reported;
  // by 10000 ms it has, once.
  expect([await access, onLate.mock.calls.length]).toEqual([expect.objectContaining({ unchecked: true }), 0])
  await vi.advanceTimersByTimeAsync(2000)
  expect(onLate).toHaveBeenCalledTimes(1)
  // The fake clock stands still here, so a new request would never be answered. The result has to
  // come from what the late answer left behind.
  expect(await checkCampaignAccess(() => true, onLate)).toMatchObject({ owned: true, unchecked: false })
  vi.useRealTimers()
})

test('on a lent device, a window that showed another campaign goes over to the one that is played', async () => {
  // Set while main is still the active campaign, so the lent seat belongs to main and not to next.
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['b'], handedOver: true })
  localStorage.setItem('velto.owner.next', 'ann')
  const campaigns = ['main', 'next'].map((id) => ({ id, name: id, db: `velto-${id}` }))
  localStorage.setItem('velto.campaigns.v1', JSON.stringify(campaigns))
  setActiveCampaignId('next')
  resetSeat()
  // Makes sure that the window starts out as the DM of next; otherwise the player's seat found
  // later would prove nothing.
  expect(getSeat().role).toBe('dm')
  expect(await check('ann')).toMatchObject({ owned: true, library: undefined })
  // Although ann is signed in, the window moves to main with the lent purse, and she is not noted
  // as verified.
  expect([getActiveCampaignId(), getSeat().purseIds, verifiedAccountId()]).toEqual(['main', ['b'], null])
  // Whoever signs in here has an own account.
  await check('ben')
  expect(verifiedAccountId()).toBe('ben')
})

test('who played at another table until they signed out goes back there, not to their own campaign', async () => {
  const seat = { code: 'ROOM', token: 'secret', seatId: 'one', role: 'player', purseIds: ['b'], userId: 'ann' }
  const signOut = async () => {
    sessionStorage.setItem('coinreckon.player.reconnect.v1', JSON.stringify(seat))
    // The page that begins there reads it.
    vi.resetModules()
    // After the reset, these imports give new module instances. The cache function has to come
    // from the same set as the page, as the one imported at the top would clear the cache of the
    // old instance.
    const page = await import('./check-campaign-access.ts')
    const { resumeMember } = await import('#rooms/resume-member.ts')
    const { clearAccountSessionCache: forget } = await import('#rooms/account-service/account-request.ts')
    const signIn = async (userId: string | null) => {
      forget()
      vi.stubGlobal('fetch', async () => Response.json(userId ? { user: { id: userId } } : {}))
      await page.checkCampaignAccess(() => true)
      // Emptying the record with splice makes each sign-in return only the rooms that it resumed
      // itself.
      return vi
        .mocked(resumeMember)
        .mock.calls.splice(0)
        .map(([{ code }]) => code)
    }
    expect(await signIn(null)).toEqual([])
    return signIn
  }
  // Unlike vi.mock, doMock isn't hoisted and affects only later imports, so it has to come before
  // the first signOut.
  vi.doMock('#rooms/resume-member.ts', () => ({ resumeMember: vi.fn(async () => {}) }))
  const same = await signOut()
  // The seat is resumed once: the second sign-in of ann finds nothing left to go back to.
  expect([await same('ann'), await same('ann')]).toEqual([['ROOM'], []])
  const other = await signOut()
  // A sign-in by ben uses up the chance, so ann isn't taken back to the table after him.
  expect([await other('ben'), await other('ann')]).toEqual([[], []])
  vi.doUnmock('#rooms/resume-member.ts')
})

test('signing out ends a preview and closes the campaign', async () => {
  await check('ann')
  // The preview holds purse b, so the empty list expected below shows that signing out cleared the
  // seat as well as the preview.
  startPlayerPreview({ name: 'Ben', purseIds: ['b'] })
  expect((await check(null))?.owned).toBe(false)
  expect([isPreviewing(), isGuestSession(), getSeat().purseIds]).toEqual([false, true, []])
  // The next one offline is no proof of anything.
  expect((await check(undefined))?.owned).toBe(false)
})
