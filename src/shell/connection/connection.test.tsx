import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitForElementToBeRemoved } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { keepAccountToken } from '#rooms/account-service/account-markers.ts'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { registerRecovery } from '#storage/device/room/recovery-copies.ts'
import { getDefaultRoomState, type RoomState } from '#storage/state/room-state.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'
import { HeardRoom } from '../chat/heard-arrivals.tsx'
import { SplitViewContext, useSplitView } from '../panes/split-view.ts'
import { RoomPill } from './room-pill.tsx'
import { RoomStatusLine } from './room-status-line.tsx'
import { SessionEndedNotice } from './session-ended-notice.tsx'
import { SyncNotice } from './sync-status-banner.tsx'
import { ScreenTurnNotice } from './turn-notice.tsx'

const quiet: RoomState = {
  ...getDefaultRoomState(),
  joined: true,
  role: 'player',
  code: 'AAAA',
  live: true,
  lastSync: 1,
  status: 'synced',
}

async function openPage(path: string, secondaryHref: string | null = null) {
  const Page = () => (
    <SplitViewContext value={{ ...useSplitView(), secondaryHref }}>
      <RoomPill />
      <SessionEndedNotice />
      <SyncNotice />
      <ScreenTurnNotice />
      <ThemedPromptHost />
    </SplitViewContext>
  )
  const routeTree = createRootRoute({ component: Page })
  const router = createRouter({ routeTree, history: createMemoryHistory({ initialEntries: [path] }) })
  await router.load()
  render(<RouterProvider router={router as never} />)
}

function setOnline(isOnline: boolean): void {
  act(() => void window.dispatchEvent(new Event(isOnline ? 'online' : 'offline')))
}

afterEach(() => {
  setOnline(true)
  act(publishNoRoom)
  localStorage.clear()
})

test.each<[string, Partial<RoomState>, string]>([
  ['everybody acts', {}, 'Live'],
  ['it is this seat’s turn', { live: false, mine: true }, 'Your turn'],
  ['it is somebody else’s', { live: false, mine: false, who: 'Jo' }, 'Waiting'],
])('while all is well, one word says that %s', async (_, state, word) => {
  publishRoomState({ ...quiet, ...state })
  await openPage('/party')
  expect(screen.getByText(word)).toBeTruthy()
  expect(screen.queryByRole('complementary')).toBeNull()

  setOnline(false)
  expect(screen.queryByText(word)).toBeNull()
  expect(screen.getByRole('complementary').textContent).toContain('Reconnect to confirm the latest campaign state.')
  // The line that a phone shows of it.
  expect(screen.getByRole('button', { expanded: false }).textContent).toBe('Offline · No new server confirmation')
})

test('a DM hears that their account was signed out by itself, and players go on', async () => {
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({}, { status: 401 }))
  onTestFinished(() => network.mockRestore())
  publishRoomState({ ...quiet, role: 'dm' })
  await openPage('/party')
  const signIn = () => screen.queryByRole('link', { name: 'Sign in' })
  keepAccountToken('a month old')
  expect(signIn()).toBeNull()
  await act(() => accountRequest('encounters').catch(() => {}))
  expect(signIn()).not.toBeNull()
  act(() => publishRoomState({ role: 'player' }))
  expect(signIn()).toBeNull()
  keepAccountToken('of today')
  act(() => publishRoomState({ role: 'dm' }))
  expect(signIn()).toBeNull()
})

test('a purchase is no news, unless it takes long to get there', async () => {
  publishRoomState(quiet)
  await openPage('/party')
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const buy = () => act(() => publishRoomState({ pending: 1, status: 'saving' }))
  buy()
  expect(screen.getByText('Live')).toBeTruthy()
  act(() => publishRoomState({ pending: 0, status: 'synced' }))
  buy()
  act(() => void vi.advanceTimersByTime(1900))
  expect(screen.queryByRole('complementary')).toBeNull()
  act(() => void vi.advanceTimersByTime(200))
  expect(screen.queryByText('Live')).toBeNull()
  expect(screen.getByRole('complementary').textContent).toContain('Saving… · 1 unsynced change')
  act(() => publishRoomState({ status: 'attention', error: 'Unreachable.' }))
  expect(screen.getByText('Unreachable.')).toBeTruthy()
  act(() => publishRoomState({ status: 'saving', error: '' }))
  expect(screen.queryByText('Unreachable.')).toBeNull()
})

test('nothing comes or goes under a finger that taps on', async () => {
  publishRoomState(quiet)
  await openPage('/party')
  const tapWhile = (state: Partial<RoomState>) => {
    fireEvent.pointerDown(document.body)
    act(() => publishRoomState(state))
  }
  tapWhile({ pending: 1, status: 'attention', error: 'Unreachable.' })
  expect(screen.queryByRole('complementary')).toBeNull()
  await screen.findByText('Unreachable.')
  tapWhile({ pending: 0, status: 'synced', error: '' })
  expect(screen.getByRole('complementary')).toBeTruthy()
  await waitForElementToBeRemoved(() => screen.queryByRole('complementary'))
})

test('the hub says it in its own place', async () => {
  publishRoomState({ ...quiet, pending: 1 })
  await openPage('/share')
  expect(screen.queryByRole('complementary')).toBeNull()
})

