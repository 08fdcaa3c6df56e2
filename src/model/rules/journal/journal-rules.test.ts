/*
 * Checks how new records are stamped, which ledger lines belong to a session, what its totals
 * count, and in which thread each reader finds a note. The ledger tests share one open session
 * that starts at 100 and build their lines with a helper whose defaults are a purchase by `ana`.
 * The note tests run each message past the DM, Ana and Ben in that fixed order.
 */
import { expect, test } from 'vitest'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { currentSessionStamp } from './current-session-stamp.ts'
import { isOwnNote, noteThreadId } from './note-threads.ts'
import { periodLedgerLines, periodTotals } from './period-totals.ts'

const session = { id: 's1', name: 'One', startedAt: 100 }

test('new records are stamped with the latest open session and the campaign’s day, where there are any', () => {
  const sessions = [session, { ...session, id: 's2' }, { ...session, id: 's3', endedAt: 200 }]
  // All three start at 100, so time can't choose: `s3` has ended, and `s2` stands after `s1`.
  expect(currentSessionStamp({ sessions, finance: { day: 4, loans: [], rules: [], downtime: [] } })).toEqual({
    sessionId: 's2',
    day: 4,
  })
  expect(currentSessionStamp({ sessions: [] })).toEqual({})
})

function line(id: string, at: number, copper: number, fields: Partial<LedgerLine> = {}): LedgerLine {
  return { id, at, copper, purseId: 'ana', shopId: null, summary: 'Bought rope', ...fields }
}

// A list of ids replaces the time at its own end of the session only. In the last case `at end`
// counts although 200 is past 150, while `early` is listed but still fails the start at 100.
test.each([
  ['by time, the end not included', { startedAt: 100, endedAt: 200 }, ['at start', 'within']],
  [
    'by the lines there were at its start',
    { startedAt: 100, startLedgerIds: ['within'] },
    ['early', 'at start', 'at end'],
  ],
  [
    'by the lines there were at its end',
    { startedAt: 100, endedAt: 150, endLedgerIds: ['early', 'at end'] },
    ['at end'],
  ],
])('a session has its ledger lines %s', (_, period, ids) => {
  const ledger = [line('early', 99, 1), line('at start', 100, 1), line('within', 150, 1), line('at end', 200, 1)]
  expect(periodLedgerLines(ledger, period).map(({ id }) => id)).toEqual(ids)
})

test('money between purses counts in the net alone', () => {
  const ledger = [
    line('1', 100, 500),
    line('2', 100, -30),
    line('3', 100, -7, { transactionType: 'transfer' }),
    line('4', 100, -11, { summary: 'Gave 11 cp to Ben' }),
    line('5', 100, 13, { summary: 'Transfer received' }),
    line('6', 100, -17, { summary: 'Gave a toast', transactionType: 'purchase' }),
    line('7', 100, 1000, { purseId: 'ben' }),
  ]
  // Net is 500 - 30 - 7 - 11 + 13 - 17 = 448. Spent is 30 + 17: a transaction type outweighs the
  // words, so the toast counts although its summary starts with `Gave `.
  expect(periodTotals(ledger, session, ['ana'])).toEqual({ net: 448, received: 500, spent: 47 })
})

test.each([
  ['the DM’s to all', { from: 'dm', to: 'party', purseId: '' }, ['party', 'party', 'party'], 'dm'],
  ['Ana’s to all', { from: 'player', to: 'party', purseId: 'ana' }, ['party', 'party', 'party'], 'ana'],
  ['the DM’s to Ana', { from: 'dm', to: 'dm', purseId: 'ana' }, ['ana', 'dm', undefined], 'dm'],
  ['Ana’s to the DM', { from: 'player', to: 'dm', purseId: 'ana' }, ['ana', 'dm', undefined], 'ana'],
  ['Ana’s to Ben', { from: 'player', to: 'player', purseId: 'ana', recipientId: 'ben' }, ['ana', 'ben', 'ana'], 'ana'],
  ['Ben’s to Ana', { from: 'player', to: 'player', purseId: 'ben', recipientId: 'ana' }, ['ana', 'ben', 'ana'], 'ben'],
] as const)('everybody finds %s in the conversation with the other side', (_, note, threads, author) => {
  const seats = { dm: { role: 'dm', purseIds: [] }, ana: seatOf('ana'), ben: seatOf('ben') } as const
  // An undefined thread marks a seat that the note isn't checked for, so `threads` must keep the
  // order of `seats`.
  const readers = Object.values(seats).filter((_seat, index) => threads[index] !== undefined)
  expect(readers.map((seat) => noteThreadId(note, seat))).toEqual(threads.filter(Boolean))
  expect(Object.entries(seats).flatMap(([name, seat]) => (isOwnNote(note, seat) ? name : []))).toEqual([author])
})

function seatOf(purseId: string) {
  return { role: 'player', purseIds: [purseId] } as const
}
