/*
 * Works out from a shop's schedule whether it is open on a day and when it last restocked. The
 * same two calculations serve a plan, which only lists the changes, and a direct pass, which
 * writes them into the shops and lines it is given. A restock raises stock and purse to a minimum
 * and never lowers them.
 */
import { must, parseOrRefuse } from '../../base/refusal.ts'
import { byCodeUnit } from '../../base/text.ts'
import type { ShopRestockQuote } from '../../records/finance/downtime-quote.ts'
import { type ShopSchedule, shopScheduleSchema } from '../../records/shops/shop-schedule.ts'
import type { Shop } from '../../records/shops/shop.ts'
import type { StockLine } from '../../records/shops/stock-line.ts'
import { merchantRefillStep } from './merchant-purse.ts'
import { stockOfShop } from './stock-of-shop.ts'

/** Which shops are open on a day, and what they have restocked by then. */
export function planShopSchedules(
  shops: readonly Shop[],
  stock: readonly StockLine[],
  day: number,
): ShopRestockQuote[] {
  return shops
    .flatMap((shop) => {
      // A shop without a schedule is left as it is and gets no entry.
      if (!shop.schedule) return []
      const schedule = parseOrRefuse(shopScheduleSchema, shop.schedule)
      // One schedule that starts later refuses the plan for all the shops.
      must(schedule.lastRestockDay <= day, 'Shop schedule starts after the campaign day.')
      return planShop(shop, schedule, stock, day)
    })
    .toSorted((a, b) => byCodeUnit(a.shopId, b.shopId))
}

function planShop(shop: Shop, schedule: ShopSchedule, stock: readonly StockLine[], day: number): ShopRestockQuote {
  const { lastRestockDay } = schedule
  const restockDay = latestRestock(schedule, day)
  // Purse and stock change only if a restock day has passed since the last one.
  const isRestocked = restockDay > lastRestockDay
  const purse = isRestocked ? merchantRefillStep(shop) : undefined
  return {
    shopId: shop.id,
    before: JSON.stringify({ closed: shop.closed, schedule }),
    closed: isClosedOn(schedule, day),
    lastRestockDay: restockDay,
    stock: isRestocked ? restockedLines(stockOfShop(stock, shop.id), schedule.restockQuantity) : [],
    ...(purse && { purse }),
  }
}

/**
 * Days of a cycle count from 0: with a cycle of 7, day 47 is day 5.
 */
const isClosedOn = ({ openDays, cycleDays }: ShopSchedule, day: number) => !openDays.includes(day % cycleDays)

function latestRestock({ restockEveryDays, lastRestockDay }: ShopSchedule, day: number): number {
  // Goes back from the day to the last full period, so the rhythm is kept: from day 20, every 10
  // days, day 47 gives 40. An interval of 0 means no restocks, and must not reach the remainder.
  return restockEveryDays > 0 ? day - ((day - lastRestockDay) % restockEveryDays) : lastRestockDay
}

/** Shops open, close and restock on a day, for whoever deals there on it. */
export function passShopDay(shops: readonly Shop[], stock: ReadonlyMap<string, StockLine[]>, day: number): void {
  for (const shop of shops) {
    const { schedule } = shop
    if (!schedule) continue
    shop.closed = isClosedOn(schedule, day)
    const lastRestockDay = latestRestock(schedule, day)
    // The opening above is set even when no restock is due.
    if (lastRestockDay === schedule.lastRestockDay) continue
    // Replaced rather than edited, so the old schedule object keeps its day.
    shop.schedule = { ...schedule, lastRestockDay }
    const purse = merchantRefillStep(shop)
    if (purse) shop.merchantPurse = purse.after
    // The lines in the map are changed in place; endless ones, with null, stay so.
    for (const line of stock.get(shop.id) ?? [])
      if (line.quantity !== null) line.quantity = Math.max(line.quantity, schedule.restockQuantity)
  }
}

/**
 * Lines that already have enough are listed too, with the same number before and after.
 */
function restockedLines(lines: readonly StockLine[], least: number): ShopRestockQuote['stock'] {
  return lines.flatMap(({ id, quantity }) =>
    quantity === null ? [] : [{ id, before: quantity, after: Math.max(quantity, least) }],
  )
}
