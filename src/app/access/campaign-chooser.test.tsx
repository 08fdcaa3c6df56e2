/*
 * Drives the campaign gate through a memory router and a stubbed `fetch`, and checks who gets to a
 * campaign, who has to choose first, and what a claim, a restore or a refusal leaves on the
 * device. The arrays, `refusals` and `role` below are the account service's state: the stub reads
 * them at each request, so a test fills them before it opens the gate, or changes them later to
 * play a change made elsewhere. Results are read from the screen, from browser storage and from
 * the guest session. What a test puts into the shared state has to be undone in `afterEach`.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { AccountRole, LibraryBackup, LibraryMember } from '#contract/accounts/account-operations.ts'
import { seatSinceBackup } from '#contract/rooms/room-answers.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { clearAccountSessionCache } from '#rooms/account-service/account-request.ts'
import { listDeviceBackups, saveDeviceBackup } from '#storage/backup/device-backups.ts'
import { exportDeviceCampaign } from '#storage/backup/export-campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { deleteCampaign } from '#storage/device/campaign-registry.ts'
import { getSeat } from '#storage/device/seat.ts'
import { lockSave } from '#storage/lock/locked-save.ts'
import { recordRecentCampaign } from '#platform/campaign-recents.ts'
import { createSeatLock, writeSeatLock } from '#storage/lock/seat-lock.ts'
import { setActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CampaignAccessGate } from './campaign-access-gate.tsx'
import { enterGuestSession, leaveGuestSession } from './guest-seat.ts'

const password = 'Speak, friend'
const user = userEvent.setup()

const members: LibraryMember[] = []
const backups: LibraryBackup[] = []
/** What the account service refuses, with the words that it has for it. */
const refusals: Record<string, string> = {}
/**
 * Holds pairs of operation and parsed body, and just for requests that send a text body. Plain
 * reads such as the session and the library leave no trace, so a test can compare the whole list
 * with the one change it expects.
 */
const asked: unknown[] = []
const lostAccounts: string[] = []
let role: AccountRole = 'member'

/** Somebody with an account opens the application. */
async function openGate() {
  // One test may open the gate several times with different answers, and a session remembered from
  // the opening before must not stand in for the new one.
  clearAccountSessionCache()
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    // Cuts everything up to the last slash: `auth/get-session` is looked up in `refusals` as
    // `get-session`, while `library?brief=1` keeps its query and would need that whole text as its
    // key.
    const operation = address.replace(/.*\//, '')
    if (typeof body === 'string') asked.push([operation, JSON.parse(body)])
    const message = refusals[operation]
    // The status decides what the gate makes of a failed session check: 403 means that nobody is
    // signed in, while the 500 that goes with `seatSinceBackup` leaves it unknown who is. Without
    // a refusal, one answer serves all operations, as callers pick their own fields from it:
    // `user` for the session, `members` and `backups` for the library, `ids` for the lost
    // accounts.
    return message
      ? Response.json({ message }, { status: message === seatSinceBackup ? 500 : 403 })
      : Response.json({ user: { id: 'ann', role }, members, backups, ids: lostAccounts })
  })
  // The root route is the only one, so the gate is drawn at whatever path a test pushes. The two
  // texts tell apart which of its pages the gate let through.
  const component = () => <CampaignAccessGate publicPage="Website">The campaign</CampaignAccessGate>
  const history = createMemoryHistory()
  const router = createRouter({ routeTree: createRootRoute({ component }), history })
  // The first match has to be resolved before the render, or the router would still be pending
  // when the gate should be drawn.
  await router.load()
  render(<RouterProvider router={router as never} />)
  return history
}

/** The same on a device that they never used. */
async function arrive() {
  await openGate()
  await screen.findByRole('heading', { name: 'Choose your campaign' })
}

beforeEach(emptyDevice)
// The arrays are constants that the stub shares, so they are emptied in place. The refusals go by
// name: a test that refuses a further operation needs its own line here, or the refusal reaches
// the tests after it.
afterEach(() => {
  members.length = 0
  backups.length = 0
  asked.length = 0
  lostAccounts.length = 0
  role = 'member'
  delete refusals['get-session']
  delete refusals['resume']
  delete refusals['link']
  delete refusals['read-backup']
  leaveGuestSession()
  // A window that shows a campaign keeps it, whatever is cleared.
  setActiveCampaignId('main')
  localStorage.clear()
  sessionStorage.clear()
})

