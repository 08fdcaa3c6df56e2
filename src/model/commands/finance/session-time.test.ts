/*
 * Tests the command that advances the campaign clock by hours during a play session. A small
 * campaign is set at a chosen minute of day 3, the command is built with a token of the state that
 * was reviewed, and the resulting clock, coins, rests, positions and events are checked. Further
 * tests cover which changes after a review are accepted and which are refused, for hours and also
 * for planned days.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { seenHash } from '../../base/as-seen.ts'
import { inIdOrder } from '../../checks/in-id-order.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { CharacterSheet } from '../../records/characters/character-sheet.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { hourTerms } from '../../rules/finance/day-terms.ts'
import { economyFingerprint } from '../../rules/finance/economy-fingerprint.ts'
import { campaign, dm, money, player, position, purse } from '../../testing/campaign.ts'
import { unchecked } from '../../testing/unchecked.ts'

/**
 * The minute counts from midnight, so 90 is 01:30.
 */
const finance = (day: number, minuteOfDay: number) => ({ day, minuteOfDay, loans: [], rules: [], downtime: [] })

/**
 * Low on hit points and with a spent resource that returns on a short rest, so the two kinds of
 * rest can be told apart.
 */
const tired: CharacterSheet = {
  ...blankCharacterSheet(),
  hp: 3,
  maxHp: 20,
  resources: [{ name: 'Second wind', max: 1, current: 0, recovery: 'short' }],
}

/**
 * Purses and other fields can be replaced whole, while a given journal is laid over the default
 * one. It comes last in the object, as `fields` would otherwise put back its own journal without
 * the session that advancing needs.
 */
function evening(minuteOfDay = 90, fields: Parameters<typeof campaign>[0] = {}): CampaignTable {
  const sessions = [{ id: 's', name: 'An evening', startedAt: 1 }]
  const journal = { finance: finance(3, minuteOfDay), sessions, ...fields.journal }
  return campaign({
    purses: [purse({ sheet: tired }), purse({ id: 'fund', name: 'Party fund', kind: 'party' })],
    ...fields,
    journal,
  })
}

/**
 * By default the fingerprint is that of the very table the command runs on, so the review counts
 * as fresh. Tests of stale reviews pass their own `before`.
 */
const advance = (table: CampaignTable, fields: object = {}) =>
  ({
    id: 'clock',
    kind: 'session-time',
    before: economyFingerprint(table),
    hours: 2,
    rest: 'none',
    purseIds: [],
    allowDowntime: false,
    note: '',
    ...fields,
  }) satisfies CommandInput

const pass = (table: CampaignTable, fields: object = {}) => applyCommand(table, dm, advance(table, fields))

describe('hours of an evening', () => {
  // The cases stay within a day (90 + 120 = 210), land exactly on midnight (1380 + 60 = 1440,
  // which is minute 0 of day 4) and go a full day round from its last minute.
  test.each([
    [90, 2, { day: 3, minuteOfDay: 210 }, 'Advanced 2 hours to day 3, 03:30.'],
    [23 * 60, 1, { day: 4, minuteOfDay: 0 }, 'Advanced 1 hour to day 4, 00:00.'],
    [1439, 24, { day: 4, minuteOfDay: 1439 }, 'Advanced 24 hours to day 4, 23:59.'],
  ])('move the clock from minute %i by %i', (minute, hours, clock, summary) => {
    const { journal } = pass(evening(minute), { hours, note: 'On the road' })
    expect(journal.finance).toMatchObject(clock)
    expect(journal.events).toMatchObject([{ id: 'clock-clock', kind: 'session' as const, summary }])
    // The history keeps where the clock stood before the hours passed, not where it ended.
    expect(journal.world?.timeHistory).toMatchObject([
      { id: 'clock', sessionId: 's', fromDay: 3, fromMinute: minute, hours, note: 'On the road' },
    ])
  })

  test('settle the day that begins meanwhile, once', () => {
    const rent = { id: 'rent', name: 'Rent', purseId: 'ana', kind: 'expense', copper: 50, periodDays: 1, active: true }
    const agreed = applyCommand(
      evening(20 * 60),
      dm,
      unchecked({
        id: 'r',
        kind: 'finance-rule',
        rule: { ...rent, holdingId: '' },
      }),
    )
    const midnight = pass(agreed, { hours: 4 })
    // From 20:00, three hours end at 23:00 on the same day and cost nothing. Four reach midnight,
    // and the daily rent of 50 takes 10,000 down to 9950.
    expect([money(pass(agreed, { hours: 3 }), 'ana'), money(midnight, 'ana')]).toEqual([10_000, 9950])
    expect(midnight.ledger).toMatchObject([
      { id: 'clock-rent', summary: 'Finance: 4 session hours: Rent', copper: -50 },
    ])
    expect(midnight.journal.news?.at(-1)).toMatchObject({
      purseId: 'ana',
      text: 'Day 4 has begun',
      lines: ['Rent: −5 sp'],
    })
    // Eight more hours end at 08:00 on day 4, whose rent was already paid at midnight.
    expect(money(pass(midnight, { id: 'later', hours: 8 }), 'ana')).toBe(9950)
  })

  test('bring those back whose time away is over', () => {
    const study = { id: 'study', name: 'Study', startedMinute: 0, returnInParty: true, returnLocationId: null }
    // The finish is counted in minutes over all days: day 3 at minute 210 is 3 × 1440 + 210 =
    // 4530.
    const away = position({ inParty: false, downtime: { ...study, finishMinute: 3 * 1440 + 210 } })
    const table = evening(90, { journal: { world: { ...emptyWorld(), characterPositions: [away] } } })
    // One hour ends at minute 150, too early, so the position stays untouched. Two hours end at
    // exactly 210, which is enough to return.
    expect(pass(table, { hours: 1 }).journal.world?.characterPositions).toEqual([away])
    expect(pass(table).journal.world?.characterPositions).toEqual([position()])
  })

  // A short rest leaves the 3 hit points as they are and a long one fills them to 20. Both give
  // back the short-rest resource.
  test.each([
    ['short', 3],
    ['long', 20],
  ])('can be a %s rest', (rest, hp) => {
    const hemi = purse({ id: 'hemi', name: 'Hemi' })
    const table = evening(90, { purses: [purse({ sheet: tired }), hemi] })
    const rested = pass(table, { rest, purseIds: ['ana', 'hemi'] })
    expect(rested.purses[0]).toMatchObject({ sheetRevision: 1, sheet: { hp, resources: [{ current: 1 }] } })
    // Hemi, who was given no tired sheet, is accepted as a recipient but comes out unchanged.
    expect(rested.purses[1]).toEqual(hemi)
    expect(rested.journal.events[0]?.summary).toBe(`Advanced 2 hours to day 3, 03:30; ${rest} rest awarded.`)
  })
})