test('what a lost seat left behind stays in sight until it is given up on purpose', async () => {
  const copy = {
    code: 'AAAA',
    seatId: 's',
    batchId: 'b',
    commands: [{}],
    exportedAt: 1,
    separateSeat: true,
    revoked: true,
  }
  registerRecovery({ guest: '', value: { id: 'lost', ...copy } as never })
  localStorage.setItem('coinreckon.revoked-recovery:BBBB:1', JSON.stringify({ ...copy, code: 'BBBB' }))
  await openPage('/party')
  const banner = screen.getByRole('complementary')
  expect(banner.textContent).toContain('Campaign access ended. 1 unsent action remains in this document for room AAAA.')
  expect(banner.textContent).toContain(
    '1 older recovery copy is preserved on this device. Verify ownership in My account',
  )
  // On a phone, in another seat.
  act(() => publishRoomState(quiet))
  await screen.findByRole('button', { name: 'Unsent actions are kept here' })
  await userEvent.click(screen.getByRole('button', { name: 'Discard recovery copy' }))
  await userEvent.click(await screen.findByRole('button', { name: 'Discard' }))
  await expect.poll(() => banner.textContent).not.toContain('Campaign access ended')
})

test.each<[string, Partial<RoomState>, boolean]>([
  ['the room holds the whole turn', { live: false, staged: 2 }, false],
  ['a part of the turn is missing there', { live: false, staged: 1 }, true],
  ['the turn was refused', { live: false, staged: 2, status: 'attention', error: 'Too dear.' }, true],
  ['a live change waits', { live: true }, true],
  ['somebody else has got the turn', { live: false, mine: false }, false],
])('when %s, there is something to retry or not', async (_, state, canRetry) => {
  publishRoomState({ ...quiet, pending: 2, status: 'pending', ...state })
  await openPage('/party')
  await screen.findByRole('link', { name: /^Pending changes/ })
  expect(screen.queryByRole('button', { name: 'Retry' }) !== null).toBe(canRetry)
})

test('what somebody did without a connection waits in sight until the DM resumes play', async () => {
  publishRoomState({ ...quiet, viewOnly: true, pending: 2, status: 'pending' })
  await openPage('/party')
  await screen.findByRole('button', { name: '2 unsynced changes' })
  expect(screen.getByRole('complementary').textContent).toContain('ask your DM to resume play')
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull()
})

test.each<[string, Partial<RoomState>, string]>([
  ['everybody may act', {}, ''],
  ['somebody else has the turn', { live: false, mine: false, who: 'Jo' }, 'Waiting for Jo'],
  [
    'the evening is over',
    { viewOnly: true },
    'Between sessions · players view only. The DM can prepare and resume play in Multiplayer.',
  ],
  ['the room hasn’t answered yet', { viewOnly: true, lastSync: 0 }, 'Checking play state…'],
])('Home tells when %s', (_, state, line) => {
  publishRoomState({ ...quiet, ...state })
  expect(render(<RoomStatusLine />).container.textContent).toBe(line)
})

const waiting: Partial<RoomState> = { live: false, mine: false, who: 'Jo' }

test.each<[string, Partial<RoomState>, string, boolean]>([
  ['the DM, before any form', { role: 'dm' }, '/features/npcs', true],
  ['the DM between sessions, whose preparation waits as well', { role: 'dm', viewOnly: true }, '/party', true],
  ['no DM where nothing waits', { role: 'dm' }, '/features/quests', false],
  ['nobody whose turn it is', { role: 'dm', mine: true }, '/features/npcs', false],
  ['a player who is about to write', {}, '/features/npcs', true],
  ['no player while nobody plays', { viewOnly: true }, '/features/npcs', false],
])('somebody else’s turn is told to %s', async (_, state, path, isTold) => {
  publishRoomState({ ...quiet, ...waiting, ...state })
  await openPage(path)
  expect(screen.queryByText(/^It is Jo’s turn\./) !== null).toBe(isTold)
  expect(screen.queryByRole('button', { name: 'Take the turn' }) !== null).toBe(isTold && state.role === 'dm')
})

test('somebody else’s turn is told above two screens if changes have to wait on either', async () => {
  publishRoomState({ ...quiet, ...waiting, role: 'dm' })
  await openPage('/features/quests', '/party?section=funds')
  screen.getByText(/^It is Jo’s turn\./)
})

test('of how play goes, only what changed is said, and nothing stands there that is no longer so', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  publishRoomState({ ...quiet, live: false, mine: true })
  render(<HeardRoom />)
  const heardAfter = (state: Partial<RoomState>) => {
    act(() => publishRoomState(state))
    act(() => void vi.advanceTimersByTime(3000))
    return screen.getByRole('status').textContent
  }
  // A new room begins in turns for a moment, whatever its DM wants.
  expect(heardAfter({ live: true })).toBe('Live · Room online · Play active')
  expect(heardAfter({ live: false })).toBe('Turn-based · Your turn')
  expect(heardAfter({ mine: false, who: 'Jo' })).toBe('Waiting for Jo')
  setOnline(false)
  expect(heardAfter({})).toBe('')
  setOnline(true)
  expect(heardAfter({})).toBe('')
  expect(heardAfter({ viewOnly: true })).toBe('')
  expect(heardAfter({ viewOnly: false })).toBe('Play active · Waiting for Jo')
  // The DM has just pressed for it.
  expect(heardAfter({ role: 'dm', live: true })).toBe('')
  expect(heardAfter({ live: false })).toBe('Waiting for Jo')
})
