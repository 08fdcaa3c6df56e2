/*
 * Checks how sessions are numbered and labelled, and what the digest since the last session
 * counts. The numbering cases run from a table of session lists; the digest cases build a small
 * campaign around the same three sessions and compare the result. Times are small plain numbers,
 * so whether a record falls before or after the starting point can be read straight from the
 * fixtures.
 */
import { describe, expect, test } from 'vitest'
import { emptyFleet } from '#model/records/fleet/fleet-state.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { LedgerLine } from '#model/records/ledger/ledger-line.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { sessionDigest } from './session-digest.ts'
import { sessionInfo, sessionLabel } from './session-info.ts'

/**
 * The id equals the name, so names within one list have to differ. The default end of 100 serves
 * cases where the time does not matter.
 */
const ended = (name: string, endedAt = 100): PlaySession => ({ id: name, name, startedAt: 1, endedAt })
/**
 * Having no endedAt is what makes a session count as running.
 */
const running = (name: string): PlaySession => ({ id: name, name, startedAt: 200 })

// A number in the name wins over the position: "Session 7: the toll road" is 7 though it is the
// first. "Harbor night" has none and takes its place in the list, 3. With nothing running the
// number is the next one: after "session12" it is 13, while "Session 123456" and "Session 4th" are
// not read as numbers, so one ended session gives 2.
test.each([
  [[], 'No session · day 0', 1],
  [[running('Session 7: the toll road')], 'Session 7 · day 0', 7],
  [[ended('Prologue'), ended('The road'), running('Harbor night')], 'Session 3 · day 0', 3],
  [[ended('session12')], 'No session · day 0', 13],
  [[ended('Session 123456')], 'No session · day 0', 2],
  [[ended('Session 4th')], 'No session · day 0', 2],
])('of %j the header says “%s”', (sessions, label, number) => {
  const info = sessionInfo({ sessions })
  expect([sessionLabel(info), info.number]).toEqual([label, number])
})