// Both rows start from the same device with Eve as owner; they differ in whether the service lists
// her among the lost accounts. Her name is still in storage in both when the chooser shows: being
// offered a claim changes nothing until somebody clicks.
test.each([
  ['is claimed once the server has no such account any more', ['eve']],
  ['stays hers as long as there is her account', []],
])('the campaign that Eve left on the device %s', async (_, lost) => {
  localStorage.setItem('velto.owner.main', 'eve')
  lostAccounts.push(...lost)
  await changeCampaign(() => campaign({ purses: [purse({ name: 'Old Ana' })] }))
  await arrive()
  const claim = screen.queryByRole('button', { name: 'Claim this device’s existing DM campaign' })
  expect([claim !== null, localStorage.getItem('velto.owner.main')]).toEqual([lost.length > 0, 'eve'])
  // The row in which Eve's account still exists ends here, with no button to click.
  if (!claim) return
  await user.click(claim)
  await screen.findByText('The campaign')
  expect((await readCampaign()).purses).toMatchObject([{ name: 'Old Ana' }])
})

test('that an account can’t be checked is read once, until a check succeeds', async () => {
  localStorage.setItem('velto.owner.main', 'ann')
  // Plays one load of the page: the gate before is unmounted, but storage stays, which is where
  // the gate remembers that its notice was read. Gives the notice's button, or null where no
  // notice shows.
  const open = async (isReached: boolean) => {
    cleanup()
    if (isReached) delete refusals['get-session']
    else refusals['get-session'] = seatSinceBackup
    await openGate()
    await screen.findByText('The campaign')
    return screen.queryByRole('button', { name: 'Dismiss' })
  }
  expect(await open(true)).toBeNull()
  // The refusal comes with status 500 and the device knows Ann as owner, so the campaign opens
  // unchecked. As the service did answer, the notice needn't wait out its three seconds of
  // silence.
  await user.click((await open(false)) as HTMLElement)
  // Array items are awaited in order: the dismissed notice is gone, a second failed check keeps
  // silent because the mark is stored, and then a successful check removes that mark.
  expect([screen.queryByRole('button', { name: 'Dismiss' }), await open(false), await open(true)]).toEqual([
    null,
    null,
    null,
  ])
  // With the mark gone, the same failure shows the notice again.
  expect(await open(false)).not.toBeNull()
  // Without a connection, each screen says that already.
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // The spy sits on the shared `navigator`; left in place, it would put the tests after this one
  // offline too.
  onTestFinished(() => line.mockRestore())
  expect(await open(false)).toBeNull()
})

