/*
 * Checks the money rules on plain purses: text, payment, exchange, limits and the Charisma
 * discount. Most cases are tables with fixed answers, while payment also runs through thousands of
 * repeatable random purses. What the exchanges share is that the worth in copper, taken with
 * `coinsToCopper`, must not change.
 */
import { describe, expect, test } from 'vitest'
import { charismaDiscountPercent, charismaPrice } from './charisma-price.ts'
import { type Coin, type Coins, coinsSchema, coinsToCopper, copperToCoins, emptyCoins, maxCopper } from './coins.ts'
import { checkCoinEdit, coinExchangeText, consolidateCoins, exchangeCoins } from './exchange-coins.ts'
import { copperToDollars, formatCoins, formatCopper } from './money-text.ts'
import { subtractCopper } from './pay-coins.ts'

const coins = (some: Partial<Coins>): Coins => ({ ...emptyCoins(), ...some })

/** Repeatable chance: a failure can be run again. */
function dice(seed: number) {
  // Each call moves this state on, so the order of the rolls is part of what the seed repeats.
  let state = seed
  return (below: number) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return state % below
  }
}

describe('money text', () => {
  test.each([
    [0, '0 cp'],
    [5, '5 cp'],
    [110, '1 gp, 1 sp'],
    [1_572_700, '15,727 gp'],
    [-1230, '\u221212 gp, 3 sp'],
  ])('%i copper reads "%s"', (copper, text) => expect(formatCopper(copper)).toBe(text))

  test('dollars stay short and keep their sign', () => {
    expect([copperToDollars(5, 250), copperToDollars(100, 250), copperToDollars(-1_000_000, 250)]).toEqual([
      '$12.50',
      '$250',
      '\u2212$2,500,000',
    ])
  })

  test('coins are listed largest first', () => expect(formatCoins(coins({ pp: 2, cp: 1000 }))).toBe('2 pp, 1,000 cp'))
})

describe('paying from a purse', () => {
  test('takes exactly the amount, whatever the coins, and never leaves fewer than none', () => {
    const roll = dice(42)
    for (let round = 0; round < 5000; round += 1) {
      const purse = coins({ cp: roll(30), sp: roll(12), ep: roll(4), gp: roll(12), pp: roll(3) })
      const total = coinsToCopper(purse)
      // Prices reach up to 19 cp above the total, so that some rounds ask for more than the purse
      // holds.
      const price = roll(total + 20)
      const after = subtractCopper(purse, price)
      if (price > total) expect(after).toBeNull()
      else {
        expect(after && coinsToCopper(after)).toBe(total - price)
        // With null this would pass, as the least of nothing is Infinity, but the line above has
        // failed by then.
        expect(Math.min(...Object.values(after ?? {}))).toBeGreaterThanOrEqual(0)
      }
    }
  })

  // The first pays 25 cp with 5 cp and 2 sp. The second breaks the gold piece and gets 99 cp back
  // as 9 sp and 9 cp.
  test.each([
    ['small coins first', { cp: 5, sp: 3, gp: 1 }, 25, { sp: 1, gp: 1 }],
    ['breaks one coin when it must', { gp: 1 }, 1, { cp: 9, sp: 9 }],
    ['gives a fitting coin rather than change', { ep: 1, gp: 1 }, 100, { ep: 1 }],
  ])('%s', (_, purse, price, after) => expect(subtractCopper(coins(purse), price)).toEqual(coins(after)))
})

describe('changing coins', () => {
  // 25 sp make 2 gp and leave 5 sp unused. Null stands for the same coin on both sides, for more
  // coins than the purse has, and for too few to make one.
  test.each<[Partial<Coins>, Coin, number, Coin, { used: number; got: number } | null]>([
    [{ sp: 25 }, 'sp', 25, 'gp', { used: 20, got: 2 }],
    [{ pp: 1 }, 'pp', 1, 'ep', { used: 1, got: 20 }],
    [{ ep: 3 }, 'ep', 3, 'gp', { used: 2, got: 1 }],
    [{ gp: 3 }, 'gp', 1, 'gp', null],
    [{ gp: 3 }, 'gp', 4, 'sp', null],
    [{ cp: 9 }, 'cp', 9, 'sp', null],
  ])('%o: %s × %i for %s', (purse, from, count, to, result) => {
    const exchange = exchangeCoins(coins(purse), from, count, to)
    expect(exchange && { used: exchange.used, got: exchange.got }).toEqual(result)
    if (exchange) expect(coinsToCopper(exchange.after)).toBe(coinsToCopper(coins(purse)))
  })

  test('a whole purse in one coin keeps its worth, and says what changed', () => {
    const before = coins({ cp: 17, sp: 3, gp: 4, pp: 1 })
    const after = consolidateCoins(before, 'gp')
    // The purse is worth 1,447 cp: 14 gp, with 47 cp left as 4 sp and 7 cp.
    expect(after).toEqual(coins({ cp: 7, sp: 4, gp: 14 }))
    expect(coinExchangeText(before, after)).toBe('1 pp, 10 cp → 10 gp, 1 sp')
  })

  test('an edit may not fill a purse past its limit, but may lower one that is', () => {
    expect(() => checkCoinEdit(emptyCoins(), copperToCoins(maxCopper + 1))).toThrow('A purse can hold at most')
    // Still above the limit, but 8 cp less than before, so such a purse can be brought down in
    // steps.
    expect(() => checkCoinEdit(copperToCoins(maxCopper + 9), copperToCoins(maxCopper + 1))).not.toThrow()
  })
})

test('a balance that no longer counts every copper is refused', () => {
  // The count itself is a safe integer; only its worth, a thousand times as much, is not, so the
  // refusal comes from the check of the sum.
  expect(coinsSchema.safeParse(coins({ pp: 2 ** 50 })).error?.issues[0]?.message).toMatch(/^The combined coin balance/)
})

test('Charisma takes off up to a fifth and never makes anything free', () => {
  // 16.7 counts as 16, and 35 would give 25 percent but stops at 20.
  expect([9, 16.7, 35].map(charismaDiscountPercent)).toEqual([0, 6, 20])
  // 1 cp less 20 percent is 0.8, rounded up to 1; null means no discount at all.
  expect([charismaPrice(1, 30), charismaPrice(1000, 16), charismaPrice(999, null)]).toEqual([1, 940, 999])
})
