/*
 * Checks the texts about a shared room as plain functions of its situation, without storage or a
 * connection. Cases start from one calm situation and override a few fields, so what differs in a
 * line comes from the fields named.
 */
import { expect, test } from 'vitest'
import { isRoomFullySynced, roomLabels, type RoomSituation, roomStatusLines, roomSyncWarning } from './room-status.ts'

const synced: RoomSituation = {
  joined: true,
  role: 'player',
  live: true,
  mine: true,
  who: '',
  pending: 0,
  staged: 0,
  status: 'synced',
  error: '',
  lastSync: 1,
  recoveries: [],
  unverifiedRecoveries: 0,
}

// Only the lines named in a case are compared. Where several states apply, the order of checks
// decides: in the first request nothing is pending and `lastSync` is 0, so “Connecting…” wins over
// “Saving…”.
test.each([
  ['saving two changes', { pending: 2, status: 'saving' }, {}, { save: 'Saving… · 2 unsynced changes' }],
  ['in trouble', { error: 'No.', pending: 1 }, {}, { save: 'Needs attention · 1 unsynced change' }],
  ['first asked', { lastSync: 0, status: 'saving' }, {}, { room: 'Checking room…', save: 'Connecting…', turn: '' }],
  [
    'offline in a turn',
    { live: false, pending: 1 },
    { online: false },
    { save: 'Offline · 1 unfinished turn action', play: 'Last known: play active', turn: '' },
  ],
  ['waiting', { live: false, mine: false }, {}, { turn: 'Waiting for the current player', save: 'Saved to room' }],
  ['between sessions', { live: false, viewOnly: true }, {}, { turn: '', mode: 'Turn-based' }],
  ['a guest without a room', { joined: false }, { ephemeral: true }, { mode: 'Guest', save: 'In this document only' }],
] as const)('the lines of a room: %s', (_, change, options, lines) => {
  expect(roomStatusLines({ ...synced, ...change }, options)).toMatchObject(lines)
})

// Closing outranks `live`, even where that is missing.
test.each([{}, { live: true }, { live: false }])('a closed room is neither live nor in turns: %j', (room) => {
  expect(roomLabels({ ...room, closed: true })).toEqual({
    mode: 'Shared',
    room: 'Room closed',
    play: 'Play stopped · player access revoked',
  })
})

test('a turn that the server holds as a draft is no reason to worry, but not synced either', () => {
  const drafted: RoomSituation = { ...synced, live: false, pending: 2, staged: 2, status: 'pending' }
  expect(roomSyncWarning(drafted)).toMatch('Turn saved to room.')
  // With one of two commands staged, the draft is incomplete. It is still this seat's turn, so the
  // warning about an interrupted turn doesn't come first.
  expect(roomSyncWarning({ ...drafted, staged: 1 })).toMatch('not fully confirmed')
  expect([isRoomFullySynced(drafted), isRoomFullySynced(synced), isRoomFullySynced(synced, false)]).toEqual([
    false,
    true,
    false,
  ])
})