describe('a campaign that its DM handed to a player', () => {
  // Runs after the outer `beforeEach`, so the device is already empty when Eve's campaign, the
  // player's seat and the lock are written.
  beforeEach(async () => {
    localStorage.setItem('velto.owner.main', 'eve')
    localStorage.setItem('velto.seat.v1', JSON.stringify({ role: 'player', purseIds: ['ana'], handedOver: true }))
    await changeCampaign(() => campaign({ purses: [purse({ name: 'Old Ana' })] }))
    await writeSeatLock(await createSeatLock(password))
  })
  const claim = 'Claim this device’s existing DM campaign'
  // The two values that a claim changes together: from `eve` and `player` to `ann` and `dm`.
  const state = () => [localStorage.getItem('velto.owner.main'), getSeat().role]

  test('is claimed with its password alone', async () => {
    lostAccounts.push('eve')
    await arrive()
    const field = screen.getByLabelText<HTMLInputElement>('Campaign password')
    // The DM's browser knows it, and fills it in for whoever has the device wherever a password is asked for.
    expect(field.type).toBe('text')
    // A part of the right password must fail like any wrong one, and leave both the owner and the
    // guest session as they were.
    await user.type(field, 'friend{Enter}')
    expect((await screen.findByRole('alert')).textContent).toBe('That password does not match this save.')
    expect([localStorage.getItem('velto.owner.main'), isGuestSession()]).toEqual(['eve', true])
    await user.clear(screen.getByLabelText('Campaign password'))
    await user.type(screen.getByLabelText('Campaign password'), `${password}{Enter}`)
    await screen.findByText('The campaign')
    expect(state()).toEqual(['ann', 'dm'])
  })

  // Same device and same lost account as in the test before; the role `owner` in the session's
  // answer is what makes the password field go away.
  test('is claimed without it by whom the server’s terminal has named', async () => {
    lostAccounts.push('eve')
    role = 'owner'
    await arrive()
    expect(screen.queryByLabelText('Campaign password')).toBeNull()
    await user.click(screen.getByRole('button', { name: claim }))
    await screen.findByText('The campaign')
    expect(state()).toEqual(['ann', 'dm'])
  })

  test.each([
    ['there is her account', []],
    ['nobody knows the password', ['eve']],
  ])('keeps nobody from one of their own while %s', async (_, lost) => {
    lostAccounts.push(...lost)
    await arrive()
    await user.click(screen.getByRole('button', { name: 'Open a campaign of your own on this device' }))
    await screen.findByText('The campaign')
    // An empty list shows that this is a new campaign and not Eve's, which has a purse. Her entry
    // as owner of `main` stays, so the new one was not put in its place.
    expect((await readCampaign()).purses).toEqual([])
    expect(localStorage.getItem('velto.owner.main')).toBe('eve')
    // Neither its copies nor its end are a way round the password.
    await saveDeviceBackup({ name: 'Eve’s', campaignId: 'main', file: await exportDeviceCampaign() })
    // The save itself doesn't fail, so the list is what shows that no copy of her campaign was
    // kept.
    expect(await listDeviceBackups()).toEqual([])
    // The way out that the message names depends on the row: the password once her account is
    // lost, signing in while it exists.
    await expect(deleteCampaign('main')).rejects.toThrow(lost.length > 0 ? 'with its password' : 'Sign in to')
  })
})

test('a device’s campaign from before the account can be claimed', async () => {
  await changeCampaign(() => campaign({ purses: [purse({ name: 'Old Ana' })] }))
  await arrive()
  await user.click(screen.getByRole('button', { name: 'Claim this device’s existing DM campaign' }))
  await screen.findByText('The campaign')
  expect((await readCampaign()).purses).toMatchObject([{ name: 'Old Ana' }])
})

// A verified account passes the gate at `/characters` although the window is still a guest without
// a campaign. That holds for this path alone, so the step to `/party` brings the chooser back.
test('whoever has an account finds the own characters without a campaign', async () => {
  const history = await openGate()
  await user.click(await screen.findByRole('link', { name: 'My character sheets' }))
  await screen.findByText('The campaign')
  expect([history.location.pathname, isGuestSession()]).toEqual(['/characters', true])
  act(() => history.push('/party'))
  await screen.findByRole('heading', { name: 'Choose your campaign' })
})

test('a device without a campaign says so, and opens a new one or a backup', async () => {
  await changeCampaign(() => campaign({ purses: [purse({ name: 'Travelled Ana' })] }))
  const backup = JSON.stringify(await lockSave(await exportDeviceCampaign(), password))
  // The campaign was written just to be exported; it has to go again, or the device would offer it
  // for a claim.
  await emptyDevice()
  await arrive()
  expect(screen.getByText(/^This device has no campaign\./)).toBeTruthy()
  expect(screen.queryByText(/^Claim/)).toBeNull()
  expect(screen.getByRole('button', { name: 'Start a new campaign' })).toBeTruthy()
  // Valid JSON that isn't a copy is turned down before any password is asked for, and the window
  // stays a guest's.
  await user.upload(await screen.findByLabelText('Backup file'), new File(['{}'], 'notes.json'))
  expect((await screen.findByRole('alert')).textContent).toBe('That file is not a Coinreckoner copy.')
  expect(isGuestSession()).toBe(true)
  await user.upload(screen.getByLabelText('Backup file'), new File([backup], 'evening.json'))
  await user.type(await screen.findByLabelText('Password'), `${password}{Enter}`)
  await waitFor(() => screen.getByText('The campaign'))
  expect((await readCampaign()).purses).toMatchObject([{ name: 'Travelled Ana' }])
  // There was nothing to keep.
  expect(await listDeviceBackups()).toEqual([])
})

