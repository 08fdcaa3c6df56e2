/*
 * Follows what is published about a room to those who hear of it: screens, the campaign's link,
 * notices and the toast that returns unfinished text. The store keeps one state for the whole
 * module, so tests must leave the room again. Patches are merged into that state, and what a
 * listener hears depends on what differs from before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { toast } from '#platform/toasts.ts'
import { defaultSeat, setSeat, startPlayerPreview } from '#storage/device/seat.ts'
import { stopPlayerPreview } from '#storage/state/preview.ts'
import { roomLink, subscribeRoomLink } from '#storage/state/room-link.ts'
import type { RoomState } from '#storage/state/room-state.ts'
import { noteHalfWritten } from './hand-back.ts'
import { getRoomState, publishNoRoom, publishRoomState, subscribeRoomState } from './room-state-store.ts'

const notices = vi.fn<(title: string, options: NotificationOptions) => void>()

beforeEach(() => {
  // The store listens on the window for storage and account changes while somebody follows the
  // room, so a bare event target is enough.
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('localStorage', new MemoryStorage())
  localStorage.setItem('velto.notices.v1', 'on')
  vi.stubGlobal('document', { visibilityState: 'hidden' })
  vi.stubGlobal('Notification', Object.assign(notices, { permission: 'granted' }))
})
// A room left joined would turn the next test's first publication into a change within a room,
// which can send notices.
afterEach(publishNoRoom)

const seat = (id: string) => ({ id, name: id, role: 'player', pending: 0, allowParty: false }) as const
const room: Partial<RoomState> = { joined: true, code: 'ABCD', seats: [seat('a')], mine: false, live: true, who: 'Ben' }

test('whoever shows the room hears of news, and whoever shows the campaign of every change to it', () => {
  const [news, changes] = [vi.fn(), vi.fn()]
  const leave = [subscribeRoomState(news), subscribeRoomLink(changes)]
  publishRoomState(room)
  publishRoomState({ seats: [seat('a')] })
  publishRoomState({ lastSync: 5 }, false)
  // The repeated seats are equal in content, so they are no news, yet the campaign is told. The
  // sync time is news, but its `false` keeps the campaign quiet: two calls on either side.
  expect([news.mock.calls.length, changes.mock.calls.length]).toEqual([2, 2])
  expect(roomLink()).toMatchObject({ joined: true, code: 'ABCD', who: 'Ben' })
  publishNoRoom()
  expect(roomLink()).toMatchObject({ joined: false, mine: true })
  for (const stop of leave) stop()
})

test('what changes in a room is told, but not how it was found', async () => {
  // Entering sends no notice, because the state before it wasn't joined. Only the next patch has
  // something to be compared with.
  publishRoomState(room)
  publishRoomState({ live: false, mine: true, seats: [seat('a'), seat('b')] })
  await expect
    .poll(() => notices.mock.calls.map(([title, { body }]) => `${title}: ${body}`))
    .toEqual([
      'Mode changed: Turn-based Mode',
      'Your turn: You can make transactions now.',
      'Player joined: A participant joined the campaign.',
    ])
})

test('what somebody writes while a room begins or ends around it is handed back, once', () => {
  toast.dismiss()
  const stop = noteHalfWritten({ subject: 'journal', text: 'We left at dawn.' })
  // The code changes here and again on leaving, and both times text is handed back. One toast at
  // the end shows that the second time finds nothing left.
  publishRoomState(room)
  publishRoomState({ lastSync: 5 })
  publishNoRoom()
  stop()
  expect(toast.getToasts()).toMatchObject([{ description: 'We left at dawn.' }])
  toast.dismiss()
})

test('a DM who looks as a player sees the room as one', () => {
  setSeat(defaultSeat)
  publishRoomState({ ...room, seatId: 'dm', departed: [{ id: 'c', name: 'Cleo', status: 'kicked' }] })
  startPlayerPreview({ name: 'Ana', purseIds: ['ana'] })
  expect(getRoomState()).toMatchObject({ role: 'player', seatId: '', departed: [], who: 'Ben' })
  // The player's view is kept for as long as the state beneath it is the same object; building it
  // anew per call would look like a change to whoever compares by identity.
  expect(getRoomState()).toBe(getRoomState())
  stopPlayerPreview()
  expect(getRoomState()).toMatchObject({ role: 'dm', seatId: 'dm' })
})