describe('since the last session', () => {
  // The default time of 300 equals the end of the last session, so a line at exactly that moment
  // is expected to count.
  const line = (id: string, copper: number, fields: Partial<LedgerLine> = {}): LedgerLine => {
    return { id, purseId: 'ana', shopId: null, summary: id, copper, at: 300, ...fields }
  }
  // The latest end comes first in the list, before an older one, so taking the last ended entry by
  // position would give the wrong session.
  const sessions = [ended('Session 2', 300), ended('Session 1', 100), running('Session 3')]

  // Three awards are expected: ambush, chapel (gems and map share its receipt) and cellar, whose
  // two pooled lines count once. Their worth is 500 + 40 for the ambush, 2 × 50 for the gems,
  // nothing for the unpriced map and 3 × 10 for the cellar, 670 in all.
  test('loot counts once for each award, and neither transfers nor what was taken back is gained or spent', () => {
    const pooled = { id: 'cellar', holdingId: 'bell', quantity: 3, unitCopper: 10 } as const
    const award = { receiptId: 'chapel', role: 'item', quantity: 2, unitCopper: 50 } as const
    const table = campaign({
      journal: { sessions },
      ledger: [
        line('before', 999, { at: 299 }),
        line('coins', 500, { award: { receiptId: 'ambush', role: 'coins' } }),
        line('gems', 0, { award }),
        line('map', 0, { award: { ...award, quantity: 1, unitCopper: undefined } }),
        line('share', 40, { transactionType: 'adjustment', split: { id: 'ambush', role: 'share' } }),
        line('pooled', 0, { transactionType: 'adjustment', loot: { ...pooled, role: 'added' } }),
        line('claimed', 0, { transactionType: 'transfer', loot: { ...pooled, role: 'award' } }),
        line('rope', -120, { transactionType: 'purchase' }),
        line('to-ben', -70, { transactionType: 'transfer' }),
        line('from-ana', 70, { transactionType: 'transfer' }),
        line('typo', 9_000, { award: { receiptId: 'typo', role: 'coins' } }),
        line('undone', -9_000, { transactionType: 'void', reversalOf: 'typo' }),
        line('returned', 30, { transactionType: 'void', reversalOf: 'before' }),
      ],
    })
    // Money in is 500 + 40 + 30 = 570. The 30 counts because the line it reverses lies before the
    // start, at 299, whereas typo and undone are both inside the period and cancel out. Money out
    // is the rope's 120; the transfers of 70 appear on neither side.
    expect(sessionDigest(table)).toEqual({
      last: sessions[0],
      since: 300,
      lootAwards: 3,
      lootCopper: 670,
      moneyIn: 570,
      moneyOut: 120,
      away: [],
      pages: 0,
    })
  })

  test('the DM hears of what players wrote for everybody', () => {
    // A page that should count, apart from its id and time. The entries below change one trait at
    // a time, be it the time, the visibility or the purse, so that a wrong count points to the
    // rule that failed.
    const page = {
      authorId: 'x',
      purseId: 'ana',
      title: 'Dear diary',
      text: '',
      reportIds: [],
      visibility: 'party' as const,
    }
    const entries = [
      { ...page, id: 'new', at: 301 },
      { ...page, id: 'before', at: 299 },
      { ...page, id: 'private', at: 301, visibility: 'player' as const },
      { ...page, id: 'recap', at: 301, purseId: '' },
    ]
    expect(sessionDigest(campaign({ journal: { sessions, entries } }))?.pages).toBe(1)
    // Play went on after them, and has ended again.
    const reports = [{ id: 'evening', name: 'The toll road', at: 302, snapshot: '{}' }]
    // The report at 302 moves the start from 300 past the page written at 301, so the count drops
    // from 1 to 0.
    expect(sessionDigest(campaign({ journal: { sessions, entries, reports } }))?.pages).toBe(0)
  })

  test('those who play and travel apart are away, and nobody else', () => {
    const place = { locationId: null, visible: true, sheetVisible: true }
    const downtime = {
      id: 'rest',
      name: 'Rest',
      startedMinute: 0,
      finishMinute: 60,
      returnInParty: true,
      returnLocationId: null,
    }
    // Zoe is in the party but in an active group, so she is away; Cleo's group is merged, so she
    // is not. Ben is out of the party on downtime. The guide is out of it too but is an npc and
    // does not count.
    const table = campaign({
      journal: {
        sessions,
        world: readWorld({
          groups: [
            { id: 'scouts', name: 'Scouts', colour: 'blue', status: 'active', locationId: null, createdAt: 1 },
            { id: 'old', name: 'Old', colour: 'red', status: 'merged', locationId: null, createdAt: 1 },
          ],
          characterPositions: [
            { ...place, purseId: 'zoe', inParty: true, groupId: 'scouts' },
            { ...place, purseId: 'ben', inParty: false, downtime },
            { ...place, purseId: 'back', inParty: true, groupId: 'old' },
            { ...place, purseId: 'guide', inParty: false },
          ],
        }),
      },
      purses: [
        purse(),
        purse({ id: 'zoe', name: 'Zoe' }),
        purse({ id: 'ben', name: 'Ben' }),
        purse({ id: 'back', name: 'Cleo' }),
        purse({ id: 'guide', name: 'Guide', control: 'npc' }),
        purse({ id: 'rival', name: 'Rival', nonParty: true }),
        purse({ id: 'fund', name: 'Fund', kind: 'party' }),
      ],
    })
    // Ben is expected before Zoe although the fixtures list Zoe first, so the order of the purses
    // must not leak into the result.
    expect(sessionDigest(table)?.away).toEqual(['Ben', 'Zoe'])

    // At sea the party is aboard, and whoever stayed ashore is away.
    const aboard = ['ana', 'back'].map((purseId) => ({ purseId, propertyId: 'gull', returnInParty: true }))
    // At sea inParty is false for everybody here, including those aboard, so that field alone
    // cannot tell who is away.
    const ashore = { ...place, inParty: false }
    const world = readWorld({
      characterPositions: [
        { ...ashore, purseId: 'ana' },
        { ...ashore, purseId: 'back' },
        { ...ashore, purseId: 'ben', locationId: 'docks' },
        { ...ashore, purseId: 'zoe', locationId: 'docks' },
      ],
    })
    // The purses stay as they were while the world is replaced, which also drops the groups: Zoe
    // is now away for being ashore, not for being with the scouts.
    const sailing = { ...table, journal: { ...table.journal, world, fleet: { ...emptyFleet(), aboard } } }
    expect(sessionDigest(sailing)?.away).toEqual(['Ben', 'Zoe'])
  })

  test('it counts from when a room last stopped playing, also where nobody had started a session', () => {
    // The report at 400 is later than the session's end at 300, so it moves since but leaves last
    // on the ended session.
    const report = { id: 'evening', name: 'The toll road', at: 400, snapshot: '{}' }
    expect(sessionDigest(campaign({ journal: { sessions, reports: [report] } }))).toMatchObject({
      last: sessions[0],
      since: 400,
    })
  })

  test('there is nothing to tell before one has ended', () => {
    expect(sessionDigest(campaign({ journal: { sessions: [running('Session 1')] } }))).toBeUndefined()
  })
})