// The session check fails with status 500, so nobody is verified. The stored offline owner is then
// what names Ann, and the new campaign is entered as hers.
test('whoever signed up at home begins without a connection', async () => {
  localStorage.setItem('coinreckon.offline-owner', 'ann')
  refusals['get-session'] = seatSinceBackup
  await arrive()
  await user.click(screen.getByRole('button', { name: 'Start a new campaign' }))
  await screen.findByText('The campaign')
  expect([localStorage.getItem('velto.owner.main'), isGuestSession()]).toEqual(['ann', false])
})

test('a backup takes the place of no campaign that another window has begun meanwhile', async () => {
  await changeCampaign(() => campaign({ purses: [purse({ name: 'Travelled Ana' })] }))
  const backup = JSON.stringify(await exportDeviceCampaign())
  await emptyDevice()
  await arrive()
  const field = await screen.findByLabelText('Backup file')
  // Plays the other window: outside the guest session, the write reaches the device's own
  // campaign, and afterwards this window is a guest again. The file field was found before that,
  // so the chooser still stands as it was drawn for an empty device.
  leaveGuestSession()
  await changeCampaign(() => campaign({ purses: [purse({ name: 'New Ana' })] }))
  enterGuestSession()
  await user.upload(field, new File([backup], 'evening.json'))
  expect((await screen.findByRole('alert')).textContent).toMatch(/^A campaign was begun here in another window/)
  expect((await readCampaign()).purses).toMatchObject([{ name: 'New Ana' }])
})

test('an emptied device offers the account’s cloud backups, also one that is saved elsewhere meanwhile', async () => {
  await emptyDevice()
  refusals['read-backup'] = 'This copy is gone.'
  await arrive()
  expect(screen.getByText(/^This device has no campaign/)).toBeTruthy()
  backups.push({ id: 'b', name: 'Saltmarsh', created_at: 1, campaign_key: 'k', shared_recovery: false })
  // The backup was added after the first answer, and the focus event makes the gate ask again. The
  // stub reads the same array, so the new answer contains it.
  fireEvent.focus(window)
  await user.click(await screen.findByRole('button', { name: /^Restore Saltmarsh/ }))
  expect(screen.queryByText(/^This device has no campaign/)).toBeNull()
  expect((await screen.findByRole('alert')).textContent).toBe(refusals['read-backup'])
  // A restore that fails at reading the backup must not have claimed the device on the way.
  expect([localStorage.getItem('velto.owner.main'), isGuestSession()]).toEqual([null, true])
})

// An owner and a recent entry for `main` without any stored campaign are what tells a deleted
// campaign from a device that was never used.
test('a browser that deleted the campaign says so, before a new one takes its place', async () => {
  localStorage.setItem('velto.owner.main', 'ann')
  localStorage.setItem('coinreckon.offline-owner', 'ann')
  recordRecentCampaign('main', { name: 'Saltmarsh', session: 12 })
  refusals['get-session'] = seatSinceBackup
  await arrive()
  expect(screen.getByRole('alert').textContent).toMatch(
    /^This browser has deleted the campaign.* There is no connection/,
  )
  cleanup()
  delete refusals['get-session']
  await arrive()
  expect(screen.getByRole('alert').textContent).toMatch(/^This browser has deleted the campaign.* backup file\.$/)
  await user.click(screen.getByRole('button', { name: 'Start a new campaign' }))
  await screen.findByText('The campaign')
  await readCampaign()
  cleanup()
  // Opens without `arrive`, which would wait for the chooser: the new campaign must show directly,
  // with no word of the deleted one.
  await openGate()
  await screen.findByText('The campaign')
})

/**
 * The base for library entries: tests spread it and override what they are about. Its
 * `room_revision` of 7 comes back as `revision` when a room is resumed.
 */
