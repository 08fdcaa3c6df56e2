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
      if (!shop.schedule) return []
      const schedule = parseOrRefuse(shopScheduleSchema, shop.schedule)
      must(schedule.lastRestockDay <= day, 'Shop schedule starts after the campaign day.')
      return planShop(shop, schedule, stock, day)
    })
    .toSorted((a, b) => byCodeUnit(a.shopId, b.shopId))
}

function planShop(shop: Shop, schedule: ShopSchedule, stock: readonly StockLine[], day: number): ShopRestockQuote {
  const { cycleDays, openDays, restockEveryDays, restockQuantity, lastRestockDay } = schedule
  const restocks = restockEveryDays > 0 ? Math.floor((day - lastRestockDay) / restockEveryDays) : 0
  const purse = restocks > 0 ? merchantRefillStep(shop) : undefined
  return {
    shopId: shop.id,
    before: JSON.stringify({ closed: shop.closed, schedule }),
    closed: !openDays.includes(day % cycleDays),
    lastRestockDay: lastRestockDay + restocks * restockEveryDays,
    stock: restocks > 0 ? restockedLines(stockOfShop(stock, shop.id), restockQuantity) : [],
    ...(purse && { purse }),
  }
}

function restockedLines(lines: readonly StockLine[], least: number): ShopRestockQuote['stock'] {
  return lines.flatMap(({ id, quantity }) =>
    quantity === null ? [] : [{ id, before: quantity, after: Math.max(quantity, least) }],
  )
}
