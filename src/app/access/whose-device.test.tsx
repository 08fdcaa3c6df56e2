/*
 * Plays a device through one kind of former user and one way that their time ended, then notes
 * what the same account, another account and somebody without one find on it. Rows of the table
 * name a step in `had` and one in `ended`; `finds` then lets the next person arrive and turns the
 * open doors into a short string. The stubbed `fetch` answers from the shared `server` object, so
 * whoever is signed in must be set before access is checked. Storage, the room store and
 * `server.lost` outlive a run, so `startAnew` clears them before each person as well as after each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signOutAccount } from '#account/sign-out.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { awaitedKey } from '#rooms/account-service/account-markers.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { publishNoRoom, publishSeat } from '#rooms/room-state-store.ts'
import { listDeviceBackups, saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { listLastSeats } from '#storage/device/room/last-seats.ts'
import { forgetRoomSeat, saveRoomSeat } from '#storage/device/room/room-seat.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { isLent, lendDevice, ownerKey } from '#storage/device/whose.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { checkCampaignAccess, isReconnecting } from './check-campaign-access.ts'
import { asksPassword, isClaimable } from './claim-campaign.ts'
import { leaveGuestSession } from './guest-seat.ts'

/** Who is signed in, and the accounts that the server doesn't have any more. */
const server = { user: null as string | null, lost: [] as string[] }

beforeEach(() => {
  // One answer serves every address: `user` is left out when nobody is signed in, since spreading
  // null adds nothing, and `ids` lists the lost accounts. Only signing out changes who is signed
  // in.
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.endsWith('/auth/sign-out')) server.user = null
    return Response.json({ ...(server.user && { user: { id: server.user, role: 'member' } }), ids: server.lost })
  })
})
afterEach(startAnew)

async function startAnew() {
  // The guest's seat is forgotten while the session still counts as a guest's; after the next line
  // this condition could no longer tell.
  if (isGuestSession()) forgetRoomSeat()
  leaveGuestSession()
  publishNoRoom()
  await ended.emptied()
  server.lost = []
}

async function arrive(user: string | null) {
  server.user = user
  // Without this, an answer kept for the person before could stand in for the new `server.user`.
  clearAccountSessionCache()
  return checkCampaignAccess(() => true)
}

/** All that somebody finds on the device, as the doors to it say. */
async function finds(user: string | null): Promise<string> {
  const access = await arrive(user)
  const claimant = { id: user ?? '', role: 'member' } as const
  // A claim needs a library that isn't owned, on a device that isn't new, by an account that may
  // claim. The two doors below split this by whether a password is asked, so at most one of them
  // opens.
  const mayClaim = access?.library && !access.owned && !access.isNewDevice && isClaimable(claimant.id)
  const doors = {
    lent: isLent(),
    campaign: access?.owned,
    claim: mayClaim && !asksPassword(claimant),
    password: mayClaim && asksPassword(claimant),
    backup: (await listDeviceBackups()).length > 0,
    seat: listLastSeats().length > 0,
    table: isReconnecting(),
  }
  // Open doors keep the order of the keys above, so a lent device with its campaign gives `lent
  // campaign`, and the table must spell it in that order. With none open, the result is `-`.
  const open = Object.entries(doors).flatMap(([door, isOpen]) => (isOpen ? door : []))
  return open.join(' ') || '-'
}

const had = {
  async dm() {
    await changeCampaign(() => campaign({ purses: [purse({ id: 'ana' })] }))
    await saveDeviceBackup({ name: 'Last week', campaignId: 'main', file: await exportDeviceCampaign() })
    // The owner is written before `old` arrives, so that the access check already meets a campaign
    // with an owner.
    localStorage.setItem(ownerKey('main'), 'old')
    await arrive('old')
  },
  async lender() {
    await had.dm()
    // Lends out the purse `ana`, which `had.dm` has just put into the campaign.
    lendDevice({ ...defaultSeat, purseIds: ['ana'] })
  },
  async player() {
    await arrive('old')
    sitDown('old')
  },
  async guest() {
    await arrive(null)
    sitDown()
  },
}

/**
 * Leaves the same seat in three places: the list of last seats, the saved room seat and the
 * published one. Without a `userId` the field is missing altogether, which is how a guest's seat
 * differs from a player's.
 */
function sitDown(userId?: string) {
  const names = { character: 'Hemi', campaignName: 'Saltmarsh' }
  const seat = { code: 'K7MQ2P', token: 't', seatId: 's', purseIds: ['hemi'], ...(userId && { userId }), holder: 'h' }
  localStorage.setItem('coinreckon.player.last-seat.v1.K7MQ2P.s', JSON.stringify({ ...seat, ...names, at: 1 }))
  const roomSeat = { ...seat, role: 'player', revision: 1, pending: [], batchId: 'b' } as const
  saveRoomSeat(roomSeat)
  publishSeat(roomSeat)
}

const ended = {
  /** It was given on as it was. */
  open: () => {},
  async signedOut() {
    await signOutAccount(() => {})
  },
  /** By itself, or by a new password: the server lets nobody in with it. */
  sessionOver: () => {},
  /** By its owner; or the server got older data back. */
  accountGone: () => {
    server.lost = ['old']
  },
  // Serves both as an ending in the table and as the cleaning step of `startAnew`.
  emptied: async () => {
    localStorage.clear()
    sessionStorage.clear()
    await emptyDevice()
  },
}

// In the third column, `undefined` means that nobody can come back with that account, because the
// server has lost it; that visit is skipped, not expected to find nothing.
test.each([
  // who had it, how that ended, and what is there for: the same account, another one, somebody without one
  ['dm', 'signedOut', 'campaign backup', '-', '-'],
  ['dm', 'sessionOver', 'campaign backup', '-', '-'],
  ['dm', 'accountGone', undefined, 'claim', '-'],
  ['dm', 'emptied', '-', '-', '-'],
  ['lender', 'open', 'lent campaign', '-', '-'],
  ['lender', 'signedOut', 'lent campaign', '-', '-'],
  ['lender', 'sessionOver', 'lent campaign', '-', '-'],
  ['lender', 'accountGone', undefined, 'password', '-'],
  ['player', 'open', 'seat table', '-', '-'],
  ['player', 'signedOut', '-', '-', '-'],
  ['player', 'sessionOver', 'seat table', '-', '-'],
  ['player', 'accountGone', undefined, '-', '-'],
  ['player', 'emptied', '-', '-', '-'],
  // Nobody could tell one guest from the next.
  ['guest', 'open', 'seat table', 'seat table', 'seat table'],
  ['guest', 'emptied', '-', '-', '-'],
] as const)('a %s’s device, %s, has for the same: %s; another: %s; a guest: %s', async (who, how, ...expected) => {
  const next = ['old', 'new', null]
  const found: (string | undefined)[] = []
  // Each of the three gets a device built anew, because arriving may itself change what is stored,
  // and the next one would then find the traces of the one before.
  for (const [index, user] of next.entries()) {
    await startAnew()
    await had[who]()
    await ended[how]()
    found.push(expected[index] === undefined ? undefined : await finds(user))
  }
  expect(found).toEqual(expected)
})

// The expected value pairs the account `old` with the room code that `sitDown` uses. It is read
// from session storage, which belongs to this window alone.
test('a player who signs out is awaited in that window, too, at the table where they sat', async () => {
  await had.player()
  await ended.signedOut()
  await arrive(null)
  expect(sessionStorage.getItem(awaitedKey)).toBe('["old","K7MQ2P"]')
})
