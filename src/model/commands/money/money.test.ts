/*
 * Runs money commands through applyCommand on a small made-up campaign and checks the state that
 * comes back: ledger lines, coins, news, history events, stock and merchant purses. Refused
 * commands are checked by the sentence they throw. Ana's purse starts at 100 gp, which is 10,000
 * copper, and most of the figures below follow from that. Each test builds its own campaign, so no
 * booking carries over into the next.
 */
import { describe, expect, test } from 'vitest'
import { emptyCoins, maxCopper } from '../../base/money/coins.ts'
import { applyCommand } from '../../engine/apply-command.ts'
import type { Actor } from '../../records/actor.ts'
import { campaign, dm, holding, money, player, purse, shop, stockLine } from '../../testing/campaign.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'

/**
 * Ten silver make one gold and a hundred copper make one gold, so gold(100) and silver(1000) are
 * both worth 10,000 copper while being different coins.
 */
const gold = (gp: number) => ({ ...emptyCoins(), gp })
const silver = (sp: number) => ({ ...emptyCoins(), sp })
/**
 * This has to equal what the test campaign puts in Ana's purse, because commands that send it as
 * their starting count are compared with the coins really there.
 */
const before = gold(100)

describe('the DM’s own bookings', () => {
  // The amounts sit on the edges: -10,001 is one copper more than Ana has, and maxCopper passes as
  // an amount by itself but is too much on top of her 10,000. A string given to toThrow needs to
  // be only a part of the message, so the last sentence may stop early.
  test.each([
    ['a player may not', player('ana'), { copper: 5, summary: 'Found it' }, 'Only the DM can perform this action.'],
    ['nothing is no amount', dm, { copper: 0, summary: 'x' }, 'Enter a valid amount in whole copper.'],
    ['blanks are no reason', dm, { copper: 5, summary: '  ' }, 'Write what the money was for.'],
    [
      'nobody pays what isn’t there',
      dm,
      { copper: -10_001, summary: 'Fine' },
      'Ana holds only 100 gp, not 100 gp, 1 cp.',
    ],
    ['no purse holds more than we count', dm, { copper: maxCopper, summary: 'A hoard' }, 'A purse can hold at most'],
  ])('%s', (_, actor, fields, sentence) => {
    expect(() => applyCommand(campaign(), actor, { id: 'c', kind: 'post', purseId: 'ana', ...fields })).toThrow(
      sentence,
    )
  })

  test('a payment leaves a line with its reason', () => {
    const after = applyCommand(campaign(), dm, {
      id: 'c',
      kind: 'post',
      purseId: 'ana',
      copper: -250,
      summary: ' Fine ',
    })
    // The line takes the command's own id, and the blanks around the reason are gone.
    expect(after.ledger).toMatchObject([{ id: 'c', copper: -250, summary: 'Fine', transactionType: 'payment' }])
    expect(money(after, 'ana')).toBe(9750)
  })

  test('counting a purse anew books the difference, and only if there is one', () => {
    const count = (coins: typeof before, summary?: string) =>
      applyCommand(campaign(), dm, { id: 'c', kind: 'set-coins', purseId: 'ana', before, coins, summary }).ledger
    // 90 gp is 9,000 copper against 10,000 before, so -1,000 is booked. With no summary given, the
    // line gets a default text with the purse's name.
    expect(count(gold(90))).toMatchObject([
      { copper: -1000, summary: 'Adjusted coin in Ana', transactionType: 'adjustment' },
    ])
    // 1,000 sp is worth the same 10,000 copper, so the difference is zero and no line is written.
    expect(count(silver(1000))).toEqual([])
    // The sender counted from 99 gp while the purse holds 100 gp, so the count rests on stale
    // coins and must be refused.
    const meanwhile = {
      id: 'c',
      kind: 'set-coins',
      purseId: 'ana',
      before: gold(99),
      coins: gold(90),
    } satisfies CommandInput
    expect(() => applyCommand(campaign(), dm, meanwhile)).toThrow('These coins changed.')
  })
})

