/*
 * Checks the plan of openings and restocks at chosen days, and that the stock list of a shop is
 * reused or renewed as it should be after a purchase. The shops and stock lines at the top are
 * shared by the tests, so the expected numbers all follow from them.
 */
import { expect, test } from 'vitest'
import { shop, stockLine } from '../../testing/campaign.ts'
import { planShopSchedules } from './plan-shop-schedules.ts'
import { stockOfShop } from './stock-of-shop.ts'

/**
 * Open on the first five days of each seven. Restocks fall on days 20, 30, 40 and so on.
 */
const schedule = {
  cycleDays: 7,
  openDays: [0, 1, 2, 3, 4],
  restockEveryDays: 10,
  restockQuantity: 5,
  lastRestockDay: 20,
}
const shops = [
  shop({ id: 'z', schedule, merchantPurse: 200, merchantPurseRefill: 300 }),
  shop({ id: 'a', schedule: { ...schedule, restockEveryDays: 0 } }),
  shop({ id: 'no-schedule' }),
]
const stock = [
  stockLine({ id: 'few', shopId: 'z', quantity: 3 }),
  stockLine({ id: 'many', shopId: 'z', quantity: 8 }),
  stockLine({ id: 'endless', shopId: 'z', quantity: null }),
  stockLine({ id: 'elsewhere', shopId: 'a', quantity: 0 }),
]

test('a shop opens by its cycle, and restocks once for all the periods that went by', () => {
  // Plans come sorted by shop id, so "a" is first although "z" was given first, and the shop
  // without a schedule has none. Day 47 is day 5 of its cycle, hence closed.
  const [never, restocked, ...others] = planShopSchedules(shops, stock, 47)
  expect(others).toEqual([])
  expect(never).toMatchObject({ shopId: 'a', closed: true, lastRestockDay: 20, stock: [] })
  // 27 days since day 20 hold two full periods, so the restock day is 40. Stock is raised to 5
  // once, not twice, a line with 8 keeps it, and the endless line isn't listed.
  expect(restocked).toMatchObject({
    shopId: 'z',
    closed: true,
    lastRestockDay: 40,
    stock: [
      { id: 'few', before: 3, after: 5 },
      { id: 'many', before: 8, after: 8 },
    ],
    purse: { before: 200, after: 300 },
  })
})

test('before the next restock only the opening changes, and the past has no plan', () => {
  // Day 29 is day 1 of its cycle, so open, and 9 days are short of the 10 a restock takes.
  const plan = planShopSchedules(shops, stock, 29)[1]
  expect(plan).toMatchObject({ closed: false, lastRestockDay: 20, stock: [] })
  expect(plan).not.toHaveProperty('purse')
  expect(() => planShopSchedules(shops, stock, 19)).toThrow('Shop schedule starts after the campaign day.')
})

test('a purchase leaves other shops the very list of what they sell', () => {
  const before = Object.freeze(stock)
  const after = Object.freeze(stock.map((line) => (line.id === 'few' ? { ...line, quantity: 2 } : line)))
  // Both lists are taken before the purchase; the one of "z" must keep its old quantities
  // afterwards.
  const [bought, other] = [stockOfShop(before, 'z'), stockOfShop(before, 'a')]
  expect(stockOfShop(after, 'z').map(({ quantity }) => quantity)).toEqual([2, 8, null])
  expect(bought.map(({ quantity }) => quantity)).toEqual([3, 8, null])
  // Identity matters here, not just equal contents.
  expect(stockOfShop(after, 'a')).toBe(other)
})

test('what a shop sells follows a purchase in a campaign that was read anew', () => {
  // Each read copies every line, so no line object is shared between two reads.
  const read = () => Object.freeze(stock.map((line) => ({ ...line })))
  // Asked first so that an answer from an earlier read exists and could wrongly be given again.
  stockOfShop(read(), 'z')
  const again = read()
  stockOfShop(again, 'z')
  const after = Object.freeze(again.map((line) => (line.id === 'few' ? { ...line, quantity: 2 } : line)))
  expect(stockOfShop(after, 'z').map(({ quantity }) => quantity)).toEqual([2, 8, null])
})
