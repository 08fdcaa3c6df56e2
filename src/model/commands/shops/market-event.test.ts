/*
 * These tests run market-event commands through `applyCommand` on small campaigns that differ in
 * the day and the events stored. They check when an event moves a price, what the history tells,
 * how an event ends early, and which sentence refuses a bad request. The helpers build valid
 * commands, so a refusal case spoils just the one thing it is about.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { MarketEvent } from '../../records/trade/market-event.ts'
import { campaign, dm, marketEvent, money, player } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

/**
 * The day lies in the finance state, so setting it there places the whole campaign before, within
 * or after an event.
 */
const on = (day: number, ...marketEvents: MarketEvent[]) =>
  campaign({ journal: { finance: { ...emptyFinance(), day }, marketEvents } })
/**
 * Days 3, 4 and 5 are the fair's; `endDay` is the first day without it.
 */
const fair = marketEvent({ startDay: 3, endDay: 6 })
const add = (after: MarketEvent) =>
  ({ id: 'c', kind: 'market-event', eventId: after.id, before: null, after }) satisfies CommandInput
/**
 * `before` stays as given while `fields` change only `after`, so a stale edit is made by passing a
 * `before` that differs from the stored event.
 */
const edit = (before: MarketEvent, fields: Partial<MarketEvent>) => ({ ...add({ ...before, ...fields }), before })
const end = { id: 'c', kind: 'market-event-end', eventId: 'fair', before: fair } satisfies CommandInput
const buy = { id: 'b', kind: 'buy', stockId: 'lantern', purseId: 'ana', quantity: 1 } satisfies CommandInput

test('an event moves prices from its first day to the one before its last', () => {
  // What the purse lost is the price: 500 on days 2 and 6, 750 on days 3 and 5.
  const paid = [2, 3, 5, 6].map((day) => 10_000 - money(applyCommand(on(day, fair), dm, buy), 'ana'))
  expect(paid).toEqual([500, 750, 750, 500])
})

test('only the DM learns from the history that there is a secret one', () => {
  const secret = marketEvent({ ...fair, secret: true, permille: 900 })
  expect(applyCommand(on(0), dm, add(secret)).journal.events).toEqual([
    expect.objectContaining({
      id: 'c-event-dm-0',
      kind: 'prices' as const,
      dmOnly: true,
      summary: 'Market event added: Fair, ×0.9 (−10%), days 3–6 (secret)',
    }),
  ])
})

test.each([
  ['today', 4, 4],
  ['before it began', 1, 3],
])('an event that is ended %s stays as history', (_, today, endDay) => {
  // The end is the later of today and the start: on day 4 it becomes 4, on day 1 it becomes 3,
  // which leaves an event of no days.
  const after = applyCommand(on(today, fair), dm, end)
  expect(after.journal.marketEvents).toEqual([{ ...fair, endDay }])
  // The second command carries the event as now stored, so it gets past the check for changes and
  // meets the one for ended events.
  expect(() => applyCommand(after, dm, { ...end, id: 'd', before: { ...fair, endDay } })).toThrow('has already ended.')
})

const many = Array.from({ length: 300 }, (_, index) => marketEvent({ id: `e${index}`, endDay: 0 }))

// The last days are chosen at the edge: from day 3, an end of 3 gives no day and an end of 3654
// gives 3651, one too many. On day 6 the fair is already over.
test.each([
  ['a player asks', on(0), add(fair), 'Only the DM can perform this action.'],
  ['it is there already', on(0, fair), add(fair), 'This market event already exists.'],
  ['300 are kept, though all have ended', on(9, ...many), add(fair), 'A campaign keeps at most 300 market events'],
  [
    'it changed meanwhile',
    on(0, fair),
    edit({ ...fair, name: 'Feast' }, { name: 'Ball' }),
    'This market event changed. Refresh before e',
  ],
  ['it is over', on(6, fair), edit(fair, { endDay: 9 }), 'Ended market events stay as recorded.'],
  ['it became another', on(0, fair), { ...edit(fair, { id: 'other' }), eventId: 'fair' }, 'Choose one market event to'],
  ['it lasts no day', on(0), add({ ...fair, endDay: 3 }), 'A market event lasts at least one day.'],
  ['it lasts too long', on(0), add({ ...fair, endDay: 3654 }), 'A market event lasts at most 3,650 days.'],
  [
    'its place is gone',
    on(0),
    add({ ...fair, scope: { kind: 'location', locationId: 'x' } }),
    'Choose an existing location',
  ],
  ['its shop is gone', on(0), add({ ...fair, scope: { kind: 'shop', shopId: 'x' } }), 'Choose an existing shop'],
  ['another ended it', on(0, { ...fair, endDay: 5 }), end, 'This market event changed. Refresh before ending it.'],
])('an event stays as it is when %s', (reason, table, command, sentence) => {
  const actor = reason === 'a player asks' ? player('ana') : dm
  expect(() => applyCommand(table, actor, command)).toThrow(sentence)
})
