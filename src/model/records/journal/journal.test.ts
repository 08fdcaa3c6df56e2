/*
 * Checks that `readJournal` fills in defaults, drops what it doesn't know, gives back the same
 * objects where nothing changes, and throws a readable sentence for data that doesn't fit. The
 * tests spread small fixtures and override a field or two, so a failure points at what was
 * changed. `toBe` stands for "untouched" and `toEqual` for "same content": exchanging them would
 * hide needless copies.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../../base/frozen.ts'
import { readJournal } from './journal.ts'

const event = { id: 'c1-event-0', at: 1, kind: 'management', summary: 'Something happened' }
const request = { id: 'r1', purseId: 'ana', note: 'Rope', copper: 1, at: 1, status: 'pending' }
/**
 * It lacks `reportIds`, which the schema fills with an empty list, so reading has to build a new
 * object for it.
 */
const entry = { id: 'e1', at: 1, authorId: 'ana', purseId: '', visibility: 'party', title: 'Day 1', text: 'Rain.' }
const report = { id: 's1', name: 'Session 1', at: 1, snapshot: '{}' }
const session = { id: 's1', name: 'Session 1', startedAt: 1 }
/**
 * The numbers agree with each other: 3 shares of 33 and a remainder of 1 make 100.
 */
const split = {
  id: 'c1',
  sourceId: 'fund',
  copper: 100,
  share: 33,
  n: 3,
  remainder: 1,
  remainderTo: null,
  rule: 'source',
  recipientIds: ['ana'],
}

describe('reading a journal', () => {
  test('of nothing gives an empty history', () => {
    expect(readJournal(undefined)).toEqual({ sessions: [], requests: [], events: [] })
  })

  test('drops what is no section', () => {
    expect(readJournal({ weather: 'rain' })).toEqual({ sessions: [], requests: [], events: [] })
  })

  test('that is whole gives the very same one', () => {
    // Here `reportIds` is spelled out, because a default filled in anywhere would give a new
    // journal and fail `toBe`.
    const journal = deepFreeze({
      sessions: [session],
      requests: [request],
      events: [{ ...event, split, change: { entity: 'shop', before: null, after: { closed: true } } }],
      reports: [report],
      entries: [{ ...entry, reportIds: ['s1'] }],
      coinSplit: { remainderRule: 'rotate' },
      downtimePrompt: { enabled: true, days: 7 },
      finance: { day: 3, loans: [], rules: [], downtime: [] },
    })
    expect(readJournal(journal)).toBe(journal)
  })

  test('touches only the records that lack something', () => {
    const complete = { ...entry, reportIds: [] }
    // `pages` is no field of a report: reading drops it, which leaves a copy equal to `report`.
    const oldReport = { ...report, pages: 3 }
    const journal = readJournal({ entries: [complete, entry], reports: [report, oldReport], events: [event] })
    expect(journal.entries?.[0]).toBe(complete)
    expect(journal.entries?.[1]).toEqual(complete)
    expect(journal.reports?.[0]).toBe(report)
    expect(journal.reports?.[1]).toEqual(report)
    expect(journal.events[0]).toBe(event)
  })

  test('knows the lines of a trade that a session started with, however long their ids', () => {
    // This id has 309 characters: 300 and the 9 of its ending.
    const startLedgerIds = [`${'t'.repeat(300)}-treasury`]
    expect(readJournal({ sessions: [{ ...session, startLedgerIds }] }).sessions[0]).toMatchObject({ startLedgerIds })
  })
})

test.each([
  ['a request for nothing', { requests: [{ ...request, copper: 0 }] }, '"copper" must be at least 1.'],
  ['a rest that could have been shared', { events: [{ ...event, split: { ...split, remainder: 20 } }] }, 'at most 19'],
  ['a summary without end', { events: [{ ...event, summary: 'a'.repeat(501) }] }, 'at most 500 characters'],
  ['an event of no kind', { events: [{ ...event, kind: 'rumour' }] }, 'must be one of'],
  ['a report without its campaign', { reports: [{ ...report, snapshot: undefined }] }, '"snapshot"'],
  ['a session without a name', { sessions: [{ ...session, name: '' }] }, '"name" can’t be empty.'],
  ['an entry of somebody else’s form', { entries: [{ ...entry, visibility: 'all' }] }, 'must be one of'],
  ['a broken section', { fleet: { vessels: 3 } }, '"vessels" must be a list.'],
  ['a list for a journal', [], 'The campaign’s journal can’t be read.'],
])('%s refuses the journal', (_, journal, sentence) => {
  // `toThrow` looks for the text anywhere in the message, so a row may give only a part of it.
  expect(() => readJournal(journal)).toThrow(sentence)
})