test('hours and days pass as reviewed while people go on buying', () => {
  const rent = { id: 'rent', name: 'Rent', purseId: 'ana', kind: 'expense', copper: 50, periodDays: 1, active: true }
  const rule = { ...rent, holdingId: '' }
  const open = applyCommand(evening(20 * 60), dm, unchecked({ id: 'r', kind: 'finance-rule', rule }))
  const buys = (table: CampaignTable) =>
    applyCommand(table, player('ana'), { id: 'b', kind: 'buy', purseId: 'ana', stockId: 'lantern', quantity: 1 })
  // The token is a hash of the terms for these hours, taken before the purchase. It still holds
  // afterwards, since buying a lantern alters none of the terms.
  const night = { hours: 8, before: seenHash(hourTerms(inIdOrder(open), 8, false)) }
  // Compared with the purse after the purchase, so that only the rent shows. From 20:00, eight
  // hours cross one midnight: 50.
  expect(money(pass(buys(open), night), 'ana')).toBe(money(buys(open), 'ana') - 50)
  const week = applyCommand(open, dm, { id: 'd', kind: 'downtime-plan', name: 'A week', days: 7 })
  const go = { id: 'go', kind: 'downtime-apply', downtimeId: 'd', endSession: false } satisfies CommandInput
  // Seven days of rent at 50 make 350, although the plan was made before the lantern was bought.
  expect(money(applyCommand(buys(week), dm, go), 'ana')).toBe(money(buys(week), 'ana') - 350)
})

describe('hours are refused', () => {
  const open = evening()
  const job = { kind: 'downtime-plan', id: 'd', name: 'A week', days: 7 } satisfies CommandInput

  // Each case gives a table, the changed fields and a part of the expected message. On the last
  // day the clock stands at 23:00, so two hours would lead past the highest day.
  test.each([
    ['without a session', campaign(), {}, 'Start a recorded play session before advancing time.'],
    ['to somebody twice', open, { purseIds: ['ana', 'ana'] }, 'Choose each rest recipient once.'],
    ['to a fund', open, { purseIds: ['fund'] }, 'Choose existing party characters for the rest.'],
    ['with days pending', applyCommand(open, dm, job), {}, 'Approve or cancel the pending downtime'],
    [
      'on the last day',
      evening(0, { journal: { finance: finance(1_000_000_000, 1380) } }),
      {},
      'The campaign clock has reached its supported limit.',
    ],
  ])('%s', (_, table, fields, sentence) => expect(() => pass(table, fields)).toThrow(sentence))

  test('to players', () => expect(() => applyCommand(open, player('ana'), advance(open))).toThrow('Only the DM'))

  // The whole-economy fingerprint, unlike the hash of the terms, does change with a purchase. Text
  // that matches no fingerprint at all is refused in the same way.
  test('once the campaign isn’t the one that an older client reviewed', () => {
    const bought = applyCommand(open, player('ana'), {
      id: 'b',
      kind: 'buy',
      purseId: 'ana',
      stockId: 'lantern',
      quantity: 1,
    })
    const late = (before: string) => () => applyCommand(bought, dm, advance(bought, { before }))
    for (const before of [economyFingerprint(open), 'no fingerprint'])
      expect(late(before)).toThrow('The campaign changed. Review a fresh time preview.')
  })

  // Dice rolls are left out of the fingerprint, so rolling during a review doesn't spoil it.
  test('but not for what no day is settled by', () => {
    const rolled = { ...open, purses: open.purses.map((one) => ({ ...one, rolls: [{ total: 20 }] })) }
    expect(economyFingerprint(rolled)).toBe(economyFingerprint(open))
  })
})

test('hours pass as reviewed on a device whose clock goes wrong, even if a farm was bought there', () => {
  const farm = { id: 'farm', name: 'Farm', kind: 'property', copper: 5, quantity: 1, notes: '' } as const
  // Makes the same purchase at a chosen device time, so two calls differ only in the clock.
  const boughtAt = (now: number) => {
    vi.useFakeTimers({ now })
    return applyCommand(evening(90, { listings: [farm] }), dm, {
      id: 'deal',
      kind: 'listing',
      listingId: 'farm',
      purseId: 'ana',
      quantity: 1,
    })
  }
  // Registered before any clock is faked, so the real one comes back even if an expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  const { before } = advance(boughtAt(1000))
  // The review was made on the table from time 1000 and is used on the one from 2000, so it
  // mustn't depend on when the farm was bought. The clock goes from 90 to 210.
  expect(pass(boughtAt(2000), { before }).journal.finance?.minuteOfDay).toBe(210)
})