test.each<[string, Actor, CommandInput, string[]]>([
  [
    'a split by the DM',
    dm,
    {
      id: 'c',
      kind: 'coin-split',
      sourceId: 'fund',
      copper: 300,
      recipientIds: ['ana', 'ben'],
      remainder: { rule: 'source' },
      expect: { share: 150, remainderTo: null },
    },
    ['Ana got 1 gp, 5 sp: coin split from Party fund', 'Ben got 1 gp, 5 sp: coin split from Party fund'],
  ],
  [
    'a gift from Ana',
    player('ana'),
    { id: 'c', kind: 'give', fromId: 'ana', toId: 'ben', copper: 500, holdingId: 'rope', quantity: 1 },
    ['Ana gave Ben 5 gp and a Rope'],
  ],
  [
    'what the DM hands over for Ana',
    dm,
    { id: 'c', kind: 'give', fromId: 'ana', toId: 'ben', copper: 500, holdingId: null, quantity: 0 },
    ['The DM gave Ben 5 gp', 'The DM took 5 gp from Ana'],
  ],
  [
    'a reward for all',
    dm,
    { id: 'c', kind: 'post', purseId: 'fund', copper: 500, summary: 'The mayor’s thanks' },
    ['Party fund got 5 gp: The mayor’s thanks'],
  ],
])('whoever has other coins than before hears of it from others: %s', (_, actor, command, told) => {
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' }), purse({ id: 'fund', name: 'Party fund', kind: 'party' })]
  const after = applyCommand(campaign({ purses, holdings: [holding()] }), actor, command)
  // The exact comparison also proves who is not told: Ana gets no line about the gift she makes
  // herself. The order counts too, with the receiver ahead of the payer.
  expect(after.journal.news?.map(({ text }) => text)).toEqual(told)
})

// Each row breaks one rule alone. 101 gp and 1,010 sp are worth the same, but Ana has no 101st
// gold piece; 999 sp is 9,990 copper, ten short of 100 gp.
test.each([
  ['somebody took the coins meanwhile', { before: gold(101), after: silver(1010) }, 'These coins changed.'],
  ['the worth would change', { before, after: silver(999) }, "Making change can't change what the coins are worth."],
  ['nothing is exchanged', { before, after: before }, 'Choose coins to exchange.'],
])('making change is refused when %s', (_, coins, sentence) => {
  const command = { id: 'c', kind: 'coin-exchange', purseId: 'ana', ...coins } satisfies CommandInput
  expect(() => applyCommand(campaign(), player('ana'), command)).toThrow(sentence)
})

test('making change writes no ledger line, but the history tells it', () => {
  const after = applyCommand(campaign(), player('ana'), {
    id: 'c',
    kind: 'coin-exchange',
    purseId: 'ana',
    before,
    after: silver(1000),
  })
  expect(after.ledger).toEqual([])
  expect(after.purses[0]?.coins).toEqual(silver(1000))
  expect(after.journal.events).toMatchObject([
    { id: 'c-event-ana-0', purseId: 'ana', summary: 'Ana made change: 100 gp → 1,000 sp' },
  ])
})

test('making change leaves alone what others do with the same purse at that moment', () => {
  // The sender saw 101 gp and 5 cp, but the purse now holds 100 gp and no copper. Unlike the
  // refused exchange of 101 gp, this one needs only ten of the gold pieces.
  const seen = { ...gold(101), cp: 5 }
  const after = applyCommand(campaign(), player('ana'), {
    id: 'c',
    kind: 'coin-exchange',
    purseId: 'ana',
    before: seen,
    after: { ...seen, gp: 91, pp: 1 },
  })
  // Only the change itself is applied: ten gold less and one platinum more, on top of the current
  // 100 gp. The 5 cp seen earlier don't come back.
  expect(after.purses[0]?.coins).toEqual({ ...gold(90), pp: 1 })
})

describe('restocking', () => {
  // One line that can run out, one without limit (a null quantity) and one that belongs to another
  // shop; only the first may grow.
  const stock = [stockLine(), stockLine({ id: 'ale', quantity: null }), stockLine({ id: 'far', shopId: 'other' })]
  const command = { id: 'c', kind: 'restock', shopId: 'shop', quantity: 5 } satisfies CommandInput

  test('adds to what can run out, tops up the merchant and tells players only the first', () => {
    const rich = shop({ merchantPurse: 100, merchantPurseRefill: 300 })
    const after = applyCommand(
      campaign({ purses: [purse()], shops: [rich, shop({ id: 'other' })], stock }),
      dm,
      command,
    )
    // The lantern goes from 3 to 8, and the lines are expected in the order of their ids.
    expect(after.stock.map((line) => [line.id, line.quantity])).toEqual([
      ['ale', null],
      ['far', 3],
      ['lantern', 8],
    ])
    expect(after.shops.find(({ id }) => id === 'shop')?.merchantPurse).toBe(300)
    expect(after.journal.events.map((event) => [event.id, event.dmOnly ?? false, event.summary])).toEqual([
      ['c-event-0', false, 'Restocked The Full Sack: +5 per finite stock line'],
      ['c-purse', true, 'The Full Sack: merchant purse refilled 1 gp → 3 gp'],
    ])
  })

  test('stops before a line overflows', () => {
    // 99,996 + 5 is 100,001, one more than a stock line may hold.
    const full = campaign({ stock: [stockLine({ quantity: 99_996 })] })
    expect(() => applyCommand(full, dm, command)).toThrow('Stock quantity is too large.')
  })
})