const room = { campaignName: '', seat_id: 's', updated_at: 1, has_recovery: false, room_revision: 7 }
const entry = { ...room, role: 'dm', archived: false, closed: false, viewOnly: false, live: true } as const

test('the rooms of a campaign that was shared anew each evening are told apart by their dates', async () => {
  // Built from local date parts, where month 4 is May, so the days read the same in any time zone.
  // The later evening becomes `ROOM0`, the earlier one `ROOM1`.
  const evenings = [new Date(2026, 4, 9), new Date(2026, 4, 2)].map(Number)
  members.push({ ...entry, code: 'CCCC', name: 'Played' })
  for (const [index, updated_at] of evenings.entries())
    members.push({ ...entry, code: `ROOM${index}`, name: 'Saltmarsh', updated_at })
  await arrive()
  // Three rooms are listed but two dates expected: `Played` shares its name with no other room and
  // goes without one.
  expect(
    screen.getAllByText(/ · Last opened or saved /).map(({ textContent }) => /May \d/.exec(textContent)?.[0]),
  ).toEqual(['May 9', 'May 2'])
  screen.getByRole('button', { name: 'Resume Saltmarsh ROOM1' })
})

test('an account finds the campaigns that it runs or plays in, and a refusal leaves the device as it was', async () => {
  members.push(
    { ...entry, code: 'AAAA', name: 'Saltmarsh', closed: true },
    { ...entry, code: 'BBBB', name: 'Long ago', archived: true },
    { ...entry, code: 'CCCC', name: 'Played', role: 'player' },
    { ...entry, code: 'DDDD', name: 'Over', role: 'player', closed: true },
    { ...entry, code: 'EEEE', name: 'Left', role: '' },
  )
  refusals['resume'] = 'This campaign was changed on another device. Refresh your account library.'
  await arrive()
  const names = screen.getAllByRole('heading', { level: 2 }).map(({ textContent }) => textContent)
  // The archived room stays out, and so do the closed one in which the account just plays and the
  // one named `Left`. A closed room still shows to its DM, who can reopen it.
  expect(names).toEqual(['Saltmarsh', 'Played'])
  expect(screen.queryByText(/^This device has no campaign/)).toBeNull()
  screen.getByText('You are the DM · Campaign ID AAAA · Shared · Room closed · Play stopped · player access revoked')
  // A snapshot of the whole storage, compared after the refusal, catches any key that a resume
  // might write too early.
  const before = JSON.stringify(localStorage)
  await user.click(screen.getByRole('button', { name: 'Reopen as DM Saltmarsh' }))
  expect((await screen.findByRole('alert')).textContent).toBe(refusals['resume'])
  expect(asked).toEqual([['resume', { code: 'AAAA', reopen: true, revision: 7 }]])
  expect([JSON.stringify(localStorage), isGuestSession()]).toEqual([before, true])
})

test('a player of two tables reads first which they went over to last, and who they are there', async () => {
  const seat = { code: 'BBBB', token: 't', seatId: 's', purseIds: ['wren'], character: 'Wren', userId: 'ann', at: 3 }
  // This seat is in the same room and was used later, at 4 against 3, but has no `userId`. Ann
  // must still read `Wren`, the character of her own seat.
  const guest = { ...seat, seatId: 'g', character: 'Bo', userId: undefined, at: 4 }
  for (const one of [seat, guest])
    localStorage.setItem(`coinreckon.player.last-seat.v1.BBBB.${one.seatId}`, JSON.stringify(one))
  members.push(
    { ...entry, code: 'AAAA', name: 'Saltmarsh', role: 'player', updated_at: 2 },
    { ...entry, code: 'BBBB', name: 'Thornwick', role: 'player' },
  )
  await arrive()
  const names = screen.getAllByRole('heading', { level: 2 }).map(({ textContent }) => textContent)
  // By the library's dates alone, Saltmarsh with 2 would stand before Thornwick with 1; the seat
  // kept on this device turns the order round.
  expect(names).toEqual(['Thornwick', 'Saltmarsh'])
  screen.getByText(/^You play here as Wren · Campaign ID BBBB/)
})

test('a guest of two tables, with characters of one name, reads which one was last, and finds the other', async () => {
  refusals['get-session'] = 'Sign in first.'
  // The index serves as the time, so `ROOM1` with Saltmarsh is the later seat. Both have the same
  // character, which leaves the table's name to tell them apart.
  for (const [at, campaignName] of ['Long ago', 'Saltmarsh'].entries()) {
    const seat = { code: `ROOM${at}`, token: 't', seatId: at, purseIds: ['hemi'], character: 'Hemi', campaignName, at }
    localStorage.setItem(`coinreckon.player.last-seat.v1.ROOM${at}`, JSON.stringify(seat))
  }
  const history = await openGate()
  const way = await screen.findByRole('link', { name: /^Go back/ })
  expect(way.textContent).toBe('Go back to Saltmarsh as Hemi')
  await user.click(screen.getByRole('link', { name: 'Your other tables' }))
  expect(history.location.pathname).toBe('/share')
})

test('a guest whose seat ended in their pocket reads how to get back to the table', async () => {
  refusals['get-session'] = 'Sign in first.'
  localStorage.setItem('coinreckon.player.earlier-seat.v1.ROOM.hemi.Ana', 'seat.secret')
  await openGate()
  await screen.findByText('To play on with your character, open the next invitation from your DM.')
})

test('whose seat has ended reads how to get back to the table, before the offer of a new campaign', async () => {
  members.push({ ...entry, code: 'EEEE', name: 'Saltmarsh', role: '' })
  await arrive()
  screen.getByText(/^Your seat in “Saltmarsh” has ended\..* open the next invitation from your DM\.$/)
})

// The second and the fourth row are both refused with status 403, so just the words of the refusal
// tell a closed room, which lets the claim go through, from somebody else's, which stops it.
test.each([
  ['takes its room along', '', true],
  ['outlives its room', 'This room is closed.', true],
  ['goes on where its server has lost the room', seatSinceBackup, true],
  ['stays where its room is somebody else’s', 'This seat belongs to another account.', false],
])('a claimed campaign %s', async (_, refusal, isClaimed) => {
  await changeCampaign(() => campaign())
  const seat = { code: 'AAAA', token: 'secret', seatId: 's', role: 'dm', purseIds: [], revision: 1, pending: [] }
  localStorage.setItem('velto.cloud.v2.main', JSON.stringify(seat))
  refusals['link'] = refusal
  await arrive()
  await user.click(screen.getByRole('button', { name: 'Claim this device’s existing DM campaign' }))
  await screen.findByText(isClaimed ? 'The campaign' : refusal)
  expect(asked).toEqual([['link', { code: 'AAAA', token: 'secret', name: 'Party overview' }]])
  expect(localStorage.getItem('velto.owner.main')).toBe(isClaimed ? 'ann' : null)
  // A room that its server has lost can't be gone back to, so its stored seat is dropped, though
  // not necessarily by the time the campaign shows.
  if (refusal === seatSinceBackup) await waitFor(() => expect(localStorage.getItem('velto.cloud.v2.main')).toBeNull())
})

// Both rows lose the seat in the same way. From `/party`, a campaign screen, the gate leads on to
// `/share`; `/account` needs no campaign, so the address stays.
test.each([
  ['reads why in the hub', '/party', '/share'],
  ['stays where somebody may be signing in', '/account', '/account'],
])('a DM who loses a seat in somebody’s room has the own campaign again, and %s', async (_, from, to) => {
  const reconnectKey = 'coinreckon.player.reconnect.v1'
  localStorage.setItem('velto.owner.main', 'ann')
  // A stored reconnect entry is enough to have the window start out as a guest in somebody's room,
  // although Ann has a campaign of her own here.
  sessionStorage.setItem(reconnectKey, '{}')
  const history = await openGate()
  act(() => history.push(from))
  await screen.findByText('The campaign')
  await waitFor(() => expect(isGuestSession()).toBe(true))
  sessionStorage.removeItem(reconnectKey)
  act(() => setRoomLink())
  // The guest session and the address need not change in the same step, so the two are awaited as
  // one pair.
  await waitFor(() => expect([isGuestSession(), history.location.pathname]).toEqual([false, to]))
})
